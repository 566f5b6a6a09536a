import { fromPixels, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { CutOut } from '@server/generator/templates/drawing'
import type { FilmedFrame } from '@server/generator/templates/reel'
import { type FilmedPeople, frameIndex, maskAt } from '@server/generator/video/filmedPeople'
import type { Box } from '@/engine/vision/seen'
import { smoothStep } from '@/platform/numbers'

/** The outermost haze of a mask shows the place more than the people. */
const tight = Float32Array.from({ length: 256 }, (_, value) => smoothStep(value / 255, 0.2, 0.92))

function sharesOf(mask: Uint8ClampedArray): Values {
  const shares = new Float32Array(mask.length)
  for (let at = 0; at < shares.length; at++) shares[at] = tight[mask[at]!]!
  return shares
}

/** What all frames of a film in a template share. Plain data, since it goes to threads. */
export interface ShotPlan {
  width: number
  height: number
  people: FilmedPeople
  words: string
  /** The place without people, as the template shows it; all threads see the same values. */
  place?: Picture
}

/** A film as its templates see it. Moments are seconds from its start; each answers the frame that shows then. */
export interface Shot {
  width: number
  height: number
  /** A length that looks alike on films of every size: a 720th of the shorter side. */
  unit: number
  words: string
  length: number
  frame(seconds: number): Picture
  /** The share of somebody in each pixel. */
  person(seconds: number): Values
  /** The way from each pixel to the edge of the people, in pixels, negative inside. It does not tremble. */
  outline(seconds: number): Values
  /** The box around everybody, without its small jumps. */
  where(seconds: number): Box
  /** Their highest point, as calm. */
  head(seconds: number): { x: number; y: number }
  /** Everybody cut out: soft edges take the people's own colours instead of the place's. */
  cutOut(seconds: number): CutOut
  /** The place without people, as the template shows it. */
  place: Picture | null
  /** What is made once and shown on many frames. */
  once<T>(name: string, make: () => T): T
}

/** What is known of other frames than the one that is drawn: more would take gigabytes in all threads together. */
const mostKept = 4

/** Answers what the frame of a moment is drawn from. */
export function shotsOf({
  width,
  height,
  people,
  words,
  place,
}: ShotPlan): (around: readonly FilmedFrame[], now: number) => Shot {
  const { seconds: times } = people
  const scale = width / people.width
  const unit = Math.min(width, height) / 720
  const start = times[0]!
  const kept = new Map<string, unknown>()
  const once = <T>(name: string, make: () => T): T => {
    if (!kept.has(name)) kept.set(name, make())
    return kept.get(name) as T
  }
  const indexAt = (seconds: number) => frameIndex(times, start + seconds)
  const where = (seconds: number): Box => meanBox(people, start + seconds, scale)

  return (around, now) => {
    const own = new Map<string, unknown>()
    const others = new Map<string, unknown>()
    const lately = <T>(what: string, index: number, make: () => T): T => {
      const known = index === indexAt(now) ? own : others
      const name = `${what} ${index}`
      const made = known.has(name) ? (known.get(name) as T) : make()
      known.delete(name)
      known.set(name, made)
      if (others.size > mostKept) others.delete(others.keys().next().value!)
      return made
    }
    const filmed = (seconds: number): FilmedFrame => {
      const index = indexAt(seconds)
      return around.reduce((best, one) => (Math.abs(one.index - index) < Math.abs(best.index - index) ? one : best))
    }
    const frame = (seconds: number) => {
      const { index, pixels } = filmed(seconds)
      return lately('frame', index, () => fromPixels(pixels))
    }
    const person = (seconds: number) => {
      const { index, mask } = filmed(seconds)
      return lately('person', index, () => sharesOf(mask))
    }
    const outline = (seconds: number) => {
      const index = indexAt(seconds)
      return lately('outline', index, () => outlineAt(people, index, width, height, unit))
    }
    return {
      ...{ width, height, unit, words, frame, person, outline, where, once },
      length: times.at(-1)! - start,
      head: (seconds) => meanHead(people, start + seconds, scale),
      place: place ?? null,
      cutOut: (seconds) =>
        lately('cut', indexAt(seconds), () => ({
          picture: withOwnEdges(frame(seconds), person(seconds), 6 * unit),
          person: person(seconds),
          outline: outline(seconds),
          place: where(seconds),
        })),
    }
  }
}

/** Half a second's mean, so that nothing that hangs on it trembles. */
function meanBox({ boxes, seconds: times }: FilmedPeople, seconds: number, scale: number): Box {
  const [first, last] = [frameIndex(times, seconds - 0.25), frameIndex(times, seconds + 0.25)]
  const near = boxes.slice(first, last + 1).filter((box) => box !== null)
  const all = near.length ? near : boxes.filter((box) => box !== null)
  const mean = (side: keyof Box) => (all.reduce((sum, box) => sum + box[side], 0) / Math.max(1, all.length)) * scale
  return { x: mean('x'), y: mean('y'), width: mean('width'), height: mean('height') }
}

function meanHead(people: FilmedPeople, seconds: number, scale: number): { x: number; y: number } {
  const { seconds: times, boxes } = people
  const [first, last] = [frameIndex(times, seconds - 0.2), frameIndex(times, seconds + 0.2)]
  const heads = boxes.slice(first, last + 1).flatMap((box, at) => (box ? headIn(people, first + at, box) : []))
  // Of several people now one and now another is the highest: between them there is nobody.
  const usual = heads.map(({ x }) => x).sort((one, other) => one - other)[heads.length >> 1] ?? 0
  const same = heads.filter(({ x }) => Math.abs(x - usual) < people.width * headWidth)
  const mean = (axis: 'x' | 'y') => (same.reduce((sum, head) => sum + head[axis], 0) / Math.max(1, same.length)) * scale
  return { x: mean('x'), y: mean('y') }
}

/** Who stands further away than this, in shares of the frame's width, is somebody else. */
const headWidth = 0.08

/** The middle of the uppermost twentieth of the people, or of whoever is the highest. */
function headIn({ masks, width, height }: FilmedPeople, index: number, box: Box): { x: number; y: number } {
  const start = index * width * height
  let [sum, count] = [0, 0]
  for (let y = box.y; y < Math.min(height, box.y + Math.max(3, box.height * 0.05)); y++)
    for (let x = box.x; x < Math.min(width, box.x + box.width); x++)
      if (masks[start + y * width + x]! > 150 && (!count || Math.abs(x - sum / count) < width * headWidth)) {
        sum += x
        count++
      }
  return { x: count ? sum / count : box.x + box.width / 2, y: box.y }
}

/** Soft edges hold some of the place's colour, which would shine on another one: they take that of the people instead. */
function withOwnEdges(frame: Picture, person: Values, spread: number): Picture {
  const { width, height } = frame
  const [w, h] = [Math.ceil(width / 4), Math.ceil(height / 4)]
  const sure = reducedValues(person, width, height, w, h).map((share) => smoothStep(share, 0.85, 1))
  const weights = blurred(sure, w, h, spread / 4)
  return mapPlanes(frame, (plane) => {
    const small = reducedValues(plane, width, height, w, h)
    for (let at = 0; at < small.length; at++) small[at]! *= sure[at]!
    const near = blurred(small, w, h, spread / 4)
    const result = plane.slice()
    for (let y = 0, at = 0; y < height; y++)
      for (let x = 0; x < width; x++, at++) {
        const share = person[at]!
        if (share <= 0 || share >= 1) continue
        const from = Math.min(h - 1, y >> 2) * w + Math.min(w - 1, x >> 2)
        const weight = weights[from]!
        if (weight > 0.01)
          result[at]! +=
            (near[from]! / weight - result[at]!) * (1 - smoothStep(share, 0.8, 1)) * smoothStep(weight, 0.01, 0.08)
      }
    return result
  })
}

/** So fine is the grid on which distances are measured, along the shorter side. */
const rows = 300

/** Distances to the people's outline in the size of the film. Mixed distances move a line; mixed masks would blur it. */
function outlineAt(people: FilmedPeople, index: number, width: number, height: number, unit: number): Values {
  const last = people.seconds.length - 1
  const near = [index - 1, index, index + 1].map((one) => distancesIn(people, Math.min(last, Math.max(0, one)), width))
  const [before, now, after] = near as [Distances, Distances, Distances]
  // Between two places of a quick arm there is nothing: it stays where this frame has it.
  const calm = (off: number) => off * 0.25 * smoothStep(Math.abs(off), 16 * unit, 5 * unit)
  const { width: w, height: h } = now
  const values = now.values.map(
    (value, at) => value + calm(before.values[at]! - value) + calm(after.values[at]! - value),
  )
  return stretchedValues(blurred(values, w, h, 2.2), w, h, width, height)
}

interface Distances {
  values: Values
  width: number
  height: number
}

function distancesIn(people: FilmedPeople, index: number, fullWidth: number): Distances {
  const { width, height, data } = maskAt(people, index)
  const scale = Math.min(1, rows / Math.min(width, height))
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const inside = blurred(reducedValues(data, width, height, w, h), w, h, 1.6)
  const [without, within] = [inside, inside.map((share) => 1 - share)].map((shape) => distancesTo(shape, w, h))
  const cell = fullWidth / w
  return { values: without!.map((value, at) => (value - within![at]!) * cell), width: w, height: h }
}

/** How many cells each one is away from the shape. */
export function distancesTo(shape: Values, width: number, height: number): Values {
  const far = new Float32Array(width * height).fill(1e4)
  // A cell that is partly covered tells where in it the edge runs.
  for (let at = 0; at < far.length; at++) if (shape[at]! > 0.08) far[at] = Math.max(0, 0.5 - shape[at]!)
  const knight = Math.sqrt(5)
  // The first pass brings distances down and to the right, the second one back.
  for (const by of [1, -1]) {
    const row = by * width
    for (let step = 0; step < far.length; step++) {
      const at = by > 0 ? step : far.length - 1 - step
      let least = far[at]!
      if (!least) continue
      const x = at % width
      const y = (at - x) / width
      const above = by > 0 ? y : height - 1 - y
      const [before, after] = by > 0 ? [x, width - 1 - x] : [width - 1 - x, x]
      if (before > 0) least = Math.min(least, far[at - by]! + 1)
      if (above > 0) {
        least = Math.min(least, far[at - row]! + 1)
        if (before > 0) least = Math.min(least, far[at - row - by]! + Math.SQRT2)
        if (after > 0) least = Math.min(least, far[at - row + by]! + Math.SQRT2)
        if (before > 1) least = Math.min(least, far[at - row - 2 * by]! + knight)
        if (after > 1) least = Math.min(least, far[at - row + 2 * by]! + knight)
        if (above > 1 && before > 0) least = Math.min(least, far[at - 2 * row - by]! + knight)
        if (above > 1 && after > 0) least = Math.min(least, far[at - 2 * row + by]! + knight)
      }
      far[at] = least
    }
  }
  return far
}
