import type { CoarseMask } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Box, Face } from '@/engine/vision/seen'
import { type Planes, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOf, piecesOn } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** The small network lies on the device, the large one in the backend. */
export interface SubjectFinder {
  sessions: Sessions
  size: 'small' | 'large'
}

/** The network was trained at this size: there it knows best what is the subject. */
const trainedSide = 320
/** Half the work; the small network tells nearly the same at this size. */
const quickSide = 256
/** Size of the mask that all looks are gathered in. */
const gatheredSide = 640
/** Room around the subject in a closer look, in shares of its size; and around a head, in shares of its height. */
const room = 0.1
const headRoom = 1.1
/** A closer look may find other things: a face alone, or lips. Beyond this share of contradictions it is dropped. */
const mostWrong = 0.03
/** It counts where it agrees with the first one on all that is sure, within so many gathered pixels. */
const neighbourhood = 40
const agreeing = 0.05
const disagreeing = 0.2

/** People are the subject from this share of it on. */
const mostlyPeople = 0.8
/** So much of the subject must be missing before the finder of people is believed; a tenth of it at the lower border. */
const leastMissing = 0.05
/** Less is enough where its colour differs so much from that of the ground, looked at so far around, in shares of the shape's side. */
const [leastStrange, groundReach] = [0.25, 0.12]
/** Hair and what somebody holds lies within this distance, in shares of the shape's side. */
const aroundPeople = 0.04
/** Things apart from people are theirs from this share of the subject on: a dog, not a cup. */
const mostLoose = 0.08
/** So many face heights around a face the finder of people is reliable. */
const aroundHeads = 3
/** A piece apart from the subject belongs to it from this share of the largest piece on. */
const leastPiece = 0.01

/** The first shape: one look at the whole picture. */
export async function firstShape(picture: Pixels, finder: SubjectFinder): Promise<CoarseMask> {
  const whole = { x: 0, y: 0, width: picture.width, height: picture.height }
  const side = finder.size === 'small' ? quickSide : trainedSide
  const data = await look(picture, whole, side, finder)
  const scale = Math.min(1, gatheredSide / Math.max(picture.width, picture.height))
  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)))
  return { width: width!, height: height!, data: stretched(data, side, side, width!, height!) }
}

/** The first look takes several times as long as those after it: better before somebody waits for one. */
export async function warmedUp(finder: SubjectFinder): Promise<void> {
  const blank = { width: 1, height: 1, data: new Uint8ClampedArray(4) }
  await look(blank, { x: 0, y: 0, width: 1, height: 1 }, quickSide, finder)
}

/** The shape with all that closer looks tell: at the subject, and at every head. */
export async function fineShape(
  picture: Pixels,
  first: CoarseMask,
  heads: readonly Box[],
  finder: SubjectFinder,
): Promise<CoarseMask> {
  const scale = picture.width / first.width
  const subject = boxOf(first, 0.5)
  if (!subject) return first
  const around = within(picture, subject, scale, room * subject.width, room * subject.height)
  const looks: [Box, number][] = [
    [around, trainedSide],
    ...heads.map((head): [Box, number] => {
      const [x, y, half] = [head.x + head.width / 2, head.y + head.height / 2, headRoom * head.height]
      return [within(picture, { x: x - half, y: y - half, width: 2 * half, height: 2 * half }, 1, 0, 0), trainedSide]
    }),
  ]
  const sum = first.data.slice()
  const count = new Float32Array(sum.length).fill(1)
  for (const [part, side] of looks) add(sum, count, first, await look(picture, part, side, finder), side, part, scale)
  // Where the looks differ the mean lies between nothing and all: there the colours decide.
  return withoutCrumbs({ ...first, data: sum.map((value, at) => value / count[at]!) })
}

/** Small pieces apart from the subject go, with all that is soft around them. */
function withoutCrumbs({ width, height, data }: CoarseMask): CoarseMask {
  const inside = Uint8Array.from(data, (value) => (value > 0.5 ? 1 : 0))
  const pieces = piecesOf(inside, width, height)
  const least = leastPiece * pieces.reduce((most, { length }) => Math.max(most, length), 0)
  const seeds = new Uint8Array(data.length)
  for (const piece of pieces) if (piece.length >= least) for (const at of piece) seeds[at] = 1
  const kept = piecesOn(
    Uint8Array.from(data, (value) => (value > 0.04 ? 1 : 0)),
    seeds,
    width,
    height,
  )
  return { width, height, data: data.map((value, at) => value * kept[at]!) }
}

/**
 * The shape with what it lacks of people, such as a grey shirt before a grey sea: all that the finder of people is sure of
 * and that hangs together with the subject. Smaller gaps are real: the finder of people fills the room between arm and head.
 * What the network only half believes goes where nobody is near: patches of ground.
 */
