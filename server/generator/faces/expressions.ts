import { lips, mouth } from '@server/generator/faces/landmarks'
import { type Lid, lidsOf, withLids } from '@server/generator/faces/lids'
import { pull, type Rule, reshaped, swell, together } from '@server/generator/faces/reshape'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { backdrop } from '@server/generator/people/backdrop'
import { blended } from '@server/generator/pixels/blend'
import { hex } from '@server/generator/pixels/colour'
import { copyOf, cropped, emptyPicture, type Picture, resized, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { type Point, shiftAt, type Warp, warped, warpedValues } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

export type Expression = 'smile' | 'laugh' | 'surprise' | 'sad' | 'angry' | 'wink' | 'kiss' | 'calm'

/** The face with another expression; `strength` 0 leaves it, 1 shows it fully. */
export function expressed(study: Study, face: FaceStudy, expression: Expression, strength = 1): Picture {
  const picture = withLids(study.picture, shutFor(expression, study.picture, face), strength)
  const { rule, open } = expressions[expression](face, strength)
  const warp = reshaped(face, picture.width, picture.height, rule, 0.055)
  const result = warped(picture, warp)
  return open > 0 ? openedMouth(result, face, warp, open * strength) : result
}

function shutFor(expression: Expression, picture: Picture, face: FaceStudy): Lid[] {
  if (expression !== 'wink' && expression !== 'calm') return []
  return lidsOf(picture, face).filter(({ side }) => expression === 'calm' || side === 'right')
}

/** How each point of the face moves for an expression; several can be put together. */
export const moodRule = (face: FaceStudy, expression: Expression, strength: number): Rule =>
  expressions[expression](face, strength).rule

/** How wide an expression opens the mouth decides whether teeth and tongue have to be drawn. */
const expressions: Record<Expression, (face: FaceStudy, strength: number) => { rule: Rule; open: number }> = {
  smile: (face, s) => ({ rule: together(...smileRules(face, s)), open: 0 }),
  laugh: (face, s) => ({
    rule: together(
      ...smileRules(face, s * 1.15),
      jawDrop(face, 0.075 * s),
      ...bothSides((_side, of) => [swell(face, of(159, 386), 0.13, 0.07, 1, 1 - 0.22 * s)]),
    ),
    open: 1,
  }),
  surprise: (face, s) => ({
    rule: together(
      wideEyes(face, s),
      ...bothSides((side, of) => [pull(face, of(61, 291), 0.08, -side * 0.042 * s, 0.004 * s)]),
      jawDrop(face, 0.105 * s),
    ),
    open: 1.15,
  }),
  sad: (face, s) => ({
    rule: together(
      ...bothSides((side, of) => [
        pull(face, of(61, 291), 0.085, side * 0.002 * s, 0.078 * s),
        pull(face, of(107, 336), 0.09, side * 0.01 * s, -0.058 * s),
        pull(face, of(70, 300), 0.1, 0, 0.042 * s),
        pull(face, of(159, 386), 0.06, 0, 0.014 * s),
      ]),
      pull(face, 17, 0.08, 0, -0.02 * s),
    ),
    open: 0,
  }),
  angry: (face, s) => ({
    rule: together(
      ...bothSides((side, of) => [
        pull(face, of(107, 336), 0.085, -side * 0.034 * s, 0.088 * s),
        pull(face, of(70, 300), 0.09, 0, -0.036 * s),
        swell(face, of(159, 386), 0.14, 0.07, 1, 1 - 0.2 * s),
        pull(face, of(61, 291), 0.07, -side * 0.02 * s, 0.05 * s),
        pull(face, of(129, 358), 0.06, side * 0.014 * s, -0.01 * s),
      ]),
      swell(face, 13, 0.2, 0.07, 1, 1 - 0.22 * s),
    ),
    open: 0,
  }),
  wink: (face, s) => ({
    rule: together(
      ...smileRules(face, s * 0.8),
      pull(face, 334, 0.14, 0, 0.022 * s),
      pull(face, 280, 0.14, 0, -0.026 * s),
      pull(face, 105, 0.13, 0, -0.02 * s),
    ),
    open: 0,
  }),
  kiss: (face, s) => ({
    rule: together(
      ...bothSides((side, of) => [
        pull(face, of(61, 291), 0.09, -side * 0.062 * s, -0.004 * s),
        pull(face, of(205, 425), 0.1, -side * 0.018 * s, 0),
      ]),
      swell(face, 13, 0.13, 0.09, 1, 1 + 0.3 * s),
    ),
    open: 0,
  }),
  calm: (face, s) => ({ rule: together(...smileRules(face, s * 0.35)), open: 0 }),
}

const bothSides = (make: (side: number, of: (one: number, other: number) => number) => Rule[]): Rule[] =>
  [-1, 1].flatMap((side) => make(side, (one, other) => (side < 0 ? one : other)))

/** Surprise as far as the eyes and brows show it. */
export const wideEyes = (face: FaceStudy, s: number): Rule =>
  together(
    ...bothSides((_side, of) => [
      pull(face, of(105, 334), 0.16, 0, -0.06 * s),
      swell(face, of(159, 386), 0.16, 0.1, 1 + 0.08 * s, 1 + 0.34 * s),
    ]),
  )

const smileRules = (face: FaceStudy, s: number): Rule[] =>
  bothSides((side, of) => [
    pull(face, of(61, 291), 0.095, side * 0.046 * s, -0.044 * s),
    pull(face, of(205, 425), 0.13, side * 0.012 * s, -0.026 * s),
    pull(face, of(145, 374), 0.05, 0, -0.01 * s),
  ])

/** Only what lies below the upper lip moves: the lower lip, the chin and the jaw. */
function jawDrop(face: FaceStudy, far: number): Rule {
  const [inner, lower] = [new Set(mouth.slice(11)), new Set(lips.slice(11))]
  return ({ u, v }, index) => {
    const mouthHeight =
      ((face.at(13).x - face.centre.x) * face.down.x + (face.at(13).y - face.centre.y) * face.down.y) / face.size
    const middle = Math.exp(-((u / 0.3) ** 4))
    if (inner.has(index) || lower.has(index)) return { u: 0, v: far * Math.exp(-((u / 0.15) ** 2)) }
    return { u: 0, v: far * middle * smoothStep(v, mouthHeight + 0.025, mouthHeight + 0.13) * 0.95 }
  }
}

/** Paints what an open mouth shows: darkness, the upper teeth and the tongue. */
export function openedMouth(picture: Picture, face: FaceStudy, warp: Warp, open: number): Picture {
  const { width, height } = picture
  const moved = (index: number): Point => {
    const from = face.at(index)
    // The warp says where each place comes from; going back the same way finds where the point went.
    let to = from
    for (let step = 0; step < 6; step++) {
      const shift = shiftAt(warp, to.x, to.y)
      to = { x: from.x - shift.x, y: from.y - shift.y }
    }
    return to
  }
  const outline = mouth.map(moved)
  const mask = filled(width, height, outline, face.size * 0.006)
  const upper = moved(13)
  const lower = moved(14)
  const gap = Math.hypot(lower.x - upper.x, lower.y - upper.y)
  if (gap < face.size * 0.03) return picture
  const result = copyOf(picture)
  // In a film the mouth opens little by little.
  const share = clamp(open) * smoothStep(gap, face.size * 0.03, face.size * 0.05)
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.01) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    const side = ((x - upper.x) * face.right.x + (y - upper.y) * face.right.y) / face.size
    const down = ((x - upper.x) * face.down.x + (y - upper.y) * face.down.y) / gap
    const light = 0.299 * picture.red[at]! + 0.587 * picture.green[at]! + 0.114 * picture.blue[at]!
    // Teeth that the photo shows stay; everything else of the old mouth is covered.
    const own = smoothStep(light, 0.5, 0.66) * smoothStep(down, 0.5, 0.3)
    const edge = 0.36 - side * side * 3.2
    const teeth = smoothStep(down, edge + 0.05, edge - 0.03) * smoothStep(Math.abs(side), 0.17, 0.14)
    const seam = 1 - 0.14 * Math.exp(-((((Math.abs(side) * 21) % 1) - 0.5) ** 2) * 60)
    const tongue = smoothStep(down + side * side * 4, 0.62, 0.9) * 0.75
    const tone = [0, 1, 2].map((index) => {
      const dark = [0.2, 0.05, 0.05][index]! * (0.5 + down * 0.7)
      const flesh = dark + ([0.66, 0.27, 0.27][index]! - dark) * tongue
      return flesh + ([0.9, 0.87, 0.82][index]! * seam * (1 - Math.abs(side) * 1.8) - flesh) * teeth
    })
    const cover = mask[at]! * share * (1 - own)
    result.red[at]! += (tone[0]! - result.red[at]!) * cover
    result.green[at]! += (tone[1]! - result.green[at]!) * cover
    result.blue[at]! += (tone[2]! - result.blue[at]!) * cover
  }
  return result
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
  const { rule } = expressions[mood](face, 1)
  const warp = reshaped(face, picture.width, picture.height, rule, 0.055)
  return warpedValues(person, picture.width, picture.height, warp)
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
