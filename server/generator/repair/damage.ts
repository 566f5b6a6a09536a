import {
  leftBrow,
  leftEye,
  lips,
  nostrils,
  oval,
  pointsAt,
  rightBrow,
  rightEye,
} from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged } from '@server/generator/pixels/values'
import { noiseOf } from '@server/generator/repair/enhance'
import { endsOf } from '@server/generator/repair/levels'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * Scratches and folds are lines that differ from both of their sides, and long; dust is small and stands alone. Hair and
 * cloth have many such lines close together, so what has much of its kind around it stays, and so do eyes and mouths.
 */
export function damageOf(picture: Picture, faces: FaceStudy[]): { folds: Values; specks: Values } {
  const { width, height } = picture
  const light = luminanceOf(picture)
  const unit = unitOf(width, height)
  const noise = noiseOf(light, width, height)
  const { dust, isDirty } = dustOnEven(light, width, height, noise)
  const marks = new Uint8Array(light.length)
  for (const half of [1.8, 4, 7]) markRidges(light, width, height, Math.max(2, Math.round(half * unit)), noise, marks)
  const crowded = blurred(
    Float32Array.from(marks, (way) => Math.min(1, way)),
    width,
    height,
    22 * unit,
  )
  const features = featuresOf(faces, width, height)
  const { low: ink, high: paper } = endsOf(light)
  const [folds, specks] = [new Float32Array(light.length), new Float32Array(light.length)]
  const pieces = piecesOf(marks, width, height, true).flatMap((piece) => uncrossed(piece, marks, width, height))
  const across = foldsAcross(pieces, width, height, 0.12)
  for (const piece of pieces) {
    const { width: wide, height: tall } = boxOf(piece, width)
    const long = Math.hypot(wide, tall)
    const mean = (values: Values) => piece.reduce((sum, at) => sum + values[at]!, 0) / piece.length
    const around = mean(crowded)
    const thick = piece.length / Math.max(1, long)
    const isFold = long > 200 * unit && thick < 14 * unit && around < 0.5
    const isAcross = across.has(piece)
    const isScratch = long > 45 * unit && thick < 7 * unit && around < 0.3
    const isDust = long < 18 * unit && piece.length > 2 * unit && around < 0.03
    if (!isFold && !isAcross && ((!isScratch && !isDust) || mean(features) > 0.1)) continue
    // On clean prints such spots are buttons, pearls and the light on a shoe.
    if (isDust && !isDirty) continue
    if (!isDust && !isAcross && !isBroken(piece, light, width, height, isDirty)) continue
    // What is broken shows bare paper, what lies on the print is black: shades between belong to the picture.
    const [shade, soft] = [middleOf(piece, light), isDust ? 0.12 : 0.06]
    if (!isAcross && shade < paper * 0.87 - soft && shade > ink + 0.06 + soft) continue
    const isWide = isFold || isAcross
    const own = isWide ? alongLine(piece, width, 8 * unit) : piece
    for (const at of own) if (!isFold || isAcross || features[at]! < 0.1) (isWide ? folds : specks)[at] = 1
    if (isWide) followFold(piece, marks, width, height, unit, folds)
  }
  // Where even places are full of dust there is more of it on faces and in hair; else small spots are buttons and pearls.
  if (isDirty) {
    const eyes = eyesOf(faces, width, height)
    const bare = roundSpots(light, width, height, noise, eyes, 17).filter(
      (piece) => middleOf(piece, light) > paper * 0.87,
    )
    for (const piece of [...roundSpots(light, width, height, noise, eyes, 7), ...bare])
      for (const at of piece) specks[at] = 1
  }
  const lines = bareLines(light, width, height, noise, paper * 0.87)
  const parts = foldsAcross(
    lines.map(({ piece }) => piece),
    width,
    height,
    0.03,
  )
  for (const { piece, isWide } of lines) {
    // A row of teeth is a white line, too, but it does not go on beside the face.
    const isFeature = piece.reduce((sum, at) => sum + features[at]!, 0) > piece.length * 0.35
    if (!parts.has(piece) && (isFeature || !isBroken(piece, light, width, height, isDirty))) continue
    for (const at of piece) (isWide ? folds : specks)[at] = 1
  }
  const whole = (mask: Values, reach: number) =>
    blurred(mask, width, height, reach).map((value) => (value > 0.09 ? 1 : 0))
  // Beside a fold lies its shadow.
  return { folds: whole(folds, 3 * unit), specks: merged(whole(specks, 1.3 * unit), dust) }
}