export function withWholePeople(shape: CoarseMask, people: Float32Array, colours?: Planes): CoarseMask {
  const { width, height, data } = shape
  if (!arePeople(shape, people)) return shape
  const sure = windowMeans(people, width, height, 2)
  const missing = Uint8Array.from(sure, (value, at) => (value > 0.9 && data[at]! < 0.9 ? 1 : 0))
  const seeds = Uint8Array.from(windowMeans(data, width, height, 3), (value) => (value > 0.5 ? 1 : 0))
  const least = leastMissing * sumOf(data)
  const result = data.slice()
  const last = width * (height - 1)
  const strange = colours && unlikeGround(shape, people, colours)
  for (const piece of piecesOf(piecesOn(missing, seeds, width, height), width, height)) {
    const isOther = strange !== undefined && sumOf(piece.map((at) => strange[at]!)) > leastStrange * piece.length
    const isClothes = piece.length > least / 10 && (isOther || piece.some((at) => at >= last))
    if (isClothes || piece.length > least) for (const at of piece) result[at] = 1
  }
  // A cup that nobody touches would float beside them.
  for (const piece of piecesOf(
    Uint8Array.from(result, (value) => (value > 0.5 ? 1 : 0)),
    width,
    height,
  ))
    if (piece.length < mostLoose * sumOf(data) && sumOf(piece.map((at) => people[at]!)) < 0.1 * piece.length)
      for (const at of piece) result[at] = 0
  const near = windowMeans(people, width, height, Math.round(aroundPeople * Math.sqrt(width * height)))
  for (let at = 0; at < result.length; at++) if (near[at]! < 0.01 && result[at]! < 0.9) result[at] = 0
  return { width, height, data: result }
}

/** The shape with those of a group who stand apart from it: all that the finder of people sees around their `faces`. */
export function withSitters(shape: CoarseMask, people: Float32Array, faces: Uint8Array): CoarseMask {
  const { width, height, data } = shape
  const missing = Uint8Array.from(people, (value, at) => (value > 0.5 && data[at]! < 0.5 ? 1 : 0))
  const theirs = piecesOn(missing, faces, width, height)
  return { width, height, data: data.map((value, at) => Math.max(value, theirs[at]! * people[at]!)) }
}

/** The outline of a face in its mesh. */
const oval = [10, 297, 284, 389, 454, 361, 397, 378, 152, 149, 172, 132, 234, 162, 54, 67]
/** So much of the way from its middle to its outline a face is surely one. */
const surely = 0.92

/** Places that show a face: a bright cheek before a bright sky is no gap in somebody. `scale` leads to the picture. */
export function facesOn({ width, height, data }: CoarseMask, faces: readonly Face[], scale: number): Uint8Array {
  const shown = new Uint8Array(data.length)
  for (const { landmarks, box } of faces) {
    if (!landmarks) continue
    const middle = [box.x + box.width / 2, box.y + box.height / 2]
    const line = oval.map((index) =>
      [0, 1].map((axis) => (middle[axis]! + (landmarks[index * 3 + axis]! - middle[axis]!) * surely) / scale),
    ) as [number, number][]
    for (let y = Math.max(0, Math.floor(box.y / scale)); y < Math.min(height, (box.y + box.height) / scale); y++) {
      const crossings = line.flatMap(([x, top], index) => {
        const [other, bottom] = line[(index + 1) % line.length]!
        return top > y !== bottom > y ? x + ((y - top) / (bottom - top)) * (other - x) : []
      })
      const [from, to] = [Math.max(0, Math.ceil(Math.min(...crossings))), Math.min(width - 1, Math.max(...crossings))]
      for (let x = from; x <= to; x++) shown[y * width + x] = 1
    }
  }
  return shown
}

/** How far the colour of each place lies from that of the ground around it. */
export function unlikeGround({ width, height, data }: CoarseMask, people: Float32Array, colours: Planes): Float32Array {
  const ground = data.map((value, at) => (value < 0.02 && people[at]! < 0.05 ? 1 : 0))
  const reach = Math.round(groundReach * Math.sqrt(width * height))
  const near = windowMeans(ground, width, height, reach)
  const away = new Float32Array(data.length)
  for (const plane of [colours.red, colours.green, colours.blue]) {
    const sum = windowMeans(
      plane.map((value, at) => value * ground[at]!),
      width,
      height,
      reach,
    )
    for (let at = 0; at < away.length; at++)
      if (near[at]! > 0.01) away[at] = Math.max(away[at]!, Math.abs(plane[at]! - sum[at]! / near[at]!))
  }
  return away
}

