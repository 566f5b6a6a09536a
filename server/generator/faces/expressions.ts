import { mouth, pointsAt } from '@server/generator/faces/landmarks'
import { type Lid, lidsOf, withLids } from '@server/generator/faces/lids'
import { pull, type Rule, reshaped, swell, together } from '@server/generator/faces/reshape'
import { type FaceStudy, halfSeen, type Study, turnOf } from '@server/generator/faces/study'
import { backdrop } from '@server/generator/people/backdrop'
import { blended } from '@server/generator/pixels/blend'
import { hex } from '@server/generator/pixels/colour'
import {
  copyOf,
  cropped,
  emptyPicture,
  type Picture,
  planesOf,
  resized,
  type Values,
} from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { type Point, readSoft, type Warp, warped, warpedValues } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export type Expression = 'smile' | 'laugh' | 'surprise' | 'sad' | 'angry' | 'serious' | 'wink' | 'kiss' | 'calm'

/** The face with another expression; `strength` 0 leaves it, 1 shows it fully. */
export function expressed(study: Study, face: FaceStudy, expression: Expression, strength = 1): Picture {
  let picture = withLids(study.picture, shutFor(expression, study.picture, face), strength)
  const isCheerful = cheerful.has(expression)
  // Own teeth make a smile warmer; a dark gap makes it odd.
  if (isCheerful ? !showsBrightTeeth(picture, face) : expression !== 'surprise' && canBeSerious(face))
    picture = withLipsTogether(picture, face)
  if (isCheerful) picture = withSmileLines(picture, face, strength * (expression === 'calm' ? 0.4 : 1))
  return warped(picture, warpOf(face, picture, expression, strength * (isCheerful ? smileFor(face) : 1)))
}

/** Ends what a face cannot carry: the far half of a mouth is not seen, and wide open lips do not reach each other. */
export function checkExpression(face: FaceStudy, expression: Expression): void {
  const most = expression === 'smile' || expression === 'laugh' ? mostTurned.smiling : mostTurned.usual
  if (Math.abs(turnOf(face)) > most) throw new GenerationError(422, 'turned_face', 'This face looks aside.')
  if (!canBeSerious(face) && !cheerful.has(expression) && expression !== 'surprise')
    throw new GenerationError(422, 'open_mouth', 'A wide open mouth cannot be closed in a photo.')
}

/** One corner of a mouth is enough for a smile. */
const mostTurned = { smiling: 0.95, usual: 0.48 }

/** Cheeks still laugh when a mouth that showed all its teeth is closed. */
const canBeSerious = (face: FaceStudy): boolean =>
  gapOf(face) < widestGap && (gapOf(face) < 0.05 || hangingOf(face) > -0.04)

/** How far a smile goes: less in a turned head, and who shows teeth with lifted corners smiles already. */
function smileFor(face: FaceStudy): number {
  const smiles = smoothStep(-hangingOf(face), 0.02, 0.06) * smoothStep(gapOf(face), 0.03, 0.06)
  return seriousness(face) * mix(1, 0.85, smoothStep(Math.abs(turnOf(face)), 0.1, 0.35)) * mix(1, 0.6, smiles)
}

/** Corners that hang have farther to go. */
export const seriousness = (face: FaceStudy): number => 1 + 0.3 * smoothStep(hangingOf(face), -0.01, 0.02)

const cheerful: ReadonlySet<Expression> = new Set(['smile', 'laugh', 'wink', 'calm'])

const warpOf = (face: FaceStudy, { width, height }: Picture, expression: Expression, strength: number): Warp =>
  reshaped(face, width, height, moodRule(face, expression, strength), 0.055)

function shutFor(expression: Expression, picture: Picture, face: FaceStudy): Lid[] {
  if (expression !== 'wink' && expression !== 'calm') return []
  return lidsOf(picture, face).filter(({ side }) => expression === 'calm' || side === winkingEye(face))
}

/** In a turned head the nearer one: the other is often in the shade or behind hair. */
export const winkingEye = (face: FaceStudy): 'left' | 'right' => (turnOf(face) > 0.08 ? 'left' : 'right')

/** How each point of the face moves for an expression; several can be put together. */
export const moodRule = (face: FaceStudy, expression: Expression, strength: number): Rule =>
  together(...expressions[expression](face, strength))