/** Two folds that cross each other are one piece, but two lines. */
function uncrossed(piece: number[], marks: Uint8Array, width: number, height: number): number[][] {
  const { width: wide, height: tall } = boxOf(piece, width)
  const isCross = wide > width * 0.4 && tall > height * 0.4 && piece.length < 14 * unitOf(width, height) * (wide + tall)
  if (!isCross) return [piece]
  return [standing, lying].map((way) => piece.filter((at) => marks[at] === way)).filter(({ length }) => length)
}

/**
 * Lines that together go from edge to edge, as straight as an edge: no chain and no branch does that. They count in any
 * shade, since over a bright wall only the shadow of a fold is seen.
 */
function foldsAcross(pieces: number[][], width: number, height: number, shortest: number): Set<number[]> {
  const found = new Set<number[]>()
  for (const lies of [true, false]) {
    const side = lies ? width : height
    const lines = pieces.flatMap((piece) => {
      const { x, y, width: wide, height: tall } = boxOf(piece, width)
      const [long, thick, place] = lies ? [wide, tall, y + tall / 2] : [tall, wide, x + wide / 2]
      const isLine = long > side * shortest && thick < Math.max(10, long * 0.06) && piece.length < long * 10
      return isLine ? [{ piece, long, place }] : []
    })
    for (const { piece, place } of lines) {
      const beside = lines.filter((other) => Math.abs(other.place - place) < side * 0.015)
      if (beside.reduce((sum, { long }) => sum + long, 0) > side * 0.7) found.add(piece)
    }
    // Boards and blinds have many.
    const places = new Set(
      lines.filter(({ piece }) => found.has(piece)).map(({ place }) => Math.round(place / side / 0.04)),
    )
    if (places.size > 4) for (const { piece } of lines) found.delete(piece)
  }
  return found
}

/** Sizes of damage are meant for a photo of 1000 pixels. */
export const unitOf = (width: number, height: number): number => Math.max(1, Math.max(width, height) / 1000)

/** In an even sky or wall everything small that stands out is dust, whatever its shade. */
function dustOnEven(light: Values, width: number, height: number, noise: number): { dust: Values; isDirty: boolean } {
  const unit = unitOf(width, height)
  const away = combine(light, blurred(light, width, height, 6 * unit), (value, usual) => Math.abs(value - usual))
  const limited = away.map((value) => Math.min(0.05, value))
  const busy = blurred(limited, width, height, 20 * unit)
  const even = busy.map((value) => (value < 0.009 + noise ? 1 : 0))
  const marks = Uint8Array.from(away, (value, at) => (even[at] && value > 0.025 + noise * 4 + busy[at]! * 2 ? 1 : 0))
  const dust = new Float32Array(light.length)
  let count = 0
  for (const piece of piecesOf(marks, width, height, true)) {
    const { width: wide, height: tall } = boxOf(piece, width)
    if (Math.hypot(wide, tall) > 22 * unit) continue
    count++
    for (const at of piece) dust[at] = 1
  }
  const specksInArea = (count * 1e6 * unit * unit) / (sumOf(even) + 1)
  return {
    dust: blurred(dust, width, height, 1.3 * unit).map((value) => (value > 0.04 ? 1 : 0)),
    isDirty: count > 8 && specksInArea > 60,
  }
}

