import type { Size } from '@server/generator/video/clipFile'
import type { Film } from '@server/generator/video/film'
import { FrameThreads } from '@server/generator/video/frameThreads'
import type { SearchedFrame } from '@server/generator/video/peopleFrames'
import { sizeWithin } from '@server/generator/video/sizes'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { boxOf, mainPieces, piecesOf } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import { clamp, smoothStep } from '@/platform/numbers'

/** Seconds of the file. */
export type Part = readonly [from: number, until: number]

/** What a first look at a film tells: enough to say what can be made of it. */
export interface Glance extends Size {
  part: Part
  /** When each frame shows. */
  seconds: number[]
  /** Some moments, with what holds everybody there, null where nobody is, and what holds each piece of them. */
  looks: { seconds: number; box: Box | null; pieces: Box[] }[]
  /** How much the place that changes most differs from the frame before, from 0 to 255, for each frame. */
  changes: number[]
  /** Where another scene begins. */
  cuts: number[]
  /** How much the place changes while the film runs, as a mean over its pixels, from 0 to 255. */
  moves: number
}

/** Who is in a film, from its first frame to its last. Plain data that all threads share. */
export interface FilmedPeople extends Size {
  /** Of each frame one byte a pixel, 255 for somebody. */
  masks: Uint8Array
  seconds: Float64Array
  boxes: (Box | null)[]
}

/** People are looked for at this size: outlines are fitted to the full frames later. */
const longest = 640
/** The whole frame is searched so often, also for people who come later. */
export const searchSeconds = 0.5
/**
 * People are looked at closely so often, the more the quicker something moves: from one frame to the next a place changes
 * by more than `over`, of 255. The frames between take the mean of both neighbours, where an arm must not have gone far.
 */
const paces = [
  { over: 12, looksASecond: 30 },
  { over: 4, looksASecond: 15 },
  { over: -1, looksASecond: 7.5 },
]
/** From one frame to the next the light of a scene changes less than this, from 0 to 255. */
const mostChanged = 26

/** The size in which people are looked for. */
export const smallSize = (film: Size): Size => sizeWithin(film, longest)

export type PeopleFinders = FrameThreads<null, SearchedFrame>

/** Each of them loads models of 200 MB. */
const mostFinders = 4
export const peopleFinders = (most = mostFinders): PeopleFinders =>
  new FrameThreads(() => import('@server/generator/video/peopleFrames'), null, most)

/** Looks for people in frames that lie `pause` seconds apart. */
export async function glanceAt(
  film: Film,
  finders: PeopleFinders,
  { signal, onProgress }: Required<Watch>,
  { pause = searchSeconds, part: [from, until] = [0, film.seconds] }: { pause?: number; part?: Part } = {},
): Promise<Glance> {
  const size = smallSize(film)
  const seconds: number[] = []
  const cuts: number[] = []
  const changes: number[] = []
  const searched = async function* () {
    let next = Number.NEGATIVE_INFINITY
    let last: Uint8Array | null = null
    let before: Uint8ClampedArray | null = null
    for await (const { seconds: at, pixels } of film.frames(size.width, size.height, from, until)) {
      const tiny = tinyCopy(pixels)
      if (last && changeBetween(last, tiny) > mostChanged) cuts.push(at)
      const means = resized(pixels, tinySide, tinySide).data
      changes.push(before ? means.reduce((most, value, at) => Math.max(most, Math.abs(value - before![at]!)), 0) : 0)
      before = means
      last = tiny
      seconds.push(at)
      if (at < next && at < until - 1.5 / film.fps) continue
      next = at + pause
      yield { seconds: at, pixels }
    }
  }
  const looks: Glance['looks'] = []
  const places: Uint8Array[] = []
  for await (const { frame, input } of finders.made(searched(), signal)) {
    const { data } = frame
    const inside = mainPieces(
      Uint8Array.from(data, (value) => (value > 127 ? 1 : 0)),
      size.width,
      size.height,
    )
    const pieces = piecesOf(inside, size.width, size.height).map((piece) => boxOf(piece, size.width))
    looks.push({ seconds: input.seconds, box: boxIn(data, size.width), pieces })
    places.push(tinyCopy(input.pixels, data))
    onProgress(clamp((input.seconds - from) / (until - from)))
  }
  const moves = Math.max(0, ...places.map((place) => changeBetween(places[0]!, place)))
  return { ...size, part: [from, until], seconds, looks, changes, cuts, moves }
}

/** Which frames are looked at closely, the first and the last one among them. */
export function looksAt(changes: readonly number[], fps: number): Set<number> {
  const looks = new Set([0])
  let last = 0
  for (let index = 1; index < changes.length; index++) {
    const change = Math.max(...changes.slice(last + 1, index + 2))
    const { looksASecond } = paces.find(({ over }) => change > over)!
    if (index - last < Math.round(fps / looksASecond) && index < changes.length - 1) continue
    looks.add(index)
    last = index
  }
  return looks
}

