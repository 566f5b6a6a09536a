import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { scaled } from '@server/generator/pixels/colour'
import { type Colour, cropped, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { reducedValues } from '@server/generator/pixels/values'

/** The part of a photo that holds a person's upper body. */
export interface Frame {
  picture: Picture
  left: number
  top: number
}

export function frameOf({ picture }: Study, { centre, size }: FaceStudy): Frame {
  const edge = (value: number, most: number) => Math.round(Math.min(most, Math.max(0, value)))
  const [left, right] = [edge(centre.x - 3 * size, picture.width), edge(centre.x + 3 * size, picture.width)]
  const [top, bottom] = [edge(centre.y - 1.2 * size, picture.height), edge(centre.y + 5.6 * size, picture.height)]
  return { picture: cropped(picture, left, top, right - left, bottom - top), left, top }
}

/** What is known of a body before anything is asked about it, on a coarse grid. All lists have one value per place. */
export interface Body {
  width: number
  height: number
  /** The face's size, and how much smaller the grid is than the photo. */
  unit: number
  scale: number
  /** Where clothes can be: on the person, but not on the head. */
  open: boolean[]
  head: boolean[]
  /** How far each place looks from this person's skin, also from skin in the shade, and from the hair. */
  skinAway: number[]
  bareAway: number[]
  hairAway: number[]
  /** What the hair's own mask says. Further down a dark dress passes for hair, too. */
  hairy: Values
  hasLongHair: boolean
  hairColour: Colour
  colourAt(at: number): Colour
  /** The way from the chin, in sizes of the face. */
  from(at: number): { side: number; down: number }
  /** The place on the grid that is so far from the chin. */
  placeAt(side: number, down: number): number
  apart(one: Colour, other: Colour): number
  toSkin(colour: Colour): number
}

export function bodyOf(
  study: Study,
  face: FaceStudy,
  { picture, left, top }: Frame,
  masks: { person: Values; hair: Values },
  { width, height }: { width: number; height: number },
): Body {
  const scale = width / picture.width
  const unit = face.size * scale
  const parts = partsOf(study, face)
  const coarse = (values: Values) => reducedValues(values, picture.width, picture.height, width, height)
  const part = (values: Values) =>
    coarse(cutValues(values, study.picture.width, study.picture.height, left, top, picture.width, picture.height))
  const [person, hairy, oval] = [part(masks.person), part(masks.hair), part(parts.face)]
  const [red, green, blue] = planesOf(picture).map(coarse) as [Values, Values, Values]
  const colourAt = (at: number): Colour => [red[at]!, green[at]!, blue[at]!]
  const each = <Result>(work: (at: number) => Result): Result[] => Array.from(person, (_, at) => work(at))

  const chin = face.at(place.chin)
  const from = (at: number) => {
    const [x, y] = [(at % width) / scale + left - chin.x, Math.floor(at / width) / scale + top - chin.y]
    return {
      side: (x * face.right.x + y * face.right.y) / face.size,
      down: (x * face.down.x + y * face.down.y) / face.size,
    }
  }
  const near = ({ x, y }: { x: number; y: number }) => {
    const inside = (value: number, most: number) => Math.min(most - 1, Math.max(0, Math.round(value * scale)))
    return inside(y - top, height) * width + inside(x - left, width)
  }

  const isGrey = Math.max(...parts.skinColour) - Math.min(...parts.skinColour) < 0.05 * Math.max(...parts.skinColour)
  const apart = (one: Colour, other: Colour) => clothDistance(one, other, isGrey)
  const middle = { x: (face.centre.x - left) * scale, y: (face.centre.y - top) * scale }
  const crown = hairy.map((value, at) => (Math.floor(at / width) < middle.y - unit * 0.3 ? value : 0))
  const hairColour = meanOf(colourAt, crown)
  const hairAway = each((at) => apart(colourAt(at), hairColour))
  const head = each((at) => {
    const [x, y] = [(at % width) - middle.x, Math.floor(at / width) - middle.y]
    const isHair = hairy[at]! > 0.3 && hairAway[at]! < 0.35 && Math.abs(x) < unit * 1.5
    return oval[at]! >= 0.3 || (from(at).down < 0.05 && (Math.hypot(x * 1.5, y * 0.75) < unit * 0.95 || isHair))
  })
  const open = each((at) => person[at]! > 0.5 && !head[at])

  // The neck has the light of the jaw above it, which may be another than that of the cheeks.
  const jaw = [place.chin, place.leftJaw, place.rightJaw].map((index) => colourAt(near(face.from(index, 0, -0.08))))
  const tones = [parts.skinColour, ...jaw]
  // In the shade skin is much darker, but keeps its tint.
  const shades = tones.flatMap((tone) => [0.6, 0.38].map((by) => scaled(tone, by)))
  const nearest = (colour: Colour, some: Colour[]) => Math.min(...some.map((tone) => apart(colour, tone)))
  const skinAway = each((at) => (open[at] ? nearest(colourAt(at), tones) : 9))
  return {
    ...{ width, height, unit, scale, open, head, skinAway, hairAway, hairy, hairColour, colourAt, from, apart },
    bareAway: each((at) => {
      if (!open[at] || red[at]! < 0.1) return skinAway[at]!
      const { side, down } = from(at)
      const isNeck = Math.abs(side) < 0.5 && down < 0.5
      return Math.min(skinAway[at]!, nearest(colourAt(at), shades) + (isNeck ? 0 : 0.04))
    }),
    hasLongHair:
      hairy.filter((value, at) => value > 0.5 && hairAway[at]! < 0.25 && from(at).down > 0.05).length >
      unit ** 2 * 0.06,
    placeAt: (side, down) => near(face.from(place.chin, side, down)),
    toSkin: (colour) => nearest(colour, tones),
  }
}

function meanOf(colourAt: (at: number) => Colour, mask: Values): Colour {
  const sum: [number, number, number] = [0, 0, 0]
  let total = 1e-6
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    total += mask[at]!
    for (const [index, value] of colourAt(at).entries()) sum[index]! += value * mask[at]!
  }
  return [sum[0] / total, sum[1] / total, sum[2] / total]
}

/** Light changes the brightness of a thing more than its tint; in a grey photo only brightness is left. */
function clothDistance(one: Colour, other: Colour, isGrey: boolean): number {
  const [a, b] = [one, other].map(([red, green, blue]) => (red + green + blue) / 3) as [number, number]
  let sum = (Math.log((a + 0.08) / (b + 0.08)) * (isGrey ? 0.8 : 0.35)) ** 2
  for (let index = 0; index < 3; index++)
    sum += ((one[index]! - a) / (a + 0.15) - (other[index]! - b) / (b + 0.15)) ** 2
  return Math.sqrt(sum)
}