const arePeople = ({ data }: CoarseMask, people: Float32Array): boolean =>
  data.reduce((sum, value, at) => sum + value * people[at]!, 0) > mostlyPeople * sumOf(data)

/**
 * Where the finder of people sees nobody close to a face, from 0 to 1. There the network may have taken a strip of wall for
 * hair, and the colours decide. Farther off hands and feet are missed too often, and whoever rides a horse is not all of the
 * subject: then there is nothing to tell.
 */
export function nobodyIn(
  shape: CoarseMask,
  people: Float32Array,
  heads: readonly Box[],
  scale: number,
): CoarseMask | undefined {
  const { width, height, data } = shape
  if (!arePeople(shape, people)) return undefined
  const nobody = new Float32Array(data.length)
  for (const head of heads) {
    const [x, y, far] = [head.x + head.width / 2, head.y + head.height / 2, aroundHeads * head.height].map(
      (value) => value / scale,
    )
    for (let at = 0; at < data.length; at++)
      if (((at % width) - x!) ** 2 + (Math.floor(at / width) - y!) ** 2 < far! ** 2 && people[at]! < 0.1) nobody[at] = 1
  }
  return { width, height, data: nobody }
}

async function look(picture: Pixels, part: Box, side: number, finder: SubjectFinder): Promise<Float32Array> {
  const { data } = resized(picture, side, side, part)
  const planes = new Float32Array(3 * side * side)
  const mean = [0.485, 0.456, 0.406]
  const spread = [0.229, 0.224, 0.225]
  for (let at = 0; at < side * side; at++)
    for (let channel = 0; channel < 3; channel++)
      planes[channel * side * side + at] = (data[at * 4 + channel]! / 255 - mean[channel]!) / spread[channel]!
  const network = await finder.sessions(`subject-${finder.size}`)
  const [subject] = await network({ picture: { data: planes, shape: [1, 3, side, side] } })
  return subject!
}

/** Adds a closer look to the sum, as far as it does not contradict what is known. */
function add(
  sum: Float32Array,
  count: Float32Array,
  { width, height, data }: CoarseMask,
  values: Float32Array,
  side: number,
  part: Box,
  scale: number,
): void {
  const [left, top] = [Math.round(part.x / scale), Math.round(part.y / scale)]
  const across = Math.min(width - left, Math.max(1, Math.round(part.width / scale)))
  const down = Math.min(height - top, Math.max(1, Math.round(part.height / scale)))
  const seen = stretched(values, side, side, across, down)
  const known = new Float32Array(across * down)
  for (let y = 0; y < down; y++)
    known.set(data.subarray((top + y) * width + left, (top + y) * width + left + across), y * across)
  const sure = windowMeans(known, across, down, 3).map((value) => (value > 0.98 || value < 0.02 ? 1 : 0))
  const wrong = sure.map((value, at) => value * Math.abs(seen[at]! - known[at]!))
  const share = sumOf(wrong) / (sumOf(sure) + 1)
  if (share > mostWrong) return
  const [wrongs, sures] = [wrong, sure].map((plane) => windowMeans(plane, across, down, neighbourhood))
  const fade = 0.04 * Math.min(across, down)
  const edge = (at: number, length: number, opens: boolean, closes: boolean) =>
    Math.min(1, opens ? (at + 0.5) / fade : 1, closes ? (length - at - 0.5) / fade : 1)
  for (let y = 0, at = 0; y < down; y++) {
    const open = edge(y, down, top > 0, top + down < height)
    for (let x = 0; x < across; x++, at++) {
      const contradiction = wrongs![at]! / (sures![at]! + 1e-3)
      const trust =
        (1 - smoothStep(contradiction, agreeing, disagreeing)) * open * edge(x, across, left > 0, left + across < width)
      const to = (top + y) * width + left + x
      sum[to]! += seen[at]! * trust
      count[to]! += trust
    }
  }
}

/** The box of all places above a value. */
export function boxOf({ width, height, data }: CoarseMask, least: number): Box | null {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (data[at]! < least) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = y + 1
    }
  return right ? { x: left, y: top, width: right - left, height: bottom - top } : null
}

/** A box of a mask with some room around, in the pixels of the picture. */
export function within(picture: Pixels, box: Box, scale: number, beside: number, above: number): Box {
  const x = Math.floor(clamp((box.x - beside) * scale, 0, picture.width - 1))
  const y = Math.floor(clamp((box.y - above) * scale, 0, picture.height - 1))
  return {
    x,
    y,
    width: Math.ceil(clamp((box.x + box.width + beside) * scale, x + 1, picture.width)) - x,
    height: Math.ceil(clamp((box.y + box.height + above) * scale, y + 1, picture.height)) - y,
  }
}
