import {
  centreOf,
  leftBrow,
  leftEye,
  lips,
  mouth,
  oval,
  place,
  pointAt,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import { type Colour, type Picture, toPixels, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, guided, luminanceOf, smooth } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { type Box, type Face, openVisionModels, type VisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'

/** What clothes are measured by; a head seen from the side tells as much. */
export interface Wearer {
  /** From ear to ear; wrinkles, brushes and shifts are shares of it. */
  size: number
  centre: Point
  chin: Point
}

/** One face with the measures that all work on it is sized by. */
export interface FaceStudy extends Wearer {
  landmarks: Float32Array
  /** Unit vectors to the picture's right and down, leaning with the head. */
  right: Point
  down: Point
  at(index: number): Point
  /** A place by its way from another one, in shares of `size` along the head's own directions. */
  from(start: number | Point, right: number, down: number): Point
}

/** A picture of people, taken apart: who is in it, and where skin, hair and clothes are. */
export interface Study {
  picture: Picture
  faces: FaceStudy[]
  /** Heads seen from the side: only their clothes can be changed, and a tap on one means nobody else. */
  profiles?: Box[]
  person: Values
  light: Values
}

const opened = new Map<string, VisionModels>()

/** The models stay loaded in each worker thread. */
export function visionModels(contentFolder: string): VisionModels {
  let models = opened.get(contentFolder)
  if (!models) {
    models = openVisionModels(visionFilesIn(contentFolder))
    opened.set(contentFolder, models)
  }
  return models
}

export async function studied(picture: Picture, contentFolder: string): Promise<Study> {
  const models = visionModels(contentFolder)
  const pixels = toPixels(picture)
  const faces = await models.findFaces(pixels)
  const found = await models.findPerson(pixels, faces)
  const person = new Float32Array(found.length)
  for (let at = 0; at < person.length; at++) person[at] = found[at]! / 255
  return { picture, ...headsOf(faces), person, light: luminanceOf(picture) }
}

export type Heads = Pick<Study, 'faces' | 'profiles'>

/** Only who is in the picture, which takes a fraction of the time. */
export const headsIn = async (picture: Picture, contentFolder: string): Promise<Heads> =>
  headsOf(await visionModels(contentFolder).findFaces(toPixels(picture)))

const headsOf = (faces: Face[]): Heads => ({
  faces: faces.flatMap(({ landmarks }) => (landmarks ? [faceStudy(landmarks)] : [])),
  profiles: faces.flatMap(({ landmarks, box }) => (landmarks ? [] : [box])),
})

export function faceStudy(landmarks: Float32Array): FaceStudy {
  const at = (index: number) => pointAt(landmarks, index)
  const [leftOuter, rightOuter] = [at(place.leftEyeOuter), at(place.rightEyeOuter)]
  const eyes = Math.hypot(rightOuter.x - leftOuter.x, rightOuter.y - leftOuter.y)
  const right = { x: (rightOuter.x - leftOuter.x) / eyes, y: (rightOuter.y - leftOuter.y) / eyes }
  const down = { x: -right.y, y: right.x }
  const outline = pointsAt(landmarks, oval)
  const [top, chin] = [at(place.top), at(place.chin)]
  const tall = Math.hypot(chin.x - top.x, chin.y - top.y)
  const wide = Math.hypot(at(place.rightSide).x - at(place.leftSide).x, at(place.rightSide).y - at(place.leftSide).y)
  // A turned head is narrow; its height tells its size then.
  const size = Math.max(wide, tall * 0.72)
  const from = (start: number | Point, toRight: number, toDown: number): Point => {
    const point = typeof start === 'number' ? at(start) : start
    return {
      x: point.x + (right.x * toRight + down.x * toDown) * size,
      y: point.y + (right.y * toRight + down.y * toDown) * size,
    }
  }
  return { landmarks, size, centre: centreOf(outline), chin, right, down, at, from }
}

/** The largest face; the others stand behind or beside. */
export const mainFace = ({ faces }: Pick<Study, 'faces'>): FaceStudy | undefined =>
  [...faces].sort((one, other) => other.size - one.size)[0]

export interface FaceParts {
  /** Everything inside the outline of the face, with what grows or lies on it. */
  face: Values
  skin: Values
  eyes: Values
  brows: Values
  lips: Values
  /** Between the lips: teeth, tongue. */
  mouth: Values
  /** Also neck and ears. */
  allSkin: Values
  hair: Values
  clothes: Values
  skinColour: Colour
  hairColour: Colour
}

/** Masks of one person's parts, from the landmarks' outlines and from what skin and hair look like on this person. */
export function partsOf(study: Study, face: FaceStudy): FaceParts {
  let parts = known.get(face)
  if (!parts) {
    parts = takenApart(study, face)
    known.set(face, parts)
  }
  return parts
}

/** Several steps of one job ask for the same face. */
const known = new WeakMap<FaceStudy, FaceParts>()

/** What the landmarks alone tell. */
export function outlinesOf(
  { landmarks, size }: FaceStudy,
  width: number,
  height: number,
): Pick<FaceParts, 'face' | 'eyes' | 'brows' | 'lips' | 'mouth'> {
  const soft = Math.max(0.8, size * 0.008)
  const mask = (indices: readonly number[], by = 1, feather = soft) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), feather)
  return {
    face: mask(oval, 1.02, soft * 2),
    eyes: merged(mask(leftEye, 1.12), mask(rightEye, 1.12)),
    brows: merged(mask(leftBrow, 1.12), mask(rightBrow, 1.12)),
    lips: mask(lips, 1.03),
    mouth: mask(mouth),
  }
}