/** No mouth is opened: what is behind closed lips cannot be known. */
const expressions: Record<Expression, (face: FaceStudy, strength: number) => Rule[]> = {
  smile: (face, s) => smileRules(face, s),
  laugh: (face, s) => [
    ...smileRules(face, s * 1.25),
    ...bothSides((_side, of) => [swell(face, of(159, 386), 0.13, 0.07, 1, 1 - 0.16 * s)]),
  ],
  surprise: (face, s) => [
    wideEyes(face, s),
    ...bothSides((side, of) => [pull(face, of(61, 291), 0.08, -side * 0.022 * s, 0.004 * s)]),
  ],
  sad: (face, s) => [
    ...levelMouth(face, s, 0.036),
    ...bothSides((side, of) => [
      pull(face, of(107, 336), 0.09, side * 0.006 * s, -0.045 * s),
      pull(face, of(70, 300), 0.1, 0, 0.03 * s),
      pull(face, of(159, 386), 0.06, 0, 0.01 * s),
    ]),
  ],
  angry: (face, s) => [
    ...levelMouth(face, s, 0.022),
    ...bothSides((side, of) => [
      pull(face, of(107, 336), 0.085, -side * 0.028 * s, 0.07 * s),
      pull(face, of(70, 300), 0.09, 0, -0.024 * s),
      swell(face, of(159, 386), 0.14, 0.07, 1, 1 - 0.16 * s),
    ]),
    swell(face, 13, 0.2, 0.07, 1, 1 - 0.14 * s),
  ],
  serious: (face, s) => [
    ...levelMouth(face, s, 0.006),
    ...bothSides((side, of) => [pull(face, of(107, 336), 0.09, -side * 0.006 * s, 0.02 * s)]),
  ],
  wink: (face, s) => {
    const [brow, cheek, otherBrow] = winkingEye(face) === 'left' ? [105, 50, 334] : [334, 280, 105]
    return [
      ...smileRules(face, s * 0.8),
      pull(face, brow, 0.14, 0, 0.022 * s),
      pull(face, cheek, 0.14, 0, -0.026 * s),
      pull(face, otherBrow, 0.13, 0, -0.02 * s),
    ]
  },
  kiss: (face, s) => [
    ...bothSides((side, of) => [
      pull(face, of(61, 291), 0.09, -side * 0.05 * s, -0.004 * s),
      pull(face, of(205, 425), 0.1, -side * 0.015 * s, 0),
    ]),
    swell(face, 13, 0.13, 0.09, 1, 1 + 0.2 * s),
  ],
  calm: (face, s) => smileRules(face, s * 0.35),
}

/** Takes back a smile that the photo shows, and lowers the corners a little further. */
function levelMouth(face: FaceStudy, s: number, further: number): Rule[] {
  // Who laughs frowns with the brows only.
  if (!canBeSerious(face)) return []
  const smiles = clamp(-hangingOf(face), 0, 0.08)
  return bothSides((side, of) => [
    pull(face, of(61, 291), 0.09, -side * smiles * 0.5 * s, (further + smiles * 1.1) * s),
    pull(face, of(205, 425), 0.13, 0, smiles * 0.4 * s),
  ])
}

/** How far the corners of the mouth hang below its middle; a smile lifts them above it. */
export const hangingOf = (face: FaceStudy): number => {
  const [left, right, upper, lower] = [61, 291, 13, 14].map((index) => downOf(face, face.at(index)))
  return (left! + right! - upper! - lower!) / 2
}

const downOf = ({ centre, down, size }: FaceStudy, { x, y }: Point): number =>
  ((x - centre.x) * down.x + (y - centre.y) * down.y) / size

const bothSides = (make: (side: number, of: (one: number, other: number) => number) => Rule[]): Rule[] =>
  [-1, 1].flatMap((side) => make(side, (one, other) => (side < 0 ? one : other)))

/** Surprise as far as the eyes and brows show it. */
export const wideEyes = (face: FaceStudy, s: number): Rule =>
  together(
    ...bothSides((_side, of) => [
      pull(face, of(105, 334), 0.16, 0, -0.05 * s),
      swell(face, of(159, 386), 0.16, 0.1, 1 + 0.04 * s, 1 + 0.2 * s),
    ]),
  )

/** Corners go up and aside, cheeks and lower lids rise, and lips that are stretched get thinner. */
const smileRules = (face: FaceStudy, s: number): Rule[] => [
  ...bothSides((side, of) => [
    // In a turned head the far corner has less way to go aside.
    pull(face, of(61, 291), 0.095, side * 0.052 * s * mix(0.4, 1, halfSeen(face, side)), -0.062 * s),
    pull(face, of(205, 425), 0.13, side * 0.014 * s, -0.038 * s),
    pull(face, of(145, 374), 0.05, 0, -0.019 * s),
  ]),
  swell(face, 13, 0.19, 0.085, 1, 1 - 0.12 * s),
]

/** The edges of both lips towards each other, from the picture's left to its right. */
const innerLips = {
  upper: [78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308],
  lower: [78, 95, 88, 178, 87, 14, 317, 402, 318, 324, 308],
} as const