/** Round spots much brighter or darker than all that is around them, up to so many pixels of a photo of 1000. */
function roundSpots(
  light: Values,
  width: number,
  height: number,
  noise: number,
  eyes: Values,
  largest: number,
): number[][] {
  const unit = unitOf(width, height)
  const reach = Math.max(3, Math.round(0.65 * largest * unit))
  const ring = Array.from({ length: 12 }, (_, index) => {
    const angle = (index / 12) * 2 * Math.PI
    return Math.round(Math.sin(angle) * reach) * width + Math.round(Math.cos(angle) * reach)
  })
  const least = 0.13 + noise * 3
  const marks = new Uint8Array(light.length)
  for (let y = reach; y < height - reach; y++) {
    for (let x = reach; x < width - reach; x++) {
      const at = y * width + x
      if (eyes[at]! > 0.3) continue
      let [low, high] = [1, 0]
      for (const step of ring) {
        const value = light[at + step]!
        if (value < low) low = value
        if (value > high) high = value
      }
      if (light[at]! > high + least || light[at]! < low - least) marks[at] = 1
    }
  }
  // Cloth and curls have many of them close together.
  const crowded = blurred(Float32Array.from(marks), width, height, 25 * unit)
  return piecesOf(marks, width, height, true).filter((piece) => {
    const { width: wide, height: tall } = boxOf(piece, width)
    if (crowded[piece[0]!]! > 0.006 * (largest / 7) ** 2) return false
    return Math.max(wide, tall) < largest * unit && Math.min(wide, tall) * 3 > Math.max(wide, tall)
  })
}

const middleOf = (piece: number[], light: Values): number =>
  piece.map((at) => light[at]!).sort((one, other) => one - other)[piece.length >> 1]!

/** A line is followed over this many pixels of a photo of 1000: what is lost in the grain at each of them shows there. */
const followed = 26
const directions = 12

/**
 * Where the surface of a print is broken, its paper shows: thin lines nearly as bright as anything in the picture, also
 * across faces and where they are hardly seen.
 */
function bareLines(light: Values, width: number, height: number, noise: number, leastLight: number) {
  const unit = unitOf(width, height)
  const best = new Float32Array(light.length)
  const wayOf = new Uint8Array(light.length)
  const ridge = new Float32Array(light.length)
  for (let way = 0; way < directions; way++) {
    const angle = (way / directions) * Math.PI
    const [along, across] = [
      [Math.cos(angle), Math.sin(angle)],
      [-Math.sin(angle), Math.cos(angle)],
    ] as const
    const sides = [3, 6].map((half) => {
      const [x, y] = across.map((part) => Math.round(part * half * unit)) as [number, number]
      return { x, y, step: y * width + x }
    })
    const margin = Math.ceil(7 * unit)
    ridge.fill(0)
    for (let y = margin; y < height - margin; y++) {
      for (let x = margin; x < width - margin; x++) {
        const at = y * width + x
        const own = light[at]!
        if (own < leastLight * 0.63) {
          ridge[at] = -0.05
          continue
        }
        let most = -0.05
        for (const { step } of sides) most = Math.max(most, own - Math.max(light[at - step]!, light[at + step]!))
        ridge[at] = Math.min(0.12, most)
      }
    }
    const steps = Array.from({ length: 13 }, (_, index) => {
      const far = (index / 12 - 0.5) * followed * unit
      return Math.round(along[1] * far) * width + Math.round(along[0] * far)
    })
    const reach = Math.ceil((followed * unit) / 2) + 1
    for (let y = reach; y < height - reach; y++) {
      for (let x = reach; x < width - reach; x++) {
        const at = y * width + x
        if (ridge[at]! <= 0) continue
        let sum = 0
        for (const step of steps) sum += ridge[at + step]!
        if (sum <= best[at]! * 13) continue
        best[at] = sum / 13
        wayOf[at] = way
      }
    }
  }
  const [least, sure] = [0.022 + noise * 0.5, 0.045 + noise]
  const all = Float32Array.from(best, (value) => (value > least ? 1 : 0))
  // Wrinkles and hair may lie around a scratch, but few other lines as white as it is.
  const white = combine(all, light, (mark, own) => (own > leastLight ? mark : 0))
  const crowded = blurred(white, width, height, 22 * unit)
  const longest = Math.max(width, height)
  // Where lines cross each other, hair or lashes, each direction is followed alone.
  return Array.from({ length: directions }, (_, way) => {
    const near = (at: number) => [0, 1, directions - 1].includes((wayOf[at]! - way + directions) % directions)
    const marks = Uint8Array.from(all, (mark, at) => (mark && near(at) ? 1 : 0))
    const lines = piecesOf(marks, width, height, true).flatMap((piece) => {
      const { width: wide, height: tall } = boxOf(piece, width)
      const long = Math.hypot(wide, tall)
      if (long < 40 * unit) return []
      const mean = (work: (at: number) => number) => piece.reduce((sum, at) => sum + work(at), 0) / piece.length
      const thick = piece.length / long
      // Highlights on skin, chains and hair are as thin, but not as white as paper all along.
      const isBare = middleOf(piece, light) > leastLight && (thick < 4.5 * unit || long > 0.3 * longest)
      if (!isBare || mean((at) => (best[at]! > sure ? 1 : 0)) < 0.18) return []
      if (long < 0.6 * longest && mean((at) => crowded[at]!) > 0.14) return []
      return [{ piece, long, isWide: thick > 3.5 * unit }]
    })
    // A fold has hardly any others beside it, as boards, stripes and blinds do.
    return lines.filter(({ long }) => long > 0.3 * longest).length > 3 ? [] : lines
  }).flat()
}