function takenApart(study: Study, face: FaceStudy): FaceParts {
  const { picture, person, light } = study
  const { width, height } = picture
  const { landmarks, size } = face
  const { face: whole, eyes, brows, lips: lipsMask, mouth: mouthMask } = outlinesOf(face, width, height)
  const mask = (indices: readonly number[], by: number) =>
    filled(width, height, grown(pointsAt(landmarks, indices), by), Math.max(0.8, size * 0.008))

  const skinColours = skinSamples(picture, face)
  const skinTones = clustered(skinColours, 8)
  const hairColours = hairSamples(study, face, skinTones)
  const hairTones = hairColours.length ? clustered(hairColours, 6) : []
  const toSkin = distanceTable(skinTones)
  const toHair = distanceTable(hairTones)

  // Fair hair can have the colour of the face: then the place has to decide.
  const apart = hairColours.length ? nearestOf(skinTones, medianOf(hairColours)) : 1
  const telling = smooth(0.06, 0.2, apart)
  // Strands make hair uneven where skin is smooth, also when both have the same colour.
  const even = blurred(light, width, height, size * 0.012)
  const uneven = blurred(
    combine(light, even, (one, other) => Math.abs(one - other) / (other + 0.08)),
    width,
    height,
    size * 0.03,
  )
  // 1 for hair, 0 for skin, by what each pixel looks like and by where it lies around the head.
  const hairy = new Float32Array(light.length)
  const fleshy = new Float32Array(light.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (person[at]! < 0.03 && whole[at]! < 0.03) continue
      const cell = cellOf(picture.red[at]!, picture.green[at]!, picture.blue[at]!)
      const [skinAway, hairAway] = [toSkin[cell]!, toHair[cell]!]
      const [dx, dy] = [x - face.centre.x, y - face.centre.y]
      const side = (dx * face.right.x + dy * face.right.y) / size
      const below = (dx * face.down.x + dy * face.down.y) / size
      const away = Math.hypot(side, below * 0.72)
      // Above and beside the outline hair is likely, in the middle of the face it is not.
      const expected =
        (whole[at]! > 0.5
          ? -0.2 - 0.5 * smooth(0.5, 0.2, Math.hypot(side, below - 0.1))
          : 0.1 * smooth(0.1, -0.5, below)) + (below < -0.78 ? 0.25 : 0)
      const strands = (1 - whole[at]!) * (smooth(0.012, 0.05, uneven[at]!) - 0.35) * 0.75
      const outside = (1 - whole[at]!) * (1 - telling) * smooth(0.3, 0.1, below) * 0.7
      const choice =
        ((skinAway - hairAway) / (skinAway + hairAway + 0.05)) * (0.25 + 0.75 * telling) + expected + strands + outside
      const front = smooth(0.46, 0.3, Math.abs(side)) * smooth(0.5, 0.62, below)
      // Dark clothes begin where long hair ends; down there only a close match counts.
      const known = Math.max(
        smooth(below > 0.42 ? 0.17 : 0.3, below > 0.42 ? 0.07 : 0.12, hairAway),
        smooth(-0.45, -0.7, below),
      )
      hairy[at] = smooth(-0.12, 0.22, choice) * smooth(1.55, 1.1, away) * (1 - front) * known
      fleshy[at] = smooth(0.3, 0.13, skinAway) * smooth(0.18, -0.1, choice - expected)
    }
  }
  const reach = Math.max(3, size * 0.035)
  const hair = guided(hairy, light, width, height, reach, 0.05)
  const flesh = guided(fleshy, light, width, height, reach, 0.05)
  // Thin seams along jaw and lids are shadows, not hair; small gaps inside the hair are shine, or a brow under a fringe.
  const lids = merged(mask(leftEye, 1.9), mask(rightEye, 1.9), mask(leftBrow, 1.3), mask(rightBrow, 1.3))
  for (let at = 0; at < hair.length; at++) hair[at] = smooth(0.25, 0.7, hair[at]!) * person[at]!
  const around = blurred(hair, width, height, size * 0.028)
  const covered = blurred(hair, width, height, size * 0.06)
  for (let at = 0; at < hair.length; at++) {
    const open = 1 - lids[at]! * smooth(0.66, 0.45, covered[at]!)
    const filledIn = smooth(0.68, 0.86, around[at]!) * person[at]!
    hair[at] = Math.max(hair[at]! * smooth(0.2, 0.5, around[at]!), filledIn) * open
  }
  hangingFrom(hair, width, height, face)
  const skin = new Float32Array(light.length)
  const allSkin = new Float32Array(light.length)
  const clothes = new Float32Array(light.length)
  const chin = face.at(place.chin)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const free = (1 - eyes[at]!) * (1 - brows[at]! * 0.9) * (1 - lipsMask[at]!) * (1 - hair[at]!)
      skin[at] = whole[at]! * free
      const below = ((x - chin.x) * face.down.x + (y - chin.y) * face.down.y) / size
      const near = smooth(1.3, 0.9, Math.abs((x - chin.x) * face.right.x + (y - chin.y) * face.right.y) / size)
      const body = person[at]! * smooth(0.3, 0.7, flesh[at]!)
      allSkin[at] = Math.max(skin[at]!, body * free * near * smooth(1.9, 1, below))
      clothes[at] = person[at]! * smooth(0.06, 0.2, below) * (1 - body) * (1 - hair[at]!) * (1 - whole[at]!)
    }
  }
  return {
    face: whole,
    skin,
    eyes,
    brows,
    lips: lipsMask,
    mouth: mouthMask,
    allSkin,
    hair,
    clothes,
    skinColour: medianOf(skinColours),
    hairColour: hairColours.length ? medianOf(hairColours) : [0.25, 0.18, 0.13],
  }
}

