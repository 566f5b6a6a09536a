import type { Box } from '@/engine/vision/seen'

interface Place {
  x: number
  y: number
}

/** The connected pieces of a shape that lie under the places, or else nearest to each of them. */
export function pieceAt(inside: Uint8Array, width: number, height: number, places: Place[]): Uint8Array {
  const kept = new Uint8Array(inside.length)
  const rest = inside.slice()
  for (const { x, y } of places) {
    let start = -1
    let nearest = Infinity
    for (let at = 0; at < inside.length; at++) {
      if (!inside[at]) continue
      const away = ((at % width) + 0.5 - x) ** 2 + (Math.floor(at / width) + 0.5 - y) ** 2
      if (away < nearest) [start, nearest] = [at, away]
    }
    if (start >= 0 && rest[start]) for (const at of takenFrom(rest, width, height, start)) kept[at] = 1
  }
  return kept
}

/** The connected pieces of a shape that touch any of the seeds. */
export function piecesOn(inside: Uint8Array, seeds: Uint8Array, width: number, height: number): Uint8Array {
  const kept = new Uint8Array(inside.length)
  const rest = inside.slice()
  for (let start = 0; start < rest.length; start++)
    if (seeds[start] && rest[start]) for (const at of takenFrom(rest, width, height, start)) kept[at] = 1
  return kept
}

/** All connected pieces of a shape. With `corners` places hang together that only touch at a corner, too. */
export function piecesOf(inside: Uint8Array, width: number, height: number, corners = false): number[][] {
  const pieces: number[][] = []
  const rest = inside.slice()
  for (let at = 0; at < rest.length; at++) if (rest[at]) pieces.push(takenFrom(rest, width, height, at, corners))
  return pieces
}

/** What holds all places of a piece. */
export function boxOf(piece: readonly number[], width: number): Box {
  let [left, top, right, bottom] = [Infinity, Infinity, 0, 0]
  for (const at of piece) {
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + 1)
    bottom = Math.max(bottom, y + 1)
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** Without crumbs: every connected piece that has at least a twentieth of the largest one. */
export function mainPieces(inside: Uint8Array, width: number, height: number): Uint8Array {
  const kept = new Uint8Array(inside.length)
  const pieces = piecesOf(inside, width, height)
  const least = pieces.reduce((most, { length }) => Math.max(most, length), 0) / 20
  for (const piece of pieces) if (piece.length >= least) for (const place of piece) kept[place] = 1
  return kept
}

/** The separate pieces of a mask, the largest first; the last one holds all that are left. */
export function largestPieces(
  mask: Uint8ClampedArray,
  width: number,
  height: number,
  most: number,
): Uint8ClampedArray[] {
  const inside = Uint8Array.from(mask, (value) => (value > 127 ? 1 : 0))
  const pieces = piecesOf(inside, width, height).sort((one, other) => other.length - one.length)
  const parts = pieces.length > most ? [...pieces.slice(0, most - 1), pieces.slice(most - 1).flat()] : pieces
  return parts.map((places) => {
    const part = new Uint8ClampedArray(mask.length)
    for (const at of places) part[at] = 255
    return part
  })
}

/** Closes holes of up to `most` pixels; what touches the border of the picture is no hole. */
export function filledHoles(inside: Uint8Array, width: number, height: number, most: number): Uint8Array {
  const outside = inside.map((value) => 1 - value)
  const filled = inside.slice()
  for (const gap of piecesOf(outside, width, height)) {
    const open = gap.some((place) => {
      const x = place % width
      return x === 0 || x === width - 1 || place < width || place >= width * (height - 1)
    })
    if (!open && gap.length <= most) for (const place of gap) filled[place] = 1
  }
  return filled
}

/** Takes a piece out of a shape: every place that can be reached from `start` without leaving it. */
function takenFrom(shape: Uint8Array, width: number, height: number, start: number, corners = false): number[] {
  const found = [start]
  shape[start] = 0
  const visit = (at: number) => {
    if (!shape[at]) return
    shape[at] = 0
    found.push(at)
  }
  for (let index = 0; index < found.length; index++) {
    const at = found[index]!
    const x = at % width
    const [left, right, above, below] = [x > 0, x < width - 1, at >= width, at < width * (height - 1)]
    if (left) visit(at - 1)
    if (right) visit(at + 1)
    if (above) visit(at - width)
    if (below) visit(at + width)
    if (!corners) continue
    if (left && above) visit(at - width - 1)
    if (right && above) visit(at - width + 1)
    if (left && below) visit(at + width - 1)
    if (right && below) visit(at + width + 1)
  }
  return found
}
