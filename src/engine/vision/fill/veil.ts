import type { MarkedPart } from '@/engine/vision/fill/material'
import { reduced } from '@/engine/vision/sampling'
import { stretched, stretchedRows, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** Writing that lets the photo through, in white or black. */
export interface Veil {
  /** How much of the writing's own colour each pixel under it has. */
  share: number
  white: boolean
  /** 1 in the letters. */
  letters: MarkedPart
  /** Their soft edges, where nobody can tell how much they cover. */
  rim: MarkedPart
}

/** Letters are looked for in copies of these sizes: the smaller one has less noise. */
const sides = [1200, 900]
/** Their edges are so wide there. */
const rim = 2
/** Both sides of an edge are compared so many pixels apart. */
const apart = 3
/** They are even themselves up to this, and differ by at least that. */
const [even, edge] = [14, 14]
/** Shares are counted in so many steps. */
const steps = 50
/** Between these the photo can be seen, and be won back. */
const [faintest, densest] = [0.25, 0.8]
/** Edges of writing are so many times more than those of the photo that are a little weaker. */
const risen = 1.5
/** So many of all edges have to show the same share. */
const leastAgreeing = 0.0025
/** Without the veil a letter's edge is gone, or at least so much fainter. */
const fainter = 0.9
/** Shares of one edge lie so close together. */
const spread = 0.045
/** Letters take up at least so much of the marks. */
const leastLetters = 0.03
/** A dot on an i has more pixels than this. */
const leastPiece = 12

/** Finds translucent writing in a mark: at all its edges the photo becomes lighter, or darker, by the same share. */
export function veilIn(picture: Pixels, marked: MarkedPart): Veil | null {
  for (const side of sides) {
    const veil = veilAt(picture, marked, side)
    if (veil) return veil
  }
  return null
}

function veilAt(picture: Pixels, marked: MarkedPart, side: number): Veil | null {
  const { width, height, data } = reduced(picture, side)
  const values = stretched(marked.values, marked.width, marked.height, width, height)
  const both = [true, false].map((white) => ({ white, ...sharedStep(data, values, width, height, white) }))
  const found = both[0]!.agreeing > both[1]!.agreeing ? both[0]! : both[1]!
  // White letters on an even ground also look like a darker ground.
  if (found.share > densest || found.agreeing < Math.max(leastAgreeing, ...both.map(({ solid }) => solid))) return null
  const letters = lettersOf(data, values, width, height, found)
  if (sumOf(letters) < leastLetters * sumOf(values)) return null
  const near = windowMeans(letters, width, height, rim)
  return {
    ...found,
    letters: { width, height, values: letters },
    rim: { width, height, values: near.map((value) => (value > 0.01 && value < 0.99 ? 1 : 0)) },
  }
}

/** The photo as it was under the letters. */
export function unveiled(picture: Pixels, { share, white, letters }: Veil): Pixels {
  const { width, height } = picture
  const data = new Uint8ClampedArray(picture.data)
  stretchedRows(letters.values, letters.width, letters.height, width, height, (row, y) => {
    for (let x = 0, at = y * width * 4; x < width; x++, at += 4) {
      if (row[x]! < 0.5) continue
      for (let channel = 0; channel < 3; channel++)
        data[at + channel] = (data[at + channel]! - (white ? 255 * share : 0)) / (1 - share)
    }
  })
  return { width, height, data }
}

interface Step {
  share: number
  white: boolean
}

/** By which share of white or black one place differs from another; below 0 when it doesn't in all colours alike. */
function shareBetween(data: Uint8ClampedArray, outside: number, inside: number, white: boolean): number {
  let [least, most] = [1, 0]
  for (let channel = 0; channel < 3; channel++) {
    const [from, to] = [data[outside * 4 + channel]!, data[inside * 4 + channel]!]
    const room = white ? 255 - from : from
    // Where there is hardly any room the share can't be told.
    if (room < 50) continue
    const share = (white ? to - from : from - to) / room
    least = Math.min(least, share)
    most = Math.max(most, share)
  }
  return most >= least && most - least < 2 * spread && least > 0 ? (least + most) / 2 : -1
}

function differ(data: Uint8ClampedArray, one: number, other: number): number {
  let most = 0
  for (let channel = 0; channel < 3; channel++)
    most = Math.max(most, Math.abs(data[one * 4 + channel]! - data[other * 4 + channel]!))
  return most
}

function eachEdge(
  data: Uint8ClampedArray,
  marked: Float32Array,
  width: number,
  height: number,
  visit: (one: number, other: number) => void,
): void {
  for (let y = 1; y < height - apart - 1; y++) {
    for (let x = 1, at = y * width + 1; x < width - apart - 1; x++, at++) {
      if (marked[at]! < 0.3) continue
      for (const way of [1, width]) {
        const other = at + way * apart
        if (
          differ(data, at, other) < edge ||
          differ(data, at, at - way) > even ||
          differ(data, other, other + way) > even
        )
          continue
        visit(at, other)
      }
    }
  }
}

function sharedStep(data: Uint8ClampedArray, marked: Float32Array, width: number, height: number, white: boolean) {
  const shares: number[] = []
  let edges = 0
  eachEdge(data, marked, width, height, (one, other) => {
    edges++
    const share = Math.max(shareBetween(data, one, other, white), shareBetween(data, other, one, white))
    if (share > 0) shares.push(share)
  })
  const counts = new Float32Array(steps + 1)
  for (const share of shares) counts[Math.round(share * steps)]!++
  const near = counts.map((count, at) => (counts[at - 1] ?? 0) + count + (counts[at + 1] ?? 0))
  // Of the photo's own edges there are ever fewer, the stronger they are: whatever rises again after that is writing.
  let valley = Infinity
  const standing = near.map((count, at) => {
    if (at > 2) valley = Math.min(valley, count)
    return near[at - 2]! > count ? 0 : count - risen * valley
  })
  let best = Math.round(faintest * steps)
  for (let at = best; at <= densest * steps; at++) if (standing[at]! > standing[best]!) best = at
  const close = shares.filter((share) => Math.abs(share * steps - best) < 2).sort((one, other) => one - other)
  return {
    share: close[close.length >> 1] ?? 0,
    agreeing: standing[best]! / Math.max(1, edges),
    solid: near[steps]! / Math.max(1, edges),
  }
}

function lettersOf(
  data: Uint8ClampedArray,
  marked: Float32Array,
  width: number,
  height: number,
  { share, white }: Step,
): Float32Array {
  const votes = new Int16Array(marked.length)
  const isStep = (outside: number, inside: number) =>
    Math.abs(shareBetween(data, outside, inside, white) - share) < spread
  eachEdge(data, marked, width, height, (one, other) => {
    const [rising, falling] = [isStep(one, other), isStep(other, one)]
    if (rising === falling) return
    votes[one]! += rising ? -1 : 1
    votes[other]! += rising ? 1 : -1
  })
  const canBe = (at: number) =>
    [0, 1, 2].every((channel) => {
      const value = data[at * 4 + channel]!
      return white ? value > 255 * share - 10 : value < 255 * (1 - share) + 10
    })
  // From both sides of the edges all other places are reached, those of the most similar colour first.
  const inside = new Int8Array(marked.length)
  const waiting: number[][] = Array.from({ length: 64 }, () => [])
  const settle = (at: number, side: number) => {
    inside[at] = side > 0 && canBe(at) ? 1 : -1
    for (const next of [at - 1, at + 1, at - width, at + width]) {
      if (next < 0 || next >= marked.length || inside[next]) continue
      waiting[Math.min(63, differ(data, at, next))]!.push(next, inside[at]!)
    }
  }
  for (let at = 0; at < marked.length; at++) if (marked[at]! < 0.3) inside[at] = -1
  for (let at = 0; at < marked.length; at++) if (!inside[at] && votes[at]) settle(at, votes[at]!)
  for (let level = 0; level < waiting.length; ) {
    const side = waiting[level]!.pop()
    if (side === undefined) {
      level++
      continue
    }
    const at = waiting[level]!.pop()!
    if (inside[at]) continue
    settle(at, side)
    level = 0
  }
  const smooth = windowMeans(
    Float32Array.from(inside, (side) => (side > 0 ? 1 : 0)),
    width,
    height,
    1,
  )
  const letters = Uint8Array.from(smooth, (value) => (value > 0.5 ? 1 : 0))
  return vanishing(letters, width, data, { share, white })
}

/** The pieces that stand out less without the veil. */
function vanishing(letters: Uint8Array, width: number, data: Uint8ClampedArray, { share, white }: Step): Float32Array {
  const left = letters.slice()
  const result = new Float32Array(letters.length)
  for (let start = 0; start < left.length; start++) {
    if (!left[start]) continue
    const piece = [start]
    left[start] = 0
    let [before, after] = [0, 0]
    for (let index = 0; index < piece.length; index++) {
      const at = piece[index]!
      for (const way of [1, -1, width, -width]) {
        const next = at + way
        if (letters[next] === 0) {
          // Nothing can be told at the border of the picture.
          for (let channel = 0; channel < 3 && data[(next + way) * 4] !== undefined; channel++) {
            const [outside, inside] = [data[(next + way) * 4 + channel]!, data[(at - way) * 4 + channel]!]
            before += Math.abs(outside - inside)
            after += Math.abs(outside - (inside - (white ? 255 * share : 0)) / (1 - share))
          }
        } else if (left[next]) {
          left[next] = 0
          piece.push(next)
        }
      }
    }
    if (piece.length > leastPiece && after < fainter * before) for (const at of piece) result[at] = 1
  }
  return result
}