/**
 * Whether a line is damage: the edges of scratches and folds are steep. On a print without dust even steep short ones may
 * be the rim of a collar.
 */
function isBroken(line: number[], light: Values, width: number, height: number, isDirty: boolean): boolean {
  const { width: wide, height: tall } = boxOf(line, width)
  const long = smoothStep(Math.hypot(wide, tall) / Math.max(width, height), 0.08, 0.25)
  return steepnessOf(line, light, width, height, unitOf(width, height)) > mix(isDirty ? 0.3 : 0.5, 0.24, long)
}

/** How much of a line's brightness comes within one pixel: scratches and folds end at once, a lit nose fades. */
function steepnessOf(piece: number[], light: Values, width: number, height: number, unit: number): number {
  const reach = Math.ceil(8 * unit)
  const [toRight, toDown] = acrossOf(piece, width)
  const profile = new Float32Array(2 * reach + 1)
  const steps = Array.from(profile, (_, index) => {
    const far = index - reach
    return Math.round(toDown * far) * width + Math.round(toRight * far)
  })
  for (const at of piece) {
    const [x, y] = [at % width, Math.floor(at / width)]
    if (x < reach || y < reach || x >= width - reach || y >= height - reach) continue
    const [own, one, other] = [light[at]!, light[at + steps[reach - 1]!]!, light[at + steps[reach + 1]!]!]
    // Only the ridge itself tells: beside it the profile would be blurred.
    if ((own - one) * (own - other) < 0) continue
    for (const [index, step] of steps.entries()) profile[index]! += light[at + step]!
  }
  const rise = Math.max(Math.abs(profile[reach]! - profile[0]!), Math.abs(profile[reach]! - profile.at(-1)!))
  let most = 0
  for (let index = 1; index < profile.length; index++)
    most = Math.max(most, Math.abs(profile[index]! - profile[index - 1]!))
  return most / (rise + 1e-6)
}

/** Without what only touches a line, such as a window that a fold goes through. */
function alongLine(piece: number[], width: number, reach: number): number[] {
  const [toRight, toDown] = acrossOf(piece, width)
  const away = (at: number) => (at % width) * toRight + Math.floor(at / width) * toDown
  const middle = piece.map(away).sort((one, other) => one - other)[piece.length >> 1]!
  return piece.filter((at) => Math.abs(away(at) - middle) < reach)
}

