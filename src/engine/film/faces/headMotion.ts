import type { Place } from '@/engine/film/faces/faceLooks'
import type { Pixels } from '@/platform/codec'

/** A frame without its colours, small enough to be compared with the next one. */
export interface Grey {
  readonly width: number
  readonly height: number
  /** Pixels of the frame for one of these. */
  readonly zoom: number
  readonly data: Uint8Array
}

const longestGrey = 480

export function greyOf({ width, height, data }: Pixels): Grey {
  const zoom = Math.max(1, Math.max(width, height) / longestGrey)
  const [w, h] = [Math.floor(width / zoom), Math.floor(height / zoom)]
  const grey = new Uint8Array(w * h)
  const reads = Math.max(1, Math.round(zoom))
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      let sum = 0
      for (let part = 0; part < reads * reads; part++) {
        const column = Math.min(width - 1, Math.floor(x * zoom) + (part % reads))
        const row = Math.min(height - 1, Math.floor(y * zoom) + Math.floor(part / reads))
        const at = (row * width + column) * 4
        sum += data[at]! * 0.3 + data[at + 1]! * 0.59 + data[at + 2]! * 0.11
      }
      grey[y * w + x] = sum / reads / reads
    }
  }
  return { width: w, height: h, zoom, data: grey }
}

const columns = 13
const rows = 17

/** The head with its hair and neck, as numbers with mean 0 and length 1. False where most of it lies outside. */
function readPatch(
  { width, height, zoom, data }: Grey,
  x: number,
  y: number,
  size: number,
  into: Float32Array,
): boolean {
  let sum = 0
  let outside = 0
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const u = (x + (column / (columns - 1) - 0.5) * 1.3 * size) / zoom
      const v = (y + (row / (rows - 1) - 0.55) * 1.7 * size) / zoom
      if (u < 0 || v < 0 || u >= width || v >= height) outside++
      const left = Math.min(width - 2, Math.max(0, Math.floor(u)))
      const top = Math.min(height - 2, Math.max(0, Math.floor(v)))
      const [tx, ty] = [Math.min(1, Math.max(0, u - left)), Math.min(1, Math.max(0, v - top))]
      const at = top * width + left
      const value =
        (data[at]! * (1 - tx) + data[at + 1]! * tx) * (1 - ty) +
        (data[at + width]! * (1 - tx) + data[at + width + 1]! * tx) * ty
      into[row * columns + column] = value
      sum += value
    }
  }
  const mean = sum / into.length
  let length = 40
  for (let at = 0; at < into.length; at++) {
    into[at]! -= mean
    length += into[at]! ** 2
  }
  for (let at = 0; at < into.length; at++) into[at]! /= Math.sqrt(length)
  return outside < into.length * 0.7
}

export interface Speed {
  readonly x: number
  readonly y: number
}

const [was, now] = [new Float32Array(columns * rows), new Float32Array(columns * rows)]

/** Where a head goes from one frame to another, and how much it still looks the same there (1: entirely). */
export function moved(before: Grey, after: Grey, place: Place, expected: Speed): Place & { readonly likeness: number } {
  readPatch(before, place.x, place.y, place.size, was)
  let best = { x: place.x + expected.x, y: place.y + expected.y, value: Number.NEGATIVE_INFINITY, likeness: 0 }
  for (const [step, reach] of [
    [0.12, 5],
    [0.03, 3],
  ] as const) {
    const middle = best
    for (let down = -reach; down <= reach; down++) {
      for (let across = -reach; across <= reach; across++) {
        const x = middle.x + across * step * place.size
        const y = middle.y + down * step * place.size
        if (!readPatch(after, x, y, place.size, now)) continue
        let likeness = 0
        for (let at = 0; at < was.length; at++) likeness += was[at]! * now[at]!
        const far = Math.hypot(x - place.x - expected.x, y - place.y - expected.y) / place.size
        const value = likeness - 0.25 * far * far
        if (value > best.value) best = { x, y, value, likeness }
      }
    }
  }
  return { x: best.x, y: best.y, size: place.size, likeness: best.likeness }
}

