import type { Model } from '@/engine/vision/runtime'
import { modelInput, type Region, reduced } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

/** Where something as large as a face is, in pixels of the frame. */
export interface Place {
  readonly x: number
  readonly y: number
  /** Side of the square from the brows to the chin. */
  readonly size: number
}

/** A face on one frame. */
export interface Seen extends Place {
  /** How far the head leans, clockwise. */
  readonly angle: number
  readonly score: number
}

const side = 128
/** Where each of the detector's answers counts from: two for every fine cell, then six for every coarse one. */
const anchors = Array.from({ length: 896 }, (_, index) => {
  const [cells, cell] = index < 512 ? [16, index >> 1] : [8, Math.floor((index - 512) / 6)]
  return { x: ((cell % cells) + 0.5) / cells, y: (Math.floor(cell / cells) + 0.5) / cells }
})

/** One look of the detector at a square of the frame. */
export async function look(picture: Pixels, region: Region, detector: Model, least: number): Promise<Seen[]> {
  const [places, scores] = await detector(modelInput(picture, region, side, -1, 1), [1, side, side, 3])
  const found: Seen[] = []
  const [cos, sin] = [Math.cos(region.angle) * region.size, Math.sin(region.angle) * region.size]
  for (const [index, value] of scores!.entries()) {
    const score = 1 / (1 + Math.exp(-value))
    if (score < least) continue
    const anchor = anchors[index]!
    const point = (offset: number) => {
      const u = places![index * 16 + offset]! / side + anchor.x - 0.5
      const v = places![index * 16 + offset + 1]! / side + anchor.y - 0.5
      return { x: region.x + u * cos - v * sin, y: region.y + u * sin + v * cos }
    }
    const [eye, otherEye, mouth] = [point(4), point(6), point(10)]
    // From the eyes down to the mouth: this line stays upright in a profile, where the one through the eyes doesn't.
    const angle = Math.atan2((eye.x + otherEye.x) / 2 - mouth.x, mouth.y - (eye.y + otherEye.y) / 2)
    const size = (Math.max(places![index * 16 + 2]!, places![index * 16 + 3]!) / side) * region.size
    found.push({ ...point(0), size, angle, score })
  }
  return merged(found)
}

/** How far apart two heads are, in the size of the smaller one. */
export const apart = (one: Place, other: Place): number =>
  Math.hypot(one.x - other.x, one.y - other.y) / Math.min(one.size, other.size)

/** Several answers for one face become their mean, which trembles less than the surest of them. */
export function merged(all: readonly Seen[]): Seen[] {
  const groups: [Seen, ...Seen[]][] = []
  for (const one of [...all].sort((a, b) => b.score - a.score)) {
    const group = groups.find(([first]) => apart(first, one) < 0.5)
    if (group) group.push(one)
    else groups.push([one])
  }
  return groups.map((group) => {
    const [first] = group
    const near = group.filter(({ size, score }) => Math.abs(Math.log(size / first.size)) < 0.4 && score > 0.3)
    const used = near.length ? near : [first]
    const sum = used.reduce((all, { score }) => all + score, 0)
    const mean = (of: (seen: Seen) => number) => used.reduce((all, seen) => all + of(seen) * seen.score, 0) / sum
    return {
      x: mean(({ x }) => x),
      y: mean(({ y }) => y),
      size: mean(({ size }) => size),
      angle: mean(({ angle }) => angle),
      score: first.score,
    }
  })
}

/** What is looked at in squares has at most this many pixels on its longer side. */
const searchSide = 640
const squareShares = [1, 1 / 2, 1 / 4]
const traceScore = 0.15
const closerLooks = 8
const closerScore = 0.7

/**
 * Looks at a frame in squares of three sizes, and closer where there is a trace of a face. `chosen` are those of the squares
 * that are looked at. Faint ones can be faces that move quickly.
 */
export async function search(
  picture: Pixels,
  detector: Model,
  { least, faint }: { least: number; faint: number },
  chosen = (squares: readonly Place[]) => squares,
): Promise<{ found: Seen[]; faint: Seen[] }> {
  const small = reduced(picture, searchSide)
  const zoom = picture.width / small.width
  const longer = Math.max(small.width, small.height)
  const squares = squareShares.flatMap((share) => {
    const size = longer * share
    const centres = (length: number) => {
      const steps = Math.max(0, Math.ceil((length - size) / (size * 0.75)))
      return steps
        ? Array.from({ length: steps + 1 }, (_, at) => size / 2 + (at * (length - size)) / steps)
        : [length / 2]
    }
    return centres(small.height).flatMap((y) => centres(small.width).map((x) => scaled({ x, y, size }, zoom)))
  })
  const all: Seen[] = []
  for (const square of chosen(squares))
    all.push(...(await look(small, { ...scaled(square, 1 / zoom), angle: 0 }, detector, traceScore)))
  const faces = merged(all).map((seen) => ({ ...seen, ...scaled(seen, zoom) }))
  const sure = faces.filter(({ score }) => score >= least)
  for (const trace of faces.filter(({ score }) => score < least).slice(0, closerLooks))
    sure.push(...(await look(picture, { ...trace, size: trace.size * 3.5, angle: 0 }, detector, closerScore)))
  const found = merged(sure)
  const isNew = (seen: Seen) => seen.score < least && !found.some((one) => apart(one, seen) < 1)
  return { found, faint: faces.filter((seen) => seen.score >= faint && isNew(seen)) }
}

const scaled = ({ x, y, size }: Place, by: number): Place => ({ x: x * by, y: y * by, size: size * by })