/** Hair hangs from the head without a gap: a dark collar or a piece of the background does not. */
function hangingFrom(hair: Values, width: number, height: number, face: FaceStudy): void {
  const linked = new Uint8Array(hair.length)
  const next: number[] = []
  const reach = (at: number) => {
    if (linked[at] || hair[at]! < 0.4) return
    linked[at] = 1
    next.push(at)
  }
  const below = (x: number, y: number) =>
    ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) if (below(x, y) < 0.1) reach(y * width + x)
  while (next.length) {
    const at = next.pop()!
    const x = at % width
    if (x > 0) reach(at - 1)
    if (x < width - 1) reach(at + 1)
    if (at >= width) reach(at - width)
    if (at + width < hair.length) reach(at + width)
  }
  const soft = blurred(Float32Array.from(linked), width, height, face.size * 0.01)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      hair[at]! *= Math.max(smooth(0.2, 0.1, below(x, y)), smooth(0, 0.3, soft[at]!))
    }
  }
}

export function merged(...masks: Values[]): Values {
  const result = masks[0]!.slice()
  for (const mask of masks.slice(1))
    for (let at = 0; at < result.length; at++) if (mask[at]! > result[at]!) result[at] = mask[at]!
  return result
}

/** Cheeks, nose, chin and the skin between and under the brows: hair never hangs over all of them. */
function skinSamples(picture: Picture, face: FaceStudy): Colour[] {
  const found: Colour[] = []
  const radius = face.size * 0.035
  const step = Math.max(1, radius / 4)
  for (const index of [205, 425, 50, 280, 4, 195, 9, 199, 118, 347, 192, 416, 138, 367]) {
    const { x, y } = face.at(index)
    for (let dy = -radius; dy <= radius; dy += step)
      for (let dx = -radius; dx <= radius; dx += step) addSample(found, picture, x + dx, y + dy)
  }
  if (!found.length) return [[0.6, 0.45, 0.38]]
  // On a turned head some of these places lie under dark hair.
  const middle = brightness(medianOf(found))
  const sure = found.filter((colour) => brightness(colour) > middle * 0.4)
  // The forehead has its own light. Where a fringe hangs over it, it is uneven and left out.
  for (const index of [151, 108, 337, 109, 338, 10, 67, 297]) {
    const { x, y } = face.at(index)
    const patch: Colour[] = []
    for (let dy = -radius; dy <= radius; dy += step)
      for (let dx = -radius; dx <= radius; dx += step) addSample(patch, picture, x + dx, y + dy)
    const lights = patch.map(brightness)
    const mean = lights.reduce((sum, value) => sum + value, 0) / lights.length
    const spread = Math.sqrt(lights.reduce((sum, value) => sum + (value - mean) ** 2, 0) / lights.length)
    if (spread < mean * 0.055 && mean > middle * 0.85) sure.push(...patch)
  }
  return sure
}