/**
 * How much of the picture is new: a cut changes its places and its tones. A quick move changes the places only, but there
 * faces have to be looked for anew, too.
 */
export function changeBetween(before: Grey, after: Grey): 'little' | 'much' | 'cut' {
  const [one, other] = [readTones(before), readTones(after)]
  const between = (a: Float32Array, b: Float32Array) => a.reduce((sum, value, at) => sum + Math.abs(value - b[at]!), 0)
  const sum = (values: Float32Array) => values.reduce((all, value) => all + value, 0)
  const places = between(one.means, other.means) / Math.max(20, (sum(one.means) + sum(other.means)) / 2)
  const tones = between(one.tones, other.tones)
  if (places > 0.5 || (places > 0.25 && tones > 0.25)) return 'cut'
  return places > 0.15 || tones > 0.2 ? 'much' : 'little'
}

const cells = 12

function readTones({ width, height, data }: Grey): { means: Float32Array; tones: Float32Array } {
  const means = new Float32Array(cells * cells)
  const tones = new Float32Array(16)
  const share = 1 / Math.ceil(width / 2) / Math.ceil(height / 2)
  for (let y = 0; y < height; y += 2)
    for (let x = 0; x < width; x += 2) {
      const value = data[y * width + x]!
      means[Math.floor((y * cells) / height) * cells + Math.floor((x * cells) / width)]! += value * share
      tones[value >> 4]! += share
    }
  return { means, tones }
}

/** So many pixels of a grey frame become one where the way of the whole picture is looked for, and so far it goes at most. */
const [coarse, farthest] = [8, 0.22]

/** How far the whole picture goes from one frame to another, as it does where a camera turns; in pixels of the frames. */
export function pictureShift(before: Grey, after: Grey): Speed {
  const [one, other] = [coarsely(before), coarsely(after)]
  const reach = Math.round(farthest * one.width)
  const rough = leastDifference(one, other, { x: 0, y: 0 }, { reach, pace: 1, step: 1 })
  const start = { x: rough.x * coarse, y: rough.y * coarse }
  const { x, y } = leastDifference(before, after, start, { reach: coarse / 2, pace: 2, step: 5 })
  return { x: x * before.zoom, y: y * before.zoom }
}

type Plane = Pick<Grey, 'width' | 'height' | 'data'>

function coarsely({ width, height, data }: Grey): Plane {
  const [columns, rows] = [Math.floor(width / coarse), Math.floor(height / coarse)]
  const means = new Uint8Array(columns * rows)
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      let sum = 0
      for (let part = 0; part < coarse ** 2; part++)
        sum += data[(row * coarse + Math.floor(part / coarse)) * width + column * coarse + (part % coarse)]!
      means[row * columns + column] = sum / coarse ** 2
    }
  return { width: columns, height: rows, data: means }
}

/** The way around a first guess on which two planes differ least. Only every so many pixels are compared. */
function leastDifference(
  before: Plane,
  after: Plane,
  start: Speed,
  { reach, pace, step }: { reach: number; pace: number; step: number },
): Speed {
  const { width, height } = before
  let best = { ...start, value: Number.POSITIVE_INFINITY }
  for (let y = start.y - reach; y <= start.y + reach; y += pace)
    for (let x = start.x - reach; x <= start.x + reach; x += pace) {
      let [sum, count] = [0, 0]
      for (let row = Math.max(0, -y); row < Math.min(height, height - y); row += step)
        for (let column = Math.max(0, -x); column < Math.min(width, width - x); column += step, count++)
          sum += Math.abs(before.data[row * width + column]! - after.data[(row + y) * width + column + x]!)
      // Where nothing tells them apart, the shortest way is the likeliest.
      const value = sum / count + (0.3 * Math.hypot(x, y)) / width
      if (count > 20 && value < best.value) best = { x, y, value }
    }
  return best
}
