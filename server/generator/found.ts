import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, merged, partsOf, type Study } from '@server/generator/faces/study'
import { cutOutOf, objectMasks, type PersonMask, personMasks } from '@server/generator/models/photos'
import { type Colour, type Picture, planesOf, type Values, within } from '@server/generator/pixels/picture'
import { blurred, combine, guided, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'

/** What a photo is of, and how far loose hair or a soft edge can stand off it. */
export interface Subject {
  mask: Values
  reach: number
}

/** Everybody in the photo, or the thing in its middle; `null` when nothing stands out. */
export async function subjectOf(picture: Picture, contentFolder: string): Promise<Subject | null> {
  const { width, height } = picture
  const { people, nobody } = await personMasks(picture, contentFolder)
  if (people.length) {
    const tallest = Math.max(...people.map(({ face }) => face.height))
    return { mask: nobody.map((value) => 1 - value), reach: tallest * 0.1 }
  }
  const mask = await thingIn(picture, contentFolder)
  // Seen from the side or from behind, somebody has no face to be found.
  const someone = nobody.map((value) => 1 - value)
  const size = shareOf(someone)
  const common = mask ? shareOf(combine(mask, someone, (one, other) => one * other)) / shareOf(mask) : 0
  // A bottle is taken for a person as well, but for a part of one.
  const isThing = common > 0.6 && common < 0.9
  if (size > 0.25 || (size > 0.08 && !isThing)) return { mask: someone, reach: Math.max(width, height) * 0.04 }
  return mask ? { mask, reach: Math.max(width, height) / 250 } : null
}

/** The thing that a photo shows, whole also where its middle is a hole, as in a bicycle. */
async function thingIn(picture: Picture, contentFolder: string): Promise<Values | undefined> {
  const { width, height } = picture
  const middle = { x: width / 2, y: height / 2, inside: true }
  const frame = { x: width * 0.06, y: height * 0.06, width: width * 0.88, height: height * 0.88 }
  const readings = [
    ...(await objectMasks(picture, [], contentFolder, frame)),
    ...(await objectMasks(picture, [middle], contentFolder)),
  ]
  // A mask that holds most of the border is the table, not what stands on it.
  const things = readings.filter((one) => shareOf(one) > 0.01 && borderShare(one, width) < 0.4)
  const best = things.find((one) => shareOf(one) > 0.06) ?? things[0]
  if (!best) return undefined
  // A reading that holds nearly all of it and little more has what the best one lacks, such as a door in the shade.
  const size = shareOf(best)
  const isFuller = (one: Values) =>
    shareOf(one) > size &&
    shareOf(one) < size * 1.6 &&
    shareOf(combine(one, best, (other, own) => other * own)) > size * 0.85 &&
    borderShare(one, width) < borderShare(best, width) + 0.03
  const whole = things.filter(isFuller).sort((one, other) => shareOf(other) - shareOf(one))[0] ?? best
  return combine(whole, wholly(whole, width, height), (one, other) => one * other)
}

/** The subject without its old background, loose hair and soft edges included. */
export const cutSubject = (picture: Picture, { mask, reach }: Subject): Promise<Picture> =>
  cutOutOf(picture, mask, reach)

const shareOf = (mask: Values): number => mask.reduce((sum, value) => sum + value, 0) / mask.length

function borderShare(mask: Values, width: number): number {
  let [inside, count] = [0, 0]
  for (let at = 0; at < mask.length; at++) {
    const x = at % width
    if (x > 0 && x < width - 1 && at >= width && at < mask.length - width) continue
    count++
    inside += mask[at]!
  }
  return inside / count
}

const lookedAtSide = 900
const smallCopies = new WeakMap<Picture, Promise<Picture>>()

/** Guesses are compared on a small copy, the same for all who ask; only the best one is worth the full size. */
export function smallCopy(picture: Picture): Promise<Picture> {
  let copy = smallCopies.get(picture)
  if (!copy) {
    copy = within(picture, lookedAtSide)
    smallCopies.set(picture, copy)
  }
  return copy
}

/** A mask of the small copy in the full size, with the edges that are seen there. */
function fullSize(mask: Values, small: Picture, { light, picture: { width, height } }: Study): Values {
  const large = stretchedValues(mask, small.width, small.height, width, height)
  const scale = width / small.width
  return scale > 1.2
    ? guided(large, light, width, height, scale * 2, 0.02).map((value) => smooth(0.12, 0.88, value))
    : large
}

interface Spot {
  x: number
  y: number
  colour: Colour
}

/** Places on the body where clothes may be seen, on the small copy. Below a deep neckline there is skin first. */
function spotsOf(small: Picture, scale: number, face: FaceStudy): Spot[] {
  const places = [0.75, 1, 1.3, 1.6].flatMap((down) => [0, -0.3, 0.3].map((right) => [right, down] as const))
  // Of a portrait that ends below the neck only the shoulders are left.
  const shoulders = [-0.75, -0.55, 0.55, 0.75].map((right) => [right, 0.45] as const)
  const found = (some: (readonly [number, number])[]) =>
    some.flatMap(([right, down]) => {
      const point = face.from(place.chin, right, down)
      const [x, y] = [Math.round(point.x * scale), Math.round(point.y * scale)]
      if (x < 2 || y < 2 || x >= small.width - 2 || y >= small.height - 2) return []
      const around = [0, -2, 2, -2 * small.width, 2 * small.width].map((step) => y * small.width + x + step)
      const mean = (plane: Values) => around.reduce((sum, at) => sum + plane[at]!, 0) / around.length
      return [{ x, y, colour: planesOf(small).map(mean) as unknown as Colour }]
    })
  const spots = found(places)
  return spots.length ? spots : found(shoulders)
}

/** Who wears something of this colour. */
export async function wearerOf({ picture, faces }: Study, colour: Colour): Promise<FaceStudy | undefined> {
  const small = await smallCopy(picture)
  const away = (face: FaceStudy) =>
    Math.min(...spotsOf(small, small.width / picture.width, face).map((spot) => hueDistance(spot.colour, colour)))
  return faces.map((face) => ({ face, away: away(face) })).sort((one, other) => one.away - other.away)[0]?.face
}

/** What one person wears on the upper body; of several clothes the one that is more like `colour`. */
export async function garmentOf(
  study: Study,
  face: FaceStudy,
  person: Values,
  contentFolder: string,
  colour?: Colour,
): Promise<Values | null> {
  const { picture } = study
  const small = await smallCopy(picture)
  const scale = small.width / picture.width
  const body = reducedValues(person, picture.width, picture.height, small.width, small.height)
  const least = (face.size * scale) ** 2 * 0.15
  const { skinColour, hair } = partsOf(study, face)
  const hairy = reducedValues(hair, picture.width, picture.height, small.width, small.height)
  const neck = [-0.12, 0, 0.12].map((right) => {
    const { x, y } = face.from(place.chin, right, 0.08)
    return Math.min(small.height - 1, Math.round(y * scale)) * small.width + Math.round(x * scale)
  })
  /** Skin-like colours are an arm or, with neck and hair, the whole person; but people wear beige and rose, too. */
  const isBody = (worn: Values, size: number, own: Colour) => {
    const away = hueDistance(own, skinColour)
    const withHair = worn.reduce((sum, value, at) => sum + value * hairy[at]!, 0) / size
    return away < 0.15 || withHair > 0.4 || (away < 0.3 && (withHair > 0.12 || neck.some((at) => worn[at]! > 0.4)))
  }
  const rank = (spot: Spot) => (colour ? hueDistance(spot.colour, colour) : -hueDistance(spot.colour, skinColour))
  const spots = spotsOf(small, scale, face)
    .filter(({ x, y }) => body[y * small.width + x]! > 0.5 && hairy[y * small.width + x]! < 0.4)
    .sort((one, other) => rank(one) - rank(other))
  const middle = { x: face.centre.x * scale, y: face.centre.y * scale, inside: false }
  let found = null as { mask: Values; colour: Colour } | null
  let tries = 0
  for (const { x, y, colour: spotColour } of spots) {
    // Hair and arms part a garment: what has its colour on the other side of them belongs to it.
    const isNew = found
      ? found.mask[y * small.width + x]! < 0.3 && hueDistance(spotColour, found.colour) < sameCloth
      : tries < 4
    if (!isNew) continue
    tries++
    for (const mask of await objectMasks(small, [{ x, y, inside: true }, middle], contentFolder)) {
      const worn = combine(mask, body, (one, other) => one * other)
      const size = worn.reduce((sum, value) => sum + value, 0)
      // A reading that goes on beyond the person is the sofa, one in the colour of the face is an arm.
      if (size < least * (found ? 0.15 : 1) || size < mask.reduce((sum, value) => sum + value, 0) * 0.7) continue
      const own = meanColour(small, worn)
      if (isBody(worn, size, own) || (found && hueDistance(own, found.colour) > sameCloth)) continue
      found = { mask: found ? merged(found.mask, worn) : worn, colour: found?.colour ?? own }
      break
    }
  }
  return found && fullSize(found.mask, small, study)
}

const sameCloth = 0.3

export function meanColour(picture: Picture, mask: Values): Colour {
  const total = mask.reduce((sum, value) => sum + value, 1e-6)
  return planesOf(picture).map(
    (plane) => plane.reduce((sum, value, at) => sum + value * mask[at]!, 0) / total,
  ) as unknown as Colour
}

/** By hue more than by brightness: a red dress in the shade is dark, but red. */
export function hueDistance(one: Colour, other: Colour): number {
  const pure = (colour: Colour) => {
    const mean = (colour[0] + colour[1] + colour[2]) / 3
    return [...colour.map((value) => (value - mean) / (mean + 0.15)), mean * 0.5]
  }
  const [a, b] = [pure(one), pure(other)]
  return Math.hypot(...a.map((value, index) => value - b[index]!))
}

/** The person whose face this is. */
export const personWith = (people: PersonMask[], face: FaceStudy): PersonMask | undefined =>
  people.find(
    ({ face: box }) =>
      face.centre.x > box.x &&
      face.centre.x < box.x + box.width &&
      face.centre.y > box.y &&
      face.centre.y < box.y + box.height,
  )

/** A mask that surely holds all of what it shows, without islands that belong to a neighbour. */
export function wholly(mask: Values, width: number, height: number): Values {
  const inside = Uint8Array.from(mask, (value) => (value > 0.35 ? 1 : 0))
  const pieces: number[][] = []
  for (let start = 0; start < inside.length; start++) {
    if (!inside[start]) continue
    const piece = [start]
    inside[start] = 0
    for (let index = 0; index < piece.length; index++) {
      const at = piece[index]!
      const x = at % width
      for (const next of [x > 0 ? at - 1 : -1, x < width - 1 ? at + 1 : -1, at - width, at + width]) {
        if (next < 0 || !inside[next]) continue
        inside[next] = 0
        piece.push(next)
      }
    }
    pieces.push(piece)
  }
  const largest = Math.max(0, ...pieces.map((piece) => piece.length))
  const whole = new Float32Array(mask.length)
  for (const piece of pieces) if (piece.length > largest * 0.08) for (const at of piece) whole[at] = 1
  return blurred(whole, width, height, Math.max(2, Math.max(width, height) / 220)).map((value) =>
    value > 0.06 ? 1 : 0,
  )
}