/** The band above the forehead, without what looks like the face. */
function hairSamples({ picture, person }: Study, face: FaceStudy, skinTones: Colour[]): Colour[] {
  const found: { colour: Colour; away: number }[] = []
  const step = Math.max(0.008, 1 / face.size)
  for (let right = -0.5; right <= 0.5; right += step) {
    for (let down = -0.42; down <= -0.06; down += step) {
      const point = face.from(place.top, right, down)
      const at = Math.round(point.y) * picture.width + Math.round(point.x)
      if (
        point.x < 0 ||
        point.y < 0 ||
        point.x > picture.width - 1 ||
        point.y > picture.height - 1 ||
        person[at]! < 0.9
      )
        continue
      const colour: Colour = [picture.red[at]!, picture.green[at]!, picture.blue[at]!]
      found.push({ colour, away: nearestOf(skinTones, colour) })
    }
  }
  // Of a bare forehead and the hair above it, the half that differs more from the face is hair.
  found.sort((one, other) => other.away - one.away)
  return found
    .slice(0, Math.ceil(found.length * 0.6))
    .filter(({ away }) => away > 0.05)
    .map(({ colour }) => colour)
}

const brightness = (colour: Colour): number => 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2]

function addSample(found: Colour[], picture: Picture, x: number, y: number): void {
  const [column, row] = [Math.round(x), Math.round(y)]
  if (column < 0 || row < 0 || column >= picture.width || row >= picture.height) return
  const at = row * picture.width + column
  found.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
}

const nearestOf = (tones: Colour[], colour: Colour): number =>
  tones.reduce(
    (nearest, tone) => Math.min(nearest, Math.hypot(colour[0] - tone[0], colour[1] - tone[1], colour[2] - tone[2])),
    1,
  )

const cellOf = (red: number, green: number, blue: number): number =>
  (Math.min(31, red * 32) << 10) | (Math.min(31, green * 32) << 5) | Math.min(31, blue * 32)

/** The distance to the nearest tone, looked up instead of computed for every pixel. */
function distanceTable(tones: Colour[]): Values {
  const table = new Float32Array(32768)
  for (let cell = 0; cell < table.length; cell++) {
    table[cell] = nearestOf(tones, [
      ((cell >> 10) + 0.5) / 32,
      (((cell >> 5) & 31) + 0.5) / 32,
      ((cell & 31) + 0.5) / 32,
    ])
  }
  return table
}

/** The middle value of each part, which a few wrong places do not move. */
export function medianOf(colours: Colour[]): Colour {
  return [0, 1, 2].map(
    (index) => colours.map((colour) => colour[index]!).sort((a, b) => a - b)[colours.length >> 1]!,
  ) as unknown as Colour
}

/** The few tones that many colours gather around. */
function clustered(colours: Colour[], count: number): Colour[] {
  const sorted = [...colours].sort((a, b) => a[0] + a[1] + a[2] - b[0] - b[1] - b[2])
  let centres = Array.from(
    { length: count },
    (_, index) => sorted[Math.floor(((index + 0.5) / count) * sorted.length)]!,
  )
  for (let round = 0; round < 5; round++) {
    const groups: Colour[][] = centres.map(() => [])
    for (const colour of colours) {
      let [best, nearest] = [0, 9]
      for (const [index, centre] of centres.entries()) {
        const difference = Math.hypot(colour[0] - centre[0], colour[1] - centre[1], colour[2] - centre[2])
        if (difference < nearest) [best, nearest] = [index, difference]
      }
      groups[best]!.push(colour)
    }
    centres = groups.map((group, index) => (group.length ? medianOf(group) : centres[index]!))
  }
  return centres
}