/** Finds everybody in every frame. */
export async function filmedPeople(
  film: Film,
  finders: PeopleFinders,
  glance: Glance,
  { signal, onProgress }: Required<Watch>,
): Promise<FilmedPeople> {
  const { width, height, seconds, part } = glance
  const [from, until] = part
  const length = width * height
  const masks = new Uint8Array(new SharedArrayBuffer(length * seconds.length))
  const maskOf = (index: number) => masks.subarray(index * length, (index + 1) * length)
  const isLook = looksAt(glance.changes, film.fps)
  const looks = async function* () {
    let index = 0
    for await (const { seconds: at, pixels } of film.frames(width, height, from, until)) {
      if (isLook.has(index)) yield { seconds: at, index, pixels, parts: partsAt(glance, at) }
      index++
    }
  }
  const recent: Look[] = []
  let before = 0
  const settle = ({ index, mask }: Look) => {
    maskOf(index).set(mask)
    for (let between = before + 1; between < index; between++)
      mixed(maskOf(before), maskOf(index), (between - before) / (index - before), maskOf(between))
    before = index
  }
  const steady = (look: Look, one: Look, other: Look) => settle({ ...look, mask: steadied([one, look, other], width) })
  for await (const { frame, input } of finders.made(looks(), signal)) {
    recent.push({ index: input.index, mask: frame.data, pixels: input.pixels })
    const [one, look, other] = recent
    if (other) {
      // The first look, and the last one, have both others on the same side.
      if (!one!.index) steady(one!, look!, other)
      steady(look!, one!, other)
      if (other.index < seconds.length - 1) recent.shift()
    }
    onProgress(clamp((input.seconds - from) / (until - from)))
  }
  const [one, look, other] = recent
  if (other) steady(other, look!, one!)
  else for (const few of recent) settle(few)
  return {
    ...{ width, height, masks },
    seconds: Float64Array.from(seconds),
    boxes: seconds.map((_, index) => boxIn(maskOf(index), width)),
  }
}

interface Look {
  index: number
  mask: ArrayLike<number>
  pixels: Pixels
}

function mixed(one: Uint8Array, other: Uint8Array, share: number, to: Uint8Array): void {
  for (let at = 0; at < to.length; at++) to[at] = one[at]! + (other[at]! - one[at]!) * share
}

/** The frame that shows at a moment, by when each begins. */
export function frameIndex(times: ArrayLike<number>, seconds: number): number {
  let [low, high] = [0, times.length - 1]
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (times[middle]! <= seconds + 1e-4) low = middle
    else high = middle - 1
  }
  return low
}

/** One frame's mask, from 0 to 1. */
export function maskAt({ width, height, masks }: FilmedPeople, index: number): CoarseMask {
  const data = new Float32Array(width * height)
  const start = index * data.length
  for (let at = 0; at < data.length; at++) data[at] = masks[start + at]! / 255
  return { width, height, data }
}

/** What holds all that the mask shows; null where that is less than `least` of the frame. */
export function boxIn(mask: ArrayLike<number>, width: number, least = 0.002): Box | null {
  const height = mask.length / width
  let [left, right, top, bottom, count] = [width, 0, height, 0, 0]
  for (let y = 0; y < height; y += 2)
    for (let x = 0; x < width; x += 2) {
      if (mask[y * width + x]! < 128) continue
      count++
      left = Math.min(left, x)
      right = Math.max(right, x + 2)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y + 2)
    }
  return count * 4 > mask.length * least ? { x: left, y: top, width: right - left, height: bottom - top } : null
}

/** So many groups of people are looked at for themselves: each look takes its time. */
const mostGroups = 4

/**
 * Where to look at a moment: around all that was seen shortly before and after. Who stands apart is looked at alone, since
 * the models overlook whoever is small in what they see.
 */
function partsAt({ width, height, looks }: Glance, seconds: number): Box[] {
  const near = looks.filter((look) => look.box && Math.abs(look.seconds - seconds) < searchSeconds * 1.2)
  if (!near.length) return [{ x: 0, y: 0, width, height }]
  const top = Math.min(...near.map(({ box }) => box!.y))
  const bottom = Math.max(...near.map(({ box }) => box!.y + box!.height))
  return groupsIn(near.flatMap(({ pieces }) => pieces)).flatMap(([left, right]) => {
    const room = Math.max(right - left, bottom - top) * 0.18 + 6
    // Heads are overlooked more easily than bodies: above them there is more room.
    const [x, y] = [Math.max(0, left - room), Math.max(0, top - room * 1.7)]
    return squaresOver(
      { x, y, width: Math.min(width, right + room) - x, height: Math.min(height, bottom + room) - y },
      { width, height },
    )
  })
}

