import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Makes a part of the picture longer or shorter; what lies beside it keeps its shape, and the picture its straight lines. */
export interface Stretch {
  readonly along: 'rows' | 'columns'
  /** Where the part begins and ends, in shares of the height, or of the width for columns. */
  readonly from: number
  readonly to: number
  /** By how much of its length, from -50 to 50 percent. */
  readonly amount: number
}

/** The part takes up speed and slows down again over this share of it, so that nobody sees where it begins. */
const ramp = 0.25
const whole = 1 - ramp

/** How much of the growth lies before a place of the part; both from 0 to 1. */
function grown(place: number): number {
  if (place < ramp) return place ** 2 / (2 * ramp) / whole
  if (place > 1 - ramp) return 1 - (1 - place) ** 2 / (2 * ramp) / whole
  return (place - ramp / 2) / whole
}

/** For each line of the result which one it shows, also between two. Whole lines stay whole, and so stay sharp. */
export function stretchedLines(length: number, { from, to, amount }: Omit<Stretch, 'along'>): Float64Array {
  const [first, last] = [Math.round(clamp(from) * length), Math.round(clamp(to) * length)]
  const part = Math.max(1, last - first)
  const growth = Math.round((part * clamp(amount, -50, 50)) / 100)
  return Float64Array.from({ length: length + growth }, (_, line) => {
    if (line < first) return line
    if (line >= first + part + growth) return line - growth
    const wanted = line + 0.5 - first
    let [low, high] = [0, part]
    for (let step = 0; step < 24; step++) {
      const middle = (low + high) / 2
      if (middle + growth * grown(middle / part) < wanted) low = middle
      else high = middle
    }
    return clamp(first + low - 0.5, 0, length - 1)
  })
}

export function stretched(picture: Pixels, stretch: Stretch): Pixels {
  const { width, height, data } = picture
  const rows = stretch.along === 'rows'
  const lines = stretchedLines(rows ? height : width, stretch)
  if (lines.length === (rows ? height : width)) return picture
  const size = rows ? { width, height: lines.length } : { width: lines.length, height }
  const result = new Uint8ClampedArray(size.width * size.height * 4)
  // From one pixel of a line to the next, and from line to line.
  const [alongLine, acrossLines] = rows ? [4, width * 4] : [width * 4, 4]
  const put = (at: number, line: number, place: number) => {
    const low = Math.floor(line)
    const share = line - low
    const one = low * acrossLines + place * alongLine
    const other = share > 0 ? one + acrossLines : one
    const [weight, otherWeight] = [(1 - share) * data[one + 3]!, share * data[other + 3]!]
    const alpha = weight + otherWeight
    if (alpha === 0) return
    for (let channel = 0; channel < 3; channel++)
      result[at + channel] = (data[one + channel]! * weight + data[other + channel]! * otherWeight) / alpha
    result[at + 3] = alpha
  }
  for (let y = 0, at = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++, at += 4) put(at, lines[rows ? y : x]!, rows ? x : y)
  return { ...size, data: result }
}
