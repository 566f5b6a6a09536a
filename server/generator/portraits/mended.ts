import { place } from '@server/generator/faces/landmarks'
import type { FaceParts, FaceStudy } from '@server/generator/faces/study'
import { scaled } from '@server/generator/pixels/colour'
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
  /** How much the light differs there. */
  unrest: Values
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
  const light = luminanceOf(picture)
  const squares = mean(light.map((value) => value * value))
  const colours = planesOf(picture).map(mean) as [Values, Values, Values]
  const even = luminanceOf({ ...picture, red: colours[0], green: colours[1], blue: colours[2] })
  return { near, colours, unrest: squares.map((value, at) => value - even[at]! ** 2) }
}

/** Pieces of the old place and its colour in the hair leave the person. */
export function withoutPlace(picture: Picture, face: FaceStudy, parts: FaceParts): Picture {
  const place = surroundingsOf(picture, face)
  return withoutSpill(withoutWall(picture, face, parts, place), parts, place)
}

/**
 * Between loose hair and the neck an outline closes around pieces of the old wall. What has the colour of the place
 * behind, beside the face and above the chin, is no part of the person, unless hair or skin have that colour too.
 */
function withoutWall(
  picture: Picture,
  face: FaceStudy,
  { face: inner, allSkin, hair, clothes, skinColour, hairColour }: FaceParts,
  { near, colours: wall, unrest }: Surroundings,
): Picture {
  const { width } = picture
  const planes = planesOf(picture)
  // Above the eyes only the rim is looked at: in the middle of caps there are white badges.
  const [chin, brow] = [face.at(place.chin), face.at(place.top)]
  const below = (x: number, y: number, from: Point) => (x - from.x) * face.down.x + (y - from.y) * face.down.y
  const result = planes.map((plane) => plane.slice()) as [Values, Values, Values]
  const kept = picture.alpha!.slice()
  for (let at = 0; at < kept.length; at++) {
    // Shining hair can have the colour of the wall, and so can a blouse.
    const isOwn = inner[at]! > 0.05 || allSkin[at]! > 0.5 || hair[at]! > 0.8 || clothes[at]! > 0.5
    if (kept[at]! < 0.02 || near[at]! < 0.004 || isOwn) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    if (below(x, y, chin) > 0 || (below(x, y, brow) < face.size * 0.3 && near[at]! < 0.36)) continue
    const own = planes.map((plane) => plane[at]!) as unknown as Colour
    const behind = wall.map((plane) => plane[at]!) as unknown as Colour
    // Between locks a vivid wall is known again in their shade as well.
    const isBetween = hair[at]! < 0.4 && Math.min(...behind) < Math.max(...behind) * 0.7
    if (
      unrest[at]! > (isBetween ? 0.02 : 0.007) ||
      between(behind, skinColour) < 0.12 ||
      between(behind, hairColour) < 0.5
    )
      continue
    // Dark hair has the colour of any dark wall.
    if (Math.max(...behind) < 0.45 || Math.max(...own) < Math.max(...behind) * (isBetween ? 0.35 : 0.6)) continue
    // The person may shade the wall a little.
    const shade = isBetween ? Math.max(...own) / Math.max(...behind) : 0.8
    const away = Math.min(between(own, behind), between(own, scaled(behind, shade)))
    const kin = Math.min(between(own, skinColour), between(own, hairColour))
    const share = smoothStep(away / (away + kin), 0.22, 0.45)
    kept[at]! *= share
    // What is left of a pixel is a thin hair, which the wall has brightened.
    for (const [channel, plane] of result.entries()) plane[at] = mix(hairColour[channel]!, plane[at]!, share)
  }
  return { ...picture, red: result[0], green: result[1], blue: result[2], alpha: kept }
}

/** Hair takes up the colour of what was behind it. Only what leans towards that colour is pulled back to the hair's own. */
function withoutSpill(
  picture: Picture,
  { face: inner, hair, hairColour }: FaceParts,
  { near, colours: wall }: Surroundings,
): Picture {
  const planes = planesOf(picture)
  const own = tintOf(hairColour)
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
    const back = (spill / length) * share * vivid
    for (const [channel, plane] of result.entries()) plane[at] = clamp(plane[at]! - way[channel]! * back)
  }
  return { ...picture, red: result[0], green: result[1], blue: result[2] }
}

/** What is left of a colour without its light. */
const tintOf = (colour: Colour): Colour => {
  const light = 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2]
  return [colour[0] - light, colour[1] - light, colour[2] - light]
}

const between = ([red, green, blue]: Colour, other: Colour): number =>
  Math.hypot(red - other[0], green - other[1], blue - other[2])
