import type { FaceParts, FaceStudy } from '@server/generator/faces/study'
import { type Colour, copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf, product, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { meanInside } from '@server/generator/portraits/strokes'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * A flash lights up the back of the eyes: the pupil becomes a bright red disc. Brown irises are reddish all over, but their
 * pupil is dark.
 */
export function withoutRedEyes(picture: Picture, face: FaceStudy): Picture {
  const result = copyOf(picture)
  for (const places of [irises.right, irises.left]) {
    const [middle, ...rim] = places.map(face.at) as [Point, ...Point[]]
    const reach = rim.reduce((sum, { x, y }) => sum + Math.hypot(x - middle.x, y - middle.y) / rim.length, 0)
    const pupil = redPupil(picture, middle, reach)
    if (!pupil) continue
    for (const [at, away] of around(picture, pupil, pupil.reach * 1.35)) {
      const [red, green, blue] = [picture.red[at]!, picture.green[at]!, picture.blue[at]!]
      const share = smoothStep(rednessAt(picture, at), pupil.redness * 0.3, pupil.redness * 0.6)
      const dark = ((green + blue) / 2) * 0.55
      const own = share * smoothStep(away, pupil.reach * 1.35, pupil.reach * 1.1)
      for (const [channel, value] of [red, green, blue].entries())
        planesOf(result)[channel]![at] = mix(value, dark, own)
    }
  }
  return result
}

/** Orange and brown count little: what glows in a pupil is nearly pure red. */
const rednessAt = ({ red, green, blue }: Picture, at: number): number =>
  red[at]! - green[at]! - 1.5 * Math.max(0, green[at]! - blue[at]!)

interface Disc extends Point {
  reach: number
  redness: number
}

/** The glowing disc within an iris, if there is one: red, round and brighter than the ring around it. */
function redPupil(picture: Picture, middle: Point, iris: number): Disc | null {
  const places = [...around(picture, middle, iris)]
  const redness = places.map(([at]) => rednessAt(picture, at))
  const most = redness.toSorted((one, other) => other - one)[Math.floor(places.length * 0.06)] ?? 0
  if (most < 0.17) return null
  const glowing = places.filter((_, index) => redness[index]! > most * 0.55)
  const [x, y] = [0, 1].map(
    (axis) =>
      glowing.reduce((sum, [at]) => sum + (axis ? Math.floor(at / picture.width) : at % picture.width), 0) /
      glowing.length,
  ) as [number, number]
  const reach = Math.sqrt(glowing.length / Math.PI)
  // A disc fills the circle of its own area; the corner of an eye, a lid or a vein does not.
  const inside = glowing.filter(
    ([at]) => Math.hypot((at % picture.width) - x, Math.floor(at / picture.width) - y) < reach * 1.1,
  )
  const isRound = inside.length > glowing.length * 0.85
  const isPupil = Math.hypot(x - middle.x, y - middle.y) < iris * 0.4 && reach > iris * 0.2 && reach < iris * 0.85
  const light = (some: readonly (readonly [number, number])[]) =>
    some.reduce((sum, [at]) => sum + picture.red[at]!, 0) / Math.max(1, some.length)
  const ring = places.filter((_, index) => redness[index]! < most * 0.3)
  return isRound && isPupil && light(glowing) > Math.max(0.3, light(ring)) ? { x, y, reach, redness: most } : null
}

/** The pixels within a circle, each with its way from the middle. */
function* around({ width, height }: Picture, { x, y }: Point, reach: number): Generator<readonly [number, number]> {
  for (let row = Math.max(0, Math.ceil(y - reach)); row <= Math.min(height - 1, y + reach); row++)
    for (let column = Math.max(0, Math.ceil(x - reach)); column <= Math.min(width - 1, x + reach); column++) {
      const away = Math.hypot(column - x, row - y)
      if (away <= reach) yield [row * width + column, away]
    }
}

/**
 * The last pixels of an outline still hold light of the old place. They take the colour that lies a little further in,
 * and are never much brighter than it: else every new scene would show a bright or blue seam.
 */
export function withCleanEdges(picture: Picture, size: number): Picture {
  const { width, height } = picture
  const alpha = picture.alpha!
  const spread = size * 0.03
  const inside = blurred(alpha, width, height, size * 0.0125).map((value) => smoothStep(value, 0.9, 0.995))
  const seam = blurred(alpha, width, height, size * 0.015).map((value) => smoothStep(value, 0.99, 0.72))
  const near = blurred(inside, width, height, spread)
  const inner = planesOf(picture).map((plane) => meanInside(plane, inside, width, height, spread))
  const [r, g, b] = inner as [Values, Values, Values]
  const light = luminanceOf(picture)
  const innerLight = luminanceOf({ ...picture, red: r, green: g, blue: b })
  let index = 0
  return mapPlanes(picture, (plane) => {
    const colour = inner[index++]!
    return plane.map((value, at) => {
      if (near[at]! < 0.002 || alpha[at]! < 0.003) return value
      const kept = Math.min(light[at]!, innerLight[at]! * 1.25 + 0.02) / (innerLight[at]! + 1e-3)
      return mix(value, clamp(colour[at]! * kept), seam[at]! * 0.85)
    })
  })
}

/** Black hair and dark cloth have hardly more blue than red, as a logarithm. */
const mostBlue = 0.06

/** How much more blue than red there is in the dark parts of somebody, as a logarithm. */
function blueOfDark({ red, green, blue, alpha }: Picture): number {
  const dark = red.map((value, at) => (Math.max(value, green[at]!, blue[at]!) < 0.25 && alpha![at]! > 0.95 ? 1 : 0))
  return Math.log((sumOf(product(blue, dark)) + 1) / (sumOf(product(red, dark)) + 1))
}

/** How light the lightest things on somebody are. */
function brightestOf(picture: Picture): number {
  const light = luminanceOf(picture).filter((_, at) => picture.alpha![at]! > 0.95)
  return light.sort()[Math.floor(light.length * 0.96)] ?? 1
}

/** Coloured lamps leave the skin, and the person as a whole gets the white balance that makes the skin natural. */
export function naturalColours(picture: Picture, skin: Values, tone: Colour, size: number): Picture {
  const { width, height } = picture
  const soft = blurred(skin, width, height, size * 0.02)
  const near = blurred(skin, width, height, size * 0.1)
  const local = planesOf(picture).map((plane) => meanInside(plane, skin, width, height, size * 0.1))
  const mean = (tone[0] + tone[1] + tone[2]) / 3
  const light = 0.299 * tone[0] + 0.587 * tone[1] + 0.114 * tone[2]
  const fair = smoothStep(light, 0.25, 0.8)
  const wanted = [mix(1.5, 1.24, fair), 1, mix(0.72, 0.85, fair)]
  const [red, , blue] = wanted.map((value, index) => Math.log(value / (tone[index]! / tone[1]))) as unknown as Colour
  // Some people are warmer or paler than others: only what is clearly too much comes from a lamp.
  const own = clamp((red - blue) / 2, -0.08, 0.08)
  const [warmer, cooler] = [(red - own) * 0.8, (blue + own) * 0.8]
  // Under a warm lamp black hair is warm as well: where it isn't, the same change would make it blue.
  const share = cooler > warmer ? clamp((mostBlue - blueOfDark(picture)) / (cooler - warmer)) : 1
  const gains = [Math.exp(warmer * share), 1, Math.exp(cooler * share)]
  const norm = light / (0.299 * tone[0] * gains[0]! + 0.587 * tone[1] * gains[1]! + 0.114 * tone[2] * gains[2]!)
  // Dark photos are lifted half of the way; more would only show their noise. Dark skin beside a white shirt is no lack.
  const lifted = clamp(mix(0.62, light, 0.55) / light, 0.85, 1.5)
  const exposure = mix(lifted, Math.min(1, lifted), smoothStep(brightestOf(picture), 0.65, 0.9))
  const warmth = local[0]!.map((value, at) => Math.log((value + 0.02) / (local[2]![at]! + 0.02)))
  // Cheeks are redder than a forehead; only lamps make one side of a face blue.
  const lamps = 0.8 * smoothStep(statisticsOf(warmth, skin).spread, 0.3, 0.55)
  let index = 0
  return mapPlanes(picture, (plane) => {
    const own = index++
    const gain = gains[own]! * norm
    return plane.map((value, at) => {
      let even = 1
      if (near[at]! > 0.02) {
        const around = (local[0]![at]! + local[1]![at]! + local[2]![at]!) / 3
        const untinted = ((tone[own]! / mean) * around) / (local[own]![at]! + 0.01)
        even = mix(1, clamp(untinted, 0.5, 1.9), lamps * soft[at]!)
      }
      return clamp(1 - (1 - clamp(value * even * gain)) ** exposure)
    })
  })
}

/** The colours of the old place around an outline, also a little inside of it. */
interface Surroundings {
  /** How near the place is: 1 outside, 0 far inside the person. */
  near: Values
  colours: readonly Values[]
}

function surroundingsOf(picture: Picture, { size }: FaceStudy): Surroundings {
  const { width, height } = picture
  const free = picture.alpha!.map((value) => (value < 0.02 ? 1 : 0))
  const near = blurred(free, width, height, size * 0.2)
  const mean = (plane: Values) => {
    const seen = blurred(
      plane.map((value, at) => value * free[at]!),
      width,
      height,
      size * 0.2,
    )
    return seen.map((value, at) => value / (near[at]! + 1e-5))
  }
  return { near, colours: planesOf(picture).map(mean) }
}

/** Hair takes up the colour of what was behind it. Only what leans towards that colour gets the hair's own. */
export function withoutPlace(picture: Picture, face: FaceStudy, { face: inner, hair, hairColour }: FaceParts): Picture {
  const { near, colours: wall } = surroundingsOf(picture, face)
  const planes = planesOf(picture)
  const own = tintOf(hairColour)
  const lights = luminanceOf(picture)
  const hairLight = lightOf(hairColour) + 0.02
  const result = planes.map((plane) => plane.slice()) as [Values, Values, Values]
  for (let at = 0; at < near.length; at++) {
    const share = smoothStep(near[at]!, 0.06, 0.22) * smoothStep(hair[at]!, 0.05, 0.4)
    if (!share || inner[at]! > 0.05 || picture.alpha![at]! < 0.003) continue
    const behind = tintOf([wall[0]![at]!, wall[1]![at]!, wall[2]![at]!])
    const way = behind.map((value, channel) => value - own[channel]!)
    const length = Math.hypot(...way)
    // A pale wall tints nothing, and grey hair is always a little cooler than brown.
    const vivid = smoothStep(Math.hypot(...behind), 0.12, 0.25)
    if (!vivid || length < 0.1) continue
    const seen = tintOf([planes[0]![at]!, planes[1]![at]!, planes[2]![at]!])
    const spill = seen.reduce((sum, value, channel) => sum + ((value - own[channel]!) * way[channel]!) / length, 0)
    if (spill <= 0) continue
    const back = clamp(spill / length) * share * vivid
    const light = lights[at]! / hairLight
    for (const [channel, plane] of result.entries())
      plane[at] = mix(plane[at]!, Math.min(1, hairColour[channel]! * light), back)
  }
  return { ...picture, red: result[0], green: result[1], blue: result[2] }
}

const lightOf = ([red, green, blue]: Colour): number => 0.299 * red + 0.587 * green + 0.114 * blue

/** What is left of a colour without its light. */
const tintOf = (colour: Colour): Colour => {
  const light = lightOf(colour)
  return [colour[0] - light, colour[1] - light, colour[2] - light]
}