/** Lips farther apart stay so: closed, they would be longer than a chin allows. */
const widestGap = 0.1

/** Lips that are a little apart meet, and the skin above and below follows them. */
function withLipsTogether(picture: Picture, face: FaceStudy): Picture {
  const { size, right, down } = face
  const gap = gapOf(face)
  if (gap < 0.012 || gap > widestGap) return picture
  const start = face.at(78)
  const placeOf = ({ x, y }: Point): [number, number] => [
    ((x - start.x) * right.x + (y - start.y) * right.y) / size,
    ((x - start.x) * down.x + (y - start.y) * down.y) / size,
  ]
  const lineOf = (indices: readonly number[]) => {
    const line = indices.map((index) => placeOf(face.at(index))).sort((one, other) => one[0] - other[0])
    return (u: number) => {
      const next = Math.max(
        1,
        line.findIndex((point) => point[0] >= u),
      )
      const [from, to] = [line[next - 1]!, line[next]!]
      return mix(from[1], to[1], clamp((u - from[0]) / Math.max(1e-5, to[0] - from[0])))
    }
  }
  const [upper, lower] = [lineOf(innerLips.upper), lineOf(innerLips.lower)]
  const wide = placeOf(face.at(308))[0]
  const result = copyOf(picture)
  const [planes, sources] = [planesOf(result), planesOf(picture)]
  const room = { above: 0.13, below: 0.26 }
  eachAround(picture, face.at(13), size * 0.45, (at, x, y) => {
    const [u, v] = placeOf({ x, y })
    if (u <= 0 || u >= wide) return
    const [top, bottom] = [upper(u), lower(u)]
    // The rims of lips are soft: a little more than the gap goes.
    const spare = 0.007 * smoothStep(bottom - top, 0.004, 0.02)
    const [first, last] = [top - spare, bottom + spare]
    const open = Math.max(0, last - first)
    const meeting = first + open * 0.35
    const away = v - meeting
    if (away < -room.above || away > room.below) return
    const from =
      away < 0
        ? v - open * 0.35 * smoothStep(away, -room.above, 0)
        : v + open * 0.65 * (1 - smoothStep(away, 0.03, room.below))
    const moved = (from - v) * size
    const seam = 0.34 * Math.exp(-((away / 0.0055) ** 2)) * smoothStep(open, 0.002, 0.016)
    for (const [channel, plane] of sources.entries())
      planes[channel]![at] =
        readSoft(plane, picture.width, picture.height, x + down.x * moved, y + down.y * moved) *
        (1 - seam * [0.75, 1.1, 1.1][channel]!)
  })
  return result
}

/** From lip to lip, in shares of the face. */
export const gapOf = (face: FaceStudy): number => downOf(face, face.at(14)) - downOf(face, face.at(13))

/** Whether the teeth between the lips are as light as people like to show them. */
export function showsBrightTeeth(picture: Picture, face: FaceStudy): boolean {
  if (gapOf(face) < 0.03) return false
  const { width, height, red, green, blue } = picture
  const mask = filled(width, height, pointsAt(face.landmarks, mouth))
  const cheek = Math.max(...[205, 425].map((index) => lightAround(picture, face.at(index), face.size * 0.03)))
  let [all, bright] = [0, 0]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.5) continue
    all++
    const most = Math.max(red[at]!, green[at]!, blue[at]!)
    const grey = Math.min(red[at]!, green[at]!, blue[at]!) / Math.max(0.01, most)
    if (green[at]! > cheek * 0.85 && grey > 0.6) bright++
  }
  return bright > all * 0.3
}

function lightAround(picture: Picture, middle: Point, reach: number): number {
  let [sum, count] = [0, 0]
  eachAround(picture, middle, reach, (at) => {
    sum += picture.green[at]!
    count++
  })
  return sum / Math.max(1, count)
}

function eachAround(
  { width, height }: Picture,
  middle: Point,
  reach: number,
  use: (at: number, x: number, y: number) => void,
): void {
  for (let y = Math.max(0, Math.floor(middle.y - reach)); y < Math.min(height, middle.y + reach); y++)
    for (let x = Math.max(0, Math.floor(middle.x - reach)); x < Math.min(width, middle.x + reach); x++)
      use(y * width + x, x, y)
}

/** From the wings of the nose around the corners of the mouth. */
const folds = { left: [129, 203, 206, 216], right: [358, 423, 426, 436] } as const

