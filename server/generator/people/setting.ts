import type { Study } from '@server/generator/faces/study'
import { cutSubject } from '@server/generator/found'
import { blended, over, stamp, tinted } from '@server/generator/pixels/blend'
import { graded } from '@server/generator/pixels/colour'
import {
  type Colour,
  cropped,
  emptyPicture,
  mapPlanes,
  type Picture,
  resized,
  toMask,
  type Values,
} from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { finished } from '@server/generator/scenes/finish'
import { type ScenePlan, stageOf } from '@server/generator/scenes/scene'
import { partOf } from '@/engine/vision/trained/colourFit'
import { clamp, smoothStep } from '@/platform/numbers'

/** The people or things of the photo in another place, in its light. Who is seen whole is moved onto its ground. */
export async function placedIn(
  picture: Picture,
  subject: Values,
  plan: ScenePlan,
  seed: number,
): Promise<{ picture: Picture; isMoved: boolean }> {
  const { width, height } = picture
  // What is worth seeing there stands opposite the sun: on the side where nobody is before it.
  const daylight = { ...plan.daylight, sunSide: Math.abs(plan.daylight.sunSide) * sideCovered(subject, width, height) }
  const scene = await stageOf({ ...plan, daylight, subjects: [] }).frame(width, height, 0)
  const { cut, feet } = await onGround(cutSubject(picture, subject))
  const behind = finished(inFocusAt(scene, feet), seed, { grainy: 0.006 })
  const { ambient, sun, time } = plan.daylight
  const dark = { day: 0, dawn: -0.05, sunset: -0.12, dusk: -0.4, night: -0.6 }[time]
  // By day people are lit by the whole sky, in the evening by little else than its colour.
  const tint = { day: 0.28, dawn: 0.36, sunset: 0.46, dusk: 0.42, night: 0.4 }[time]
  const tone = (colour: readonly number[]) =>
    colour.map((value) => 0.5 + (value - (colour[0]! + colour[1]! + colour[2]!) / 3) * 0.5) as unknown as [
      number,
      number,
      number,
    ]
  const ground = feet === null ? behind : shadedBelow(behind, cut, feet)
  const lit = graded(cut, { exposure: dark + underexposed(picture), tint, shadows: tone(ambient), lights: tone(sun) })
  return { picture: over(ground, lit), isMoved: feet !== null }
}

/** As a lens shows it that is set on somebody: all is soft behind a portrait, and of a ground what is far from the feet. */
function inFocusAt(scene: Picture, feet: number | null): Picture {
  const { width, height } = scene
  const soft = (share: number) =>
    mapPlanes(scene, (plane) => blurred(plane, width, height, Math.max(width, height) * share))
  if (feet === null) return soft(0.012)
  const away = scene.red.map((_, at) => smoothStep((feet - Math.floor(at / width)) / height, 0.05, 0.3))
  return blended(soft(0.002), soft(0.006), away)
}

/** How much light a whole photo lacks that was taken in the dark: dark skin and black clothes are no lack. */
function underexposed(picture: Picture): number {
  const light = luminanceOf(picture)
    .filter((_, at) => at % 13 === 0)
    .sort()
  return clamp(Math.log2(0.82 / Math.max(0.05, light[Math.floor(light.length * 0.97)]!)) * 1.4, 0, 0.8)
}

/** −1 where the left side of the upper half is hidden more than the right one, else 1. */
function sideCovered(subject: Values, width: number, height: number): 1 | -1 {
  let more = 0
  for (let at = 0; at < (width * height) / 2; at++) more += subject[at]! * (at % width < width / 2 ? 1 : -1)
  return more > 0 ? -1 : 1
}

/** Who ends above this share of the height is seen down to the feet, or to the seat. */
const cutOff = 0.93
const ground = { level: 0.93, tallest: 0.72, widest: 0.86, mostLarger: 2.2 }

/** People who are seen whole stand on the ground of their new place, and as large as its subject should be. */
async function onGround(cut: Picture): Promise<{ cut: Picture; feet: number | null }> {
  const { width, height } = cut
  const box = partOf(toMask(cut.alpha!), width, height, 2)
  if (!box || box.y + box.height > height * cutOff) return { cut, feet: null }
  const wanted = Math.min((width * ground.widest) / box.width, (height * ground.tallest) / box.height)
  const scale = clamp(wanted, 1, ground.mostLarger)
  const [wide, tall] = [Math.round(box.width * scale), Math.round(box.height * scale)]
  const person = await resized(cropped(cut, box.x, box.y, box.width, box.height), wide, tall)
  const feet = Math.round(height * ground.level)
  const left = Math.round(clamp(box.x + box.width / 2 - wide / 2, 0, width - wide))
  const moved = emptyPicture(width, height)
  stamp(moved, { ...person, alpha: undefined }, left, feet - tall)
  moved.alpha = new Float32Array(width * height)
  for (let y = Math.max(0, tall - feet); y < tall; y++)
    moved.alpha.set(person.alpha!.subarray(y * wide, (y + 1) * wide), (y + feet - tall) * width + left)
  return { cut: moved, feet }
}

/** Nobody stands on sand without a shadow under the feet. */
function shadedBelow(scene: Picture, { width, height, alpha }: Picture, feet: number): Picture {
  const low = height / 12
  const shadow = new Float32Array(width * height)
  for (let x = 0; x < width; x++) {
    let foot = -1
    for (let y = Math.round(feet - low); y < feet; y++) if (alpha![y * width + x]! > 0.5) foot = y
    if (foot < 0) continue
    for (let y = Math.max(0, foot - 8); y < Math.min(height, foot + low); y++)
      shadow[y * width + x] = Math.exp(-(((y - foot) / (low / 3)) ** 2))
  }
  return tinted(scene, [0.05, 0.05, 0.08], blurred(shadow, width, height, low / 5), 0.6)
}

/** The same before a wall of one colour, lit from the upper left. */
export function beforeWall(picture: Picture, subject: Values, colour: Colour): Picture {
  return over(plainWall(picture, colour), cutSubject(picture, subject))
}

function plainWall(picture: Picture, colour: Colour): Picture {
  const { width, height } = picture
  // Who asks for white wants no grey corners.
  const isWhite = Math.min(...colour) > 0.85
  let index = 0
  return mapPlanes(picture, (plane) => {
    const tone = colour[index++]!
    if (isWhite) return plane.map(() => 1)
    return plane.map((_, at) => {
      const [x, y] = [(at % width) / width, Math.floor(at / width) / height]
      return clamp(tone * (1.12 - Math.sqrt((x - 0.3) ** 2 + (y - 0.25) ** 2) * 0.42))
    })
  })
}

/** A shallow depth of field; people stay sharp, and their colours do not bleed into the background. */
export function softBehind({ picture, person }: Study): Picture {
  const { width, height } = picture
  const spread = Math.max(width, height) / 70
  const free = person.map((value) => 1 - smoothStep(value, 0.02, 0.5))
  const weight = blurred(free, width, height, spread)
  const soft = mapPlanes(picture, (plane) => {
    // Bright points spread more, as through a real lens.
    const lights = blurred(
      plane.map((value, at) => Math.max(0, value) ** 2.2 * free[at]!),
      width,
      height,
      spread,
    )
    return lights.map((value, at) => (Math.max(0, value) / Math.max(0.01, weight[at]!)) ** (1 / 2.2))
  })
  return blended(soft, picture, person)
}
