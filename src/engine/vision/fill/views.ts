import type { Box } from '@/engine/vision/seen'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'

/** A part of a hole that is filled in one go, and the part of the picture that is looked at for it, mostly a square. */
export interface View extends Box {
  /** Which cells belong to it. */
  cells: Uint8Array
}

/** Holes are sorted in cells of so many pixels. */
export interface Cells {
  size: number
  across: number
  down: number
  /** How much of each cell is hole, in pixels. */
  filled: Float32Array
}

/** So much is seen for a hole, in shares of its own size. */
const surroundings = 2
/** The same where little but the hole itself has to be seen. */
const closely = 1.3
/** A view of less would only take more of them. */
const leastSide = 512
/** Of so many small holes each is seen as sharp as the photo is; of more, several are seen together. */
const mostAlone = 4
/** Of long thin holes parts are filled, each at most so much longer than thick: seen as a whole they'd be too fine. */
const mostLength = 5

export function cellsOf(hole: Uint8ClampedArray, width: number, height: number): Cells {
  const size = Math.max(4, Math.round(Math.max(width, height) / 160))
  const [across, down] = [Math.ceil(width / size), Math.ceil(height / size)]
  const filled = new Float32Array(across * down)
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor(y / size) * across
    for (let x = 0; x < width; x++, at++) if (hole[at]) filled[row + Math.floor(x / size)]!++
  }
  return { size, across, down, filled }
}

/** Separate holes one by one, small neighbours together. */
export function viewsOf(cells: Cells, width: number, height: number): View[] {
  const seenFor = ({ width: wide, height: high }: Box) => surroundings * Math.max(wide, high) * cells.size
  const filled = Uint8Array.from(cells.filled, (count) => (count ? 1 : 0))
  const pieces = piecesOf(filled, cells.across, cells.down, true)
  const areFewAndSmall =
    pieces.length <= mostAlone && pieces.every((piece) => seenFor(boxOf(piece, cells.across)) <= leastSide)
  const least = areFewAndSmall ? leastSide : Math.max(leastSide, Math.max(width, height) / 4)
  const sideOf = (box: Box) => Math.max(least, seenFor(box))
  const groups = pieces.flatMap((piece) => partsOf(piece, cells, least / surroundings))
  const boxes = groups.map((group) => boxOf(group, cells.across))
  for (let one = 0; one < groups.length; one++) {
    for (let other = one + 1; other < groups.length; other++) {
      const both = boxOf([...groups[one]!, ...groups[other]!], cells.across)
      if (sideOf(both) > 1.1 * Math.max(sideOf(boxes[one]!), sideOf(boxes[other]!))) continue
      groups[one]!.push(...groups[other]!)
      boxes[one] = both
      groups.splice(other, 1)
      boxes.splice(other, 1)
      // The larger group may now take in those that were too far away before.
      other = one
    }
  }
  return groups.map((group, index) => viewOn(group, sideOf(boxes[index]!), cells, width, height))
}

/** All holes in one go, seen as closely as that allows: both sides of a face are like each other. */
export function closeView(cells: Cells, width: number, height: number): View | null {
  const group = [...cells.filled.keys()].filter((cell) => cells.filled[cell])
  if (!group.length) return null
  const box = boxOf(group, cells.across)
  const side = closely * Math.max(box.width, box.height) * cells.size
  return viewOn(group, Math.max(leastSide, side), cells, width, height)
}

function viewOn(group: number[], length: number, cells: Cells, width: number, height: number): View {
  const box = boxOf(group, cells.across)
  const side = Math.round(length)
  const [wide, high] = [Math.min(side, width), Math.min(side, height)]
  const start = (from: number, length: number, seen: number, whole: number) =>
    Math.round(Math.max(0, Math.min(whole - seen, (from + length / 2) * cells.size - seen / 2)))
  const own = new Uint8Array(cells.filled.length)
  for (const cell of group) own[cell] = 1
  const [x, y] = [start(box.x, box.width, wide, width), start(box.y, box.height, high, height)]
  return { x, y, width: wide, height: high, cells: own }
}

function partsOf(piece: number[], cells: Cells, least: number): number[][] {
  const box = boxOf(piece, cells.across)
  const longer = Math.max(box.width, box.height)
  const thick = piece.reduce((sum, cell) => sum + cells.filled[cell]!, 0) / (longer * cells.size)
  const most = Math.max(least, thick * mostLength) / cells.size
  if (longer <= most) return [piece]
  const step = longer / Math.ceil(longer / most)
  const parts = new Map<string, number[]>()
  for (const cell of piece) {
    const [x, y] = [(cell % cells.across) - box.x, Math.floor(cell / cells.across) - box.y]
    const key = `${Math.floor(x / step)} ${Math.floor(y / step)}`
    parts.set(key, [...(parts.get(key) ?? []), cell])
  }
  return [...parts.values()]
}
