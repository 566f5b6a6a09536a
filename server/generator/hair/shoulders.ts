import { type FaceStudy, turnOf } from '@server/generator/faces/study'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import type { Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A place on the outline of a body, in shares of the face's size: from the middle of the neck, and below the chin. */
interface Place {
  out: number
  below: number
}

/** Where the neck goes over into the shoulder, and where that bends down into the arm. */
const neck: Place = { out: 0.33, below: 0.18 }
const shoulder: Place = { out: 0.9, below: 0.5 }
/** As far as the photo does not show a shoulder, its line falls by so much on its way out. */
const slope = 0.45
/** No neck ends higher than this above the chin. */
const belowEar = -0.4
/** The foot of a neck lies so much higher than a round neckline. */
const aboveNeckline = 0.1

/** On one side a neck is hardly longer than on the other. */
const mostUneven = 0.06

/** The column of the neck: a head leans on it, and the chin of a turned one stands beside it. */
export const middleOf = (face: FaceStudy): number => {
  const down = face.down.x * ((face.chin.y - face.centre.y) / face.size + 0.2)
  return face.centre.x + face.size * (down - turnOf(face) * 0.5)
}

export interface Body {
  /** 1 for neck, shoulders and what is below them, as the photo shows them or, behind the hair, as they go on. */
  body: Values
  /** The height of the outline in each column, in pixels. */
  outline: Values
}

/** Behind hair the outline of a body goes on from the neck to where it is seen again. */
export function bodyBehind(head: Head, hole: Values): Body {
  const { picture, face, parts } = head
  const { width, height } = picture
  const tops = shouldersSeen(head)
  const middle = Math.round(middleOf(face))
  const edge = necklineSeen(head, hole)
  const outline = new Float32Array(width).fill(height)
  const shoulders = tops.map((own, index) => shoulderFrom(own, tops[1 - index]!, face.size))
  const feet = shoulders.map((seen) => neckIn(edge, seen))
  for (const [index, side] of [-1, 1].entries()) {
    const seen = shoulders[index]!
    const foot = Math.max(feet[index]!, feet[1 - index]! - mostUneven)
    const line = lineOver(seen, foot, collarIn(seen) ?? collarIn(tops[1 - index]!))
    for (let x = middle; x >= 0 && x < width; x += side)
      outline[x] = face.chin.y + heightAt(Math.abs(x - middle) / face.size, line) * face.size
    for (const { out, below } of tops[index]!) {
      const x = middle + side * Math.round(out * face.size)
      if (x >= 0 && x < width) outline[x] = Math.min(outline[x]!, face.chin.y + below * face.size)
    }
  }
  const round = blurred(outline, width, 1, face.size * 0.07)
  const isNeck = (x: number) => Math.abs(x - middle) < (neck.out + 0.12) * face.size
  for (let x = 0; x < width; x++) if (!isNeck(x)) outline[x] = round[x]!
  const body = hole.map((value, at) => {
    if (value) return clamp(Math.floor(at / width) - outline[at % width]! + 0.5)
    const isFace = parts.face[at]! > 0.05 || isBesideFace(head, at)
    return !isFace && Math.max(parts.clothes[at]!, parts.allSkin[at]!) * (1 - parts.hair[at]!) > 0.5 ? 1 : 0
  })
  return { body, outline }
}

/** The uppermost of the clothes in each column beside the neck, to the left and to the right, under the hair or free. */
function shouldersSeen({ picture: { width, height }, face, parts }: Head): [Place[], Place[]] {
  const { size, chin } = face
  const thick = Math.round(size * 0.05)
  const middle = middleOf(face)
  const topsOf = (side: number, isBody: (x: number, y: number) => boolean): Place[] => {
    const found: Place[] = []
    for (let x = Math.round(middle + side * (neck.out + 0.03) * size); x >= 0 && x < width; x += side) {
      let y = Math.max(thick, Math.round(chin.y - 0.5 * size))
      while (y < height - thick && !(isBody(x, y) && isBody(x, y + thick))) y++
      let skin = 0
      for (let row = y - thick; row < y - 1; row++) skin = Math.max(skin, parts.allSkin[row * width + x]!)
      // Skin goes on above it where the neck itself is wider.
      if (y < height - thick && skin < 0.5) found.push({ out: Math.abs(x - middle) / size, below: (y - chin.y) / size })
    }
    return found
  }
  const isSeen = (stuff: Values, at: number) => stuff[at]! * (1 - parts.hair[at]!) > 0.6
  const isCloth = (x: number, y: number) => isSeen(parts.clothes, y * width + x)
  const isBare = (x: number, y: number) => y > chin.y + 0.1 * size && isSeen(parts.allSkin, y * width + x)
  // A hand at the cheek would pass for a bare shoulder; but arms are bare beside most tops.
  const topsBeside = (side: number) => {
    const [dressed, bare] = [topsOf(side, isCloth), topsOf(side, isBare)]
    const last = dressed.at(-1)?.out
    return last === undefined ? bare : [...dressed, ...bare.filter(({ out, below }) => out > last && below > 0.25)]
  }
  return [topsBeside(-1), topsBeside(1)]
}

/** A shoulder shows its line in so many columns, in shares of the face's size; further out or below begins the arm. */
const [leastShown, arm] = [0.09, { out: 1.1, below: 1 }]

/** Shoulders are alike: what hair hides of one side, the other may show. */
function shoulderFrom(own: Place[], other: Place[], size: number): Place[] {
  const [mine, theirs] = [own, other].map((side) => side.filter(({ out, below }) => out < arm.out && below < arm.below))
  const isShown = (side: Place[]) => side.length > leastShown * size
  return isShown(mine!) || !isShown(theirs!) ? (own.length ? own : other) : [...own, ...theirs!]
}

/**
 * How far below the chin a neck ends whose foot hair hides: where the neckline, which rises to both sides, reaches it, and
 * high enough for a shoulder that falls from there to where it is seen. Above a chin that is lowered or leans, that can be.
 */
function neckIn(edge: Place[], tops: Place[]): number {
  const [lowest, widest] = [edge.find(({ out }) => out < 0.1), edge.at(-1)]
  const isBow = lowest && widest!.out > leastBow
  const neckline = isBow
    ? bowThrough(edge, neck.out) - 0.02
    : (lowest?.below ?? Number.POSITIVE_INFINITY) - aboveNeckline
  const highest = tops.map(({ out, below }) => below - slope * (Math.min(out, shoulder.out) - neck.out))
  return clamp(Math.min(clamp(neckline, neck.below, 0.6), ...highest), belowEar, 0.6)
}

/** So far out from the middle a neckline has to be seen before it tells how it goes on. */
const leastBow = 0.17

/** Where clothes begin below the neck, from the middle outwards on both sides. */
function necklineSeen({ picture: { width, height }, face, parts }: Head, hole: Values): Place[] {
  const { size, chin } = face
  const middle = middleOf(face)
  const thick = Math.round(size * 0.03)
  const found: Place[] = []
  for (let x = Math.ceil(middle - neck.out * size); x < middle + neck.out * size; x++) {
    for (let y = Math.round(chin.y + 0.05 * size); y < height - thick; y++) {
      const at = y * width + x
      if (!(parts.clothes[at]! > 0.5)) continue
      const isUnderHair = hole[at] || hole[at - thick * width] || !(parts.allSkin[at - thick * width]! > 0.5)
      if (!isUnderHair) found.push({ out: Math.abs(x - middle) / size, below: (y - chin.y) / size })
      break
    }
  }
  return found.sort((one, other) => one.out - other.out)
}

/** The height that a bow through all these places has so far out. */
function bowThrough(places: Place[], out: number): number {
  const [far, low] = [places.map((one) => one.out ** 2), places.map((one) => one.below)]
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
  const [usualFar, usualLow] = [mean(far), mean(low)]
  const rise = mean(far.map((value, at) => (value - usualFar) * (low[at]! - usualLow)))
  const spread = mean(far.map((value) => (value - usualFar) ** 2))
  return usualLow + Math.min(0, rise / (spread + 1e-6)) * (out ** 2 - usualFar)
}

/** A collar that shows beside the neck tells how long that is, on both sides. */
const collarIn = (tops: Place[]) => tops.find(({ out, below }) => out < 0.6 && below < 0.5)

/** Shoulders are round: their line is the shortest way from the neck over all that is seen of them. */
function lineOver(tops: Place[], long: number, collar?: Place): Place[] {
  const foot = { out: neck.out, below: collar ? Math.min(long, clamp(collar.below - 0.04, neck.below, 0.28)) : long }
  // Where only an arm is seen, the shoulder above it is as usual.
  const isSeen = tops.some(({ below }) => below < shoulder.below + 0.25)
  const usual = isSeen ? [] : [{ ...shoulder, out: Math.max(shoulder.out, (tops[0]?.out ?? 0) - 0.2) }]
  const line = [foot]
  for (const place of [...usual, ...tops].sort((one, other) => one.out - other.out)) {
    const riseTo = (one: Place, other: Place) => (other.below - one.below) / (other.out - one.out + 1e-6)
    while (line.length > 1 && riseTo(line.at(-2)!, place) <= riseTo(line.at(-2)!, line.at(-1)!)) line.pop()
    line.push(place)
  }
  return line
}

/** Steeply down the neck, along the shoulder, and from its end down over the arm. */
function heightAt(out: number, line: Place[]): number {
  const [foot, last] = [line[0]!, line.at(-1)!]
  if (out < foot.out) return foot.below - 0.6 * smoothStep(out, foot.out, foot.out - 0.12)
  const next = line.findIndex((place) => place.out >= out)
  if (next > 0) {
    const [one, other] = [line[next - 1]!, line[next]!]
    const way = (out - one.out) / (other.out - one.out + 1e-6)
    if (next > 1) return mix(one.below, other.below, way)
    // From the neck the line falls in a hollow, then it is round, and steep only where the arm begins.
    const long = other.out - one.out
    const hollow = Math.min(0.025, 0.05 * long) * 4 * way * (1 - way) ** 1.5
    const steep = smoothStep((other.below - one.below) / (long + 1e-6), 0.35, 0.9) * smoothStep(long, 0.3, 0.6)
    const curve = 0.1 * long * way ** 2 * (1 - way)
    return mix(one.below, other.below, way ** (1 + 0.35 * steep)) + hollow - curve
  }
  const round = clamp((out - Math.max(last.out, shoulder.out)) / 0.25)
  return last.below + slope * Math.min(out - last.out, 0.25) + (round < 1 ? 0.5 * (1 - Math.sqrt(1 - round ** 2)) : 4)
}