/** The soft shade that a raised cheek throws on the skin beside the mouth, and its own light. */
function withSmileLines(picture: Picture, face: FaceStudy, strength: number): Picture {
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (const side of [-1, 1]) {
    const line = pointsAt(face.landmarks, side < 0 ? folds.left : folds.right)
    const share = strength * halfSeen(face, side) ** 2
    if (share < 0.05) continue
    const corner = face.from(side < 0 ? 61 : 291, side * 0.018, 0)
    eachAround(picture, line[2]!, face.size * 0.3, (at, x, y) => {
      const near = nearestOn(line, { x, y })
      const [dx, dy] = [x - near.x, y - near.y]
      // Towards the ear lies the cheek.
      const outwards = (side * (dx * face.right.x + dy * face.right.y)) / face.size
      const away = (Math.hypot(dx, dy) / face.size) * Math.sign(outwards || 1)
      const ends = Math.sin(Math.PI * clamp(0.12 + near.along * 0.8))
      const fold = 0.065 * Math.exp(-((away / (away < 0 ? 0.035 : 0.018)) ** 2)) * ends
      const cheek = 0.022 * Math.exp(-(((away - 0.06) / 0.035) ** 2)) * ends
      const dimple = 0.08 * Math.exp(-(((x - corner.x) ** 2 + (y - corner.y) ** 2) / (face.size * 0.016) ** 2))
      // Light that comes through skin is red: shades on it are never grey.
      for (const [channel, plane] of planes.entries())
        plane[at]! *= 1 + share * (cheek - (fold + dimple) * [0.6, 1.1, 1.2][channel]!)
    })
  }
  return result
}

/** The nearest place of a line, and how far along it that lies, from 0 to 1. */
function nearestOn(line: readonly Point[], { x, y }: Point): Point & { along: number } {
  let best = { x: 0, y: 0, along: 0 }
  let least = Number.POSITIVE_INFINITY
  for (let part = 1; part < line.length; part++) {
    const [from, to] = [line[part - 1]!, line[part]!]
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    const share = clamp(((x - from.x) * dx + (y - from.y) * dy) / Math.max(1e-6, dx * dx + dy * dy))
    const near = { x: from.x + dx * share, y: from.y + dy * share, along: (part - 1 + share) / (line.length - 1) }
    const away = Math.hypot(x - near.x, y - near.y)
    if (away < least) [best, least] = [near, away]
  }
  return best
}

/** One face in six moods, each before its own colour. */
export async function moodSheet(study: Study, face: FaceStudy): Promise<Picture> {
  const tile = 512
  const moods: [Expression, string][] = [
    ['smile', '#f2c14e'],
    ['laugh', '#f08a5d'],
    ['surprise', '#6fb7d6'],
    ['wink', '#e58fb1'],
    ['sad', '#8795b5'],
    ['angry', '#c9574a'],
  ]
  const gap = 16
  const sheet = emptyPicture(tile * 3 + gap * 4, tile * 2 + gap * 3, [0.97, 0.965, 0.955])
  const { width, height } = study.picture
  for (const [index, [mood, tone]] of moods.entries()) {
    const moodFace = expressed(study, face, mood)
    const person = personOf(study, face, mood)
    const before = blended(backdrop(width, height, hex(tone), 5, 0), moodFace, person)
    const side = Math.min(width, height, face.size * 2.05)
    const [left, top] = [
      clamp(face.centre.x - side / 2, 0, width - side),
      clamp(face.centre.y - side * 0.53, 0, height - side),
    ]
    const square = await resized(
      cropped(before, Math.round(left), Math.round(top), Math.round(side), Math.round(side)),
      tile,
      tile,
    )
    place(sheet, square, gap + (index % 3) * (tile + gap), gap + Math.floor(index / 3) * (tile + gap))
  }
  return sheet
}

function personOf(study: Study, face: FaceStudy, mood: Expression): Values {
  const { picture, person } = study
  return warpedValues(person, picture.width, picture.height, warpOf(face, picture, mood, 1))
}

/** Lays a tile with round corners. */
function place(sheet: Picture, tile: Picture, left: number, top: number): void {
  const radius = 36
  for (let y = 0; y < tile.height; y++) {
    for (let x = 0; x < tile.width; x++) {
      const dx = Math.max(radius - x - 0.5, x + 0.5 - (tile.width - radius), 0)
      const dy = Math.max(radius - y - 0.5, y + 0.5 - (tile.height - radius), 0)
      const cover = clamp(radius - Math.sqrt(dx * dx + dy * dy) + 0.5)
      const [from, to] = [y * tile.width + x, (y + top) * sheet.width + x + left]
      sheet.red[to]! += (tile.red[from]! - sheet.red[to]!) * cover
      sheet.green[to]! += (tile.green[from]! - sheet.green[to]!) * cover
      sheet.blue[to]! += (tile.blue[from]! - sheet.blue[to]!) * cover
    }
  }
}
