/*
 * Composes a portrait from the back to the front: a studio wall or a blurred scene first, then up
 * to two dressed busts, then the finish and the look over everything. The plan's daylight is
 * reduced to a few light colours, which tint both the head and the skin colour passed on for the
 * body, so the two share one light. One seeded random sequence serves the free choices in order,
 * so an added or moved draw changes the later ones.
 */
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { looked } from '@server/generator/looks/looks'
import { backdrop } from '@server/generator/people/backdrop'
import { type Costume, usualColours } from '@server/generator/people/costumes'
import { type Head, headOf } from '@server/generator/people/head'
import { bust } from '@server/generator/people/portrait'
import { over } from '@server/generator/pixels/blend'
import { fromHsl, graded } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { pick, randomFrom } from '@server/generator/pixels/random'
import { blurred, clamp, mix, smooth } from '@server/generator/pixels/values'
import type { Daylight } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { costumes, looks } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'

export interface Sitter {
  study: Study
  face: FaceStudy
}

/** One or two people dressed for a template, in front of its scene, in its light and its look. */
export async function avatarOf(
  sitters: Sitter[],
  wish: Wish,
  size: { width: number; height: number },
  seed: number,
): Promise<Picture> {
  const { width, height } = size
  const random = randomFrom(seed)
  const plan = planScene(wish, seed % 5)
  // People are what the portrait is about; only buildings and the like may stand behind them.
  const scenery = plan.subjects.filter((subject) =>
    ['castle', 'lighthouse', 'house', 'balloon', 'rocket', 'boat', 'tree'].includes(subject),
  )
  let picture: Picture
  if (plan.place === 'studio') {
    // The first wished colour is for the clothes, so the wall takes the second; without one it
    // draws a muted hue.
    picture = backdrop(width, height, wish.colours[1] ?? fromHsl(random(), 0.3, 0.62), seed, 8)
  } else {
    // A portrait 500 wide gets a scene 700 wide, of which 100 are cut off on each side.
    const scene = await stageOf({ ...plan, subjects: scenery, colours: plan.colours.slice(1) }).frame(
      Math.round(width * 1.4),
      Math.round(height * 1.4),
      0,
    )
    // The blur grows with the picture, so that it looks alike at other sizes: a longer side of 840
    // gives a spread of 2.
    picture = outOfFocus(middleOf(scene, width, height), Math.max(width, height) / 420)
  }

  const costume: Costume =
    wish.find(costumes) ?? pick(random, ['shirt', 'sweater', 'hoodie', 'suit', 'leather'] as const)
  const colour = wish.colours[0] ?? usualColours[costume] ?? fromHsl(random(), 0.5, 0.42)
  // High hats belong into the picture as well.
  const hat = ['wizard', 'chef', 'santa', 'cowboy'].includes(costume)
  const light = personLight(plan.daylight)
  const count = Math.min(2, sitters.length)
  for (const [index, { study, face }] of sitters.slice(0, count).entries()) {
    const head = headOf(study, face, Math.round(width * (count === 2 ? 0.28 : hat ? 0.3 : 0.35)))
    // Both wear the same costume, but the second one's colour is drawn at random.
    const tone = index ? fromHsl(random(), 0.5, 0.42) : colour
    // The second of two sits a little lower, at 0.605 of the height against 0.57, and is laid over
    // the first; a hat lowers the chin just for one alone.
    const chin = {
      x: width * (count === 1 ? 0.5 : index ? 0.71 : 0.29),
      y: height * (count === 1 ? (hat ? 0.68 : 0.62) : 0.57 + index * 0.035),
    }
    const skin = litBy(partsOf(study, face).skinColour, light.skin)
    const person = await bust(
      { ...head, picture: litHead(head, light.skin, light.rim, plan.daylight.sunSide) },
      costume,
      tone,
      skin,
      light,
      width,
      height,
      chin,
    )
    picture = over(picture, person)
  }
  const look = wish.find(looks)
  const whole = finished(picture, seed, { bloom: 0.35, grainy: 0.006, colourful: 1 })
  // A toy look gets the plain grading, as if no look was wished.
  return look && look !== 'toy'
    ? looked(whole, look, seed)
    : graded(whole, { contrast: 1.08, saturation: 1.08, vignette: 0.16 })
}

function middleOf(scene: Picture, width: number, height: number): Picture {
  // The middle of a larger view: portraits look at less of the land than landscapes do.
  const [left, top] = [Math.round((scene.width - width) / 2), Math.round((scene.height - height) * 0.5)]
  const cut = (plane: Float32Array) => {
    const part = new Float32Array(width * height)
    for (let y = 0; y < height; y++)
      part.set(plane.subarray((y + top) * scene.width + left, (y + top) * scene.width + left + width), y * width)
    return part
  }
  return { width, height, red: cut(scene.red), green: cut(scene.green), blue: cut(scene.blue) }
}

const outOfFocus = (picture: Picture, spread: number): Picture =>
  mapPlanes(picture, (plane) => blurred(plane, picture.width, picture.height, spread))

interface PersonLight {
  key: Colour
  fill: Colour
  skin: Colour
  rim: Colour
}

/** People are lit a little kinder than the land around them. */
function personLight(daylight: Daylight): PersonLight {
  const power = { dawn: 1.02, day: 1.08, sunset: 1, dusk: 0.8, night: 0.74 }[daylight.time]
  // Dividing by the mean leaves the tint alone, and the share pulls that towards white: a red of
  // 1.2 with a mean of 0.9 is 1.33, of which a share of 0.42 leaves 1.14.
  const soften = (colour: Colour, share: number): Colour => {
    const mean = (colour[0] + colour[1] + colour[2]) / 3
    return colour.map((value) => mix(1, value / mean, share)) as unknown as Colour
  }
  const [sun, ambient] = [soften(daylight.sun, 0.42), soften(daylight.ambient, 0.5)]
  // The rim keeps the sun's full tint and strength, while the other three are softened and follow
  // the time of day.
  return {
    key: sun.map((value) => value * 1.08 * power) as unknown as Colour,
    fill: ambient.map((value) => value * 0.56 * power) as unknown as Colour,
    skin: [0, 1, 2].map((index) => (sun[index]! * 0.6 + ambient[index]! * 0.4) * power) as unknown as Colour,
    rim: daylight.sun,
  }
}

const litBy = (colour: Colour, light: Colour): Colour => [
  colour[0] * light[0],
  colour[1] * light[1],
  colour[2] * light[2],
]

/** The head in the light of the scene, with a bright edge where the sun comes from. */
function litHead(head: Head, light: Colour, rim: Colour, sunSide: number): Picture {
  const { picture, centre, size } = head
  const { width, height } = picture
  const inside = blurred(picture.alpha!, width, height, size * 0.035)
  // Counts the planes as they are mapped, so this relies on red, green and blue coming in that
  // order.
  let index = 0
  return mapPlanes(picture, (plane) => {
    const [gain, edge] = [light[index]!, rim[index++]!]
    return plane.map((value, at) => {
      const side = ((at % width) - centre.x) / size
      // A sun side of 0 counts as the right, so one edge is lit in any case.
      const towards = smooth(0.1, 0.75, side * Math.sign(sunSide || 1))
      // The blurred alpha falls near the outline, so the bounds run downwards: no shine from 0.96
      // up, full shine at 0.62.
      const shine = smooth(0.96, 0.62, inside[at]!) * towards * 0.42
      return clamp(value * gain * (1 + side * Math.sign(sunSide || 1) * 0.1) + edge * shine * (0.35 + value))
    })
  })
}