/** The direction in which a line is thin. */
function acrossOf(piece: number[], width: number): [x: number, y: number] {
  let [sumX, sumY, xx, xy, yy] = [0, 0, 0, 0, 0]
  for (const at of piece) {
    const [x, y] = [at % width, Math.floor(at / width)]
    sumX += x
    sumY += y
    xx += x * x
    xy += x * y
    yy += y * y
  }
  const count = piece.length
  const [spreadX, spreadY] = [xx / count - (sumX / count) ** 2, yy / count - (sumY / count) ** 2]
  const along = 0.5 * Math.atan2(2 * (xy / count - (sumX * sumY) / count ** 2), spreadX - spreadY)
  return [-Math.sin(along), Math.cos(along)]
}

/** How marks tell the way of their line; all others lean. */
const [standing, lying] = [1, 2]

/** Marks what is clearly brighter or darker than what lies `half` to both of its sides, while these are alike. */
function markRidges(
  light: Values,
  width: number,
  height: number,
  half: number,
  noise: number,
  marks: Uint8Array,
): void {
  const ways = [half, half * width, half * width + half, half * width - half]
  for (let y = half; y < height - half; y++) {
    for (let x = half; x < width - half; x++) {
      const at = y * width + x
      if (marks[at]) continue
      const own = light[at]!
      for (const [index, way] of ways.entries()) {
        const [one, other] = [light[at - way]!, light[at + way]!]
        const bright = own - Math.max(one, other)
        const dark = Math.min(one, other) - own
        const least = 0.06 + noise * 3 + Math.abs(one - other) * 1.2
        if (bright > least || dark > least * 1.6) {
          marks[at] = index + 1
          break
        }
      }
    }
  }
}

/** Eyes, brows, nostrils and lips are small, dark and stand alone too. */
const featuresOf = (faces: FaceStudy[], width: number, height: number): Values =>
  partsOf(faces, [leftEye, rightEye, leftBrow, rightBrow, lips, nostrils], 1.3, width, height)

/** The light in an eye and a nostril are small spots. */
const eyesOf = (faces: FaceStudy[], width: number, height: number): Values =>
  partsOf(faces, [leftEye, rightEye, nostrils], 1.05, width, height)

function partsOf(faces: FaceStudy[], parts: readonly number[][], by: number, width: number, height: number): Values {
  const masks = faces.flatMap((face) => {
    // In a very small one nobody can tell a speck from an eye.
    const own = face.size < 70 ? [oval] : parts
    return own.map((part) => filled(width, height, grown(pointsAt(face.landmarks, part), by), 1))
  })
  return masks.length ? merged(...masks) : new Float32Array(width * height)
}

/** A fold goes on to the edge of the print, also where it is hardly seen: all marks in its way belong to it. */
function followFold(
  piece: number[],
  marks: Uint8Array,
  width: number,
  height: number,
  unit: number,
  kept: Values,
): void {
  const { x: left, y: top, width: wide, height: tall } = boxOf(piece, width)
  const lies = wide > tall
  if (Math.max(wide, tall) < 4 * Math.min(wide, tall)) return
  const [start, length, whole] = lies ? [left, wide, width] : [top, tall, height]
  const places = piece.map((at) => (lies ? [at % width, Math.floor(at / width)] : [Math.floor(at / width), at % width]))
  const heightAt = (from: number, until: number) => {
    const part = places.filter(([along]) => along! >= from && along! <= until)
    return part.reduce((sum, [, across]) => sum + across!, 0) / Math.max(1, part.length)
  }
  const ends = [heightAt(start, start + length * 0.1), heightAt(start + length * 0.9, start + length)]
  const reach = Math.ceil(7 * unit)
  for (let along = 0; along < whole; along++) {
    if (along >= start && along < start + length) continue
    const middle = Math.round(along < start ? ends[0]! : ends[1]!)
    for (let across = middle - reach; across <= middle + reach; across++) {
      const [x, y] = lies ? [along, across] : [across, along]
      if (x >= 0 && y >= 0 && x < width && y < height && marks[y * width + x]) kept[y * width + x] = 1
    }
  }
}