/** From where to where people stand together, from left to right. Pieces above each other are of the same ones. */
function groupsIn(pieces: readonly Box[]): [left: number, right: number][] {
  const groups: [number, number][] = []
  for (const { x, width } of [...pieces].sort((one, other) => one.x - other.x)) {
    const last = groups.at(-1)
    if (last && x <= last[1]) last[1] = Math.max(last[1], x + width)
    else groups.push([x, x + width])
  }
  while (groups.length > mostGroups) {
    const gaps = groups.slice(1).map(([left], at) => left - groups[at]![1])
    const at = gaps.indexOf(Math.min(...gaps))
    groups.splice(at, 2, [groups[at]![0], groups[at + 1]![1]])
  }
  return groups
}

/** The models see squares of this side: of a smaller part, halves would show no more, and nobody as a whole. */
const seenSide = 256

/** One to three squares over a part. */
function squaresOver(part: Box, frame: Size): Box[] {
  const [long, short] = [Math.max(part.width, part.height), Math.min(part.width, part.height)]
  const count = long < Math.max(short * 1.9, seenSide) ? 1 : long < short * 3 ? 2 : 3
  const side = count === 1 ? long : Math.max(short, (long / count) * 1.2)
  const placed = (start: number, length: number, whole: number, share: number) => {
    const size = Math.min(whole, Math.round(side))
    const middle = length > side ? start + side / 2 + (length - side) * share : start + length / 2
    return [Math.round(Math.min(whole - size, Math.max(0, middle - size / 2))), size] as const
  }
  return Array.from({ length: count }, (_, index) => {
    const share = count === 1 ? 0.5 : index / (count - 1)
    const [x, width] = placed(part.x, part.width, frame.width, share)
    const [y, height] = placed(part.y, part.height, frame.height, share)
    return { x, y, width, height }
  })
}

/**
 * The mask of the middle one of three looks. Where the picture stands still it does too, by the middle value of all three;
 * an arm that sweeps by keeps its own look, or it would be cut off.
 */
function steadied([before, now, after]: Look[], width: number): Uint8Array {
  const moved = movedBlocks(before!.pixels, now!.pixels, after!.pixels)
  const columns = Math.ceil(width / block)
  const result = new Uint8Array(now!.mask.length)
  for (let at = 0; at < result.length; at++) {
    const [a, b, c] = [before!.mask[at]!, now!.mask[at]!, after!.mask[at]!]
    const middle = a > b ? (b > c ? b : Math.min(a, c)) : a > c ? a : Math.min(b, c)
    const share = moved[Math.floor(at / width / block) * columns + Math.floor((at % width) / block)]!
    result[at] = middle + (b - middle) * share
  }
  return result
}

const block = 16

/** How much moves in each block and around it, from 0 to 1. */
function movedBlocks(past: Pixels, now: Pixels, next: Pixels): Float32Array {
  const { width, height } = now
  const [columns, rows] = [Math.ceil(width / block), Math.ceil(height / block)]
  const moved = new Float32Array(columns * rows)
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      let [sum, count] = [0, 0]
      for (let y = row * block; y < Math.min(height, (row + 1) * block); y += 2)
        for (let x = column * block; x < Math.min(width, (column + 1) * block); x += 2, count++) {
          const at = (y * width + x) * 4 + 1
          sum += Math.abs(now.data[at]! - past.data[at]!) + Math.abs(now.data[at]! - next.data[at]!)
        }
      const share = smoothStep(sum / count, 8, 15)
      if (!share) continue
      for (let y = Math.max(0, row - 1); y <= Math.min(rows - 1, row + 1); y++)
        for (let x = Math.max(0, column - 1); x <= Math.min(columns - 1, column + 1); x++)
          moved[y * columns + x] = Math.max(moved[y * columns + x]!, share)
    }
  return moved
}

const tinySide = 24
/** Stands for places that somebody hides. */
const hidden = 255

/** The frame's light in a few hundred places; those that `people` show are left out. */
function tinyCopy({ width, height, data }: Pixels, people?: ArrayLike<number>): Uint8Array {
  const tiny = new Uint8Array(tinySide * tinySide)
  for (let at = 0; at < tiny.length; at++) {
    const [left, top] = [at % tinySide, Math.floor(at / tinySide)]
    let [sum, somebody] = [0, 0]
    for (let part = 0; part < 16; part++) {
      const x = Math.floor(((left + ((part % 4) + 0.5) / 4) / tinySide) * width)
      const y = Math.floor(((top + (Math.floor(part / 4) + 0.5) / 4) / tinySide) * height)
      sum += data[(y * width + x) * 4 + 1]!
      somebody += people?.[y * width + x] ?? 0
    }
    tiny[at] = somebody ? hidden : Math.min(hidden - 1, sum / 16)
  }
  return tiny
}

function changeBetween(one: Uint8Array, other: Uint8Array): number {
  let [sum, count] = [0, 1]
  for (let at = 0; at < one.length; at++) {
    if (one[at] === hidden || other[at] === hidden) continue
    sum += Math.abs(one[at]! - other[at]!)
    count++
  }
  return sum / count
}
