import { fillHole } from '@/engine/vision/fill/fill'
import type { Surface } from '@/engine/vision/fill/ground'
import type { Random } from '@/engine/vision/fill/shifts'
import type { Box } from '@/engine/vision/models'
import { reduced } from '@/engine/vision/sampling'
import { stretched, stretchedRows, windowMeans } from '@/engine/vision/trained/colourFit'
import { matted } from '@/engine/vision/trained/matting'
import type { Pixels } from '@/platform/codec'

/** What is marked, in the shape of the picture: from 0 to 1. */
export interface MarkedPart {
  width: number
  height: number
  values: Float32Array
}

/** Soft marks end in values that mean nothing. */
const leastMark = 0.3
/** Marks end short of a thing's soft edge: so much is taken away around them, in shares of the longer side. */
const rim = 0.003
/** And so much more around large things, in shares of their own size: hair stands off, and shadows begin there. */
const widerRim = 0.025
/** Over so much the filled part fades into the photo. */
const fade = 0.0015

const surfaceOf = ({ width, height, data }: Pixels): Surface => ({
  width,
  height,
  planes: [data, data.subarray(1), data.subarray(2)],
  step: 4,
  most: 255,
})

/** The same picture always gives the same result. */
function randomNumbers(): Random {
  let state = 1
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/**
 * The picture without what is marked, filled as the rest goes on. Nothing comes from where `avoid` is above 127: people beside
 * the gap would come back in it.
 */
export function erased(picture: Pixels, marked: MarkedPart, avoid?: Uint8ClampedArray): Pixels {
  const { width, height, data } = picture
  const result: Pixels = { width, height, data: data.slice() }
  const gap = gapOf(marked, picture)
  if (!gap) return result
  const { part, shares } = gap
  const hole = new Uint8Array(width * height)
  for (let y = 0, from = 0; y < part.height; y++)
    for (let x = 0, at = (part.y + y) * width + part.x; x < part.width; x++, at++, from++)
      if (shares[from]!) hole[at] = 1
  fillHole(surfaceOf(result), hole, randomNumbers(), { avoid: avoid && closedBy(avoid, hole) })
  for (let y = 0, from = 0; y < part.height; y++) {
    for (let x = 0, at = ((part.y + y) * width + part.x) * 4; x < part.width; x++, at += 4, from++) {
      const share = shares[from]!
      if (share === 0 || share === 255) continue
      for (let value = at; value < at + 3; value++)
        result.data[value] = data[value]! + ((result.data[value]! - data[value]!) * share) / 255
    }
  }
  return result
}

function closedBy(avoid: Uint8ClampedArray, hole: Uint8Array): Uint8Array {
  const closed = new Uint8Array(hole.length)
  for (let at = 0; at < hole.length; at++) if (avoid[at]! > 127 && !hole[at]) closed[at] = 1
  return closed
}

/** The marked part with its rim: a part of the picture, and how much of each of its pixels is filled, from 0 to 255. */
function gapOf(
  { width, height, values }: MarkedPart,
  picture: Pixels,
): { part: Box; shares: Uint8ClampedArray } | null {
  let [left, top, right, bottom, count] = [width, height, 0, 0, 0]
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (values[at]! <= leastMark) continue
      count++
      if (x < left) left = x
      if (x >= right) right = x + 1
      if (y < top) top = y
      bottom = y + 1
    }
  }
  if (!count) return null
  const longer = Math.max(width, height)
  const reach = Math.max(1, Math.round((rim * longer + widerRim * Math.sqrt(count)) / 1.5))
  const edge = Math.max(1, Math.round(fade * longer))
  const room = 2 * reach + edge + 1
  ;[left, top] = [Math.max(0, left - room), Math.max(0, top - room)]
  const across = Math.min(width, right + room) - left
  const down = Math.min(height, bottom + room) - top
  const hard = new Float32Array(across * down)
  for (let y = 0, at = 0; y < down; y++)
    for (let x = 0; x < across; x++, at++) if (values[(top + y) * width + left + x]! > leastMark) hard[at] = 1
  const grown = windowMeans(windowMeans(hard, across, down, reach), across, down, reach)
  const soft = grown.map((value) => (value > 0.08 ? 1 : 0))
  const faded = windowMeans(soft, across, down, edge)

  const [scaleX, scaleY] = [picture.width / width, picture.height / height]
  const [x, y] = [Math.round(left * scaleX), Math.round(top * scaleY)]
  const part = {
    x,
    y,
    width: Math.min(picture.width, Math.round((left + across) * scaleX)) - x,
    height: Math.min(picture.height, Math.round((top + down) * scaleY)) - y,
  }
  const shares = new Uint8ClampedArray(part.width * part.height)
  stretchedRows(faded, across, down, part.width, part.height, (row, line) => {
    for (let x = 0, at = line * part.width; x < part.width; x++, at++) shares[at] = row[x]! * 382
  })
  return { part, shares }
}

/** Loose hair is matted on a copy of this size. */
const hairSide = 1000

/** Marks on a person with the hair that stands off. `reach` is how far it does, in shares of the longer side. */
export async function withHair(
  picture: Pixels,
  { width, height, values }: MarkedPart,
  reach: number,
  breathe?: () => Promise<void>,
): Promise<MarkedPart> {
  const small = reduced(picture, hairSide)
  const marked = stretched(values, width, height, small.width, small.height)
  const mask = Uint8ClampedArray.from(marked, (value) => value * 255)
  const fine = await matted(small, mask, reach * Math.max(small.width, small.height), breathe)
  return { ...small, values: marked.map((value, at) => Math.max(value, fine[at]! / 100)) }
}
