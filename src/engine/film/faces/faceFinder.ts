import { merged, type Place, type Seen } from '@/engine/film/faces/faceLooks'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

const side = 192
const cells = 48

/** A square of the picture for the finder; what lies outside is black. Each new pixel is the mean of those it covers. */
function squareInput(picture: Pixels, { x, y, size }: Place): Float32Array {
  const input = new Float32Array(side * side * 3).fill(-1)
  const zoom = side / size
  const [left, top] = [x - size / 2, y - size / 2]
  const span = (from: number, length: number) => {
    const start = Math.max(0, Math.round(from))
    return [start, Math.min(length, Math.round(from + size)) - start] as const
  }
  const [[across, width], [down, height]] = [span(left, picture.width), span(top, picture.height)]
  const [columns, rows] = [Math.round(width * zoom), Math.round(height * zoom)]
  if (columns < 1 || rows < 1) return input
  const small = resized(picture, columns, rows, { x: across, y: down, width, height })
  const [toX, toY] = [Math.round((across - left) * zoom), Math.round((down - top) * zoom)]
  for (let row = 0; row < Math.min(rows, side - toY); row++)
    for (let column = 0; column < Math.min(columns, side - toX); column++) {
      const [from, to] = [(row * columns + column) * 4, ((row + toY) * side + column + toX) * 3]
      for (let channel = 0; channel < 3; channel++) input[to + channel] = small.data[from + channel]! / 127.5 - 1
    }
  return input
}

/** The faces in a square of the picture: those that take 3 to 50 % of its side. */
export async function facesIn(picture: Pixels, square: Place, finder: Model, least: number): Promise<Seen[]> {
  const answers = await finder(squareInput(picture, square), [1, side, side, 3])
  const [scores, places] = [1, 16].map((each) => answers.find(({ length }) => length === cells * cells * each)!)
  const found: Seen[] = []
  for (const [index, value] of scores!.entries()) {
    const score = 1 / (1 + Math.exp(-value))
    if (score < least) continue
    const share = (offset: number, cell: number) => places![index * 16 + offset]! / side + (cell + 0.5) / cells - 0.5
    const point = (offset: number) => ({
      x: square.x + share(offset, index % cells) * square.size,
      y: square.y + share(offset + 1, Math.floor(index / cells)) * square.size,
    })
    const [eye, otherEye, mouth] = [point(4), point(6), point(10)]
    // From the eyes down to the mouth: this line stays upright in a profile, where the one through the eyes doesn't.
    const angle = Math.atan2((eye.x + otherEye.x) / 2 - mouth.x, mouth.y - (eye.y + otherEye.y) / 2)
    const size = (Math.max(places![index * 16 + 2]!, places![index * 16 + 3]!) / side) * square.size
    found.push({ ...point(0), size, angle, score })
  }
  return merged(found)
}

/** Half a face at the edge of the picture is found where something black follows. */
const margin = 0.06

/** Squares of one size that cover a picture and a margin around it, each overlapping the next by a fifth or more. */
function squaresOf({ width, height }: Pixels, share: number): Place[] {
  const longer = Math.max(width, height)
  const size = longer * share
  const along = (length: number) => {
    const room = length + 2 * margin * longer
    const steps = Math.max(0, Math.ceil((room - size) / (size * 0.8) - 0.05))
    const start = steps ? size / 2 - margin * longer : length / 2
    return Array.from({ length: steps + 1 }, (_, at) => start + (steps ? (at * (room - size)) / steps : 0))
  }
  return along(height).flatMap((y) => along(width).map((x) => ({ x, y, size })))
}

/** Small faces are looked for in squares of this share; only what is smaller than the second one counts there. */
const [closeShare, smallFace] = [0.35, 0.035]
/** One of these squares is looked at on each frame, in turn; where a face was, for so many frames more. */
const staying = 14

/** Finds every face of the frames of a film, also faint ones. */
export class FaceSearch {
  /** Until when the squares with small faces are looked at on every frame. */
  readonly #until = new Map<number, number>()

  constructor(
    readonly finder: Model,
    readonly least: number,
  ) {}

  /** In a scene that is new, small faces are looked for everywhere at once. */
  async find(picture: Pixels, frame: number, isNew: boolean): Promise<Seen[]> {
    const longer = Math.max(picture.width, picture.height)
    const middle = Math.min(1, Math.min(picture.width, picture.height) / longer + 2 * margin)
    // The closer look at a face tells better where it is.
    const levels = [await this.#findSmall(picture, frame, isNew)]
    for (const share of [Math.min(0.7, middle), 1 + 2 * margin])
      levels.push(await this.#look(picture, squaresOf(picture, share)))
    const all: Seen[] = []
    for (const seen of levels.flatMap(merged)) {
      const known = all.findIndex((one) => isSame(one, seen))
      if (known < 0) all.push(seen)
      else if (seen.score > all[known]!.score + 0.3) all[known] = seen
      else if (seen.score > all[known]!.score) all[known] = { ...all[known]!, score: seen.score }
    }
    return all.filter((one) => !all.some((other) => isPartOf(one, other)))
  }

  async #look(picture: Pixels, squares: readonly Place[]): Promise<Seen[]> {
    const found: Seen[] = []
    for (const square of squares) {
      const seen = await facesIn(picture, square, this.finder, this.least)
      found.push(...seen.filter((one) => !isCutBy(one, square, picture)))
    }
    return found
  }

  async #findSmall(picture: Pixels, frame: number, isNew: boolean): Promise<Seen[]> {
    const squares = squaresOf(picture, closeShare)
    const warm = [...this.#until].flatMap(([at, until]) => (until > frame ? at : []))
    const found: Seen[] = []
    for (const at of isNew ? squares.keys() : new Set([frame % squares.length, ...warm])) {
      const seen = await this.#look(picture, [squares[at]!])
      const small = seen.filter(({ size }) => size < smallFace * Math.max(picture.width, picture.height))
      if (small.some(({ score }) => score > 0.4)) this.#until.set(at, frame + staying)
      found.push(...small)
    }
    return found
  }
}

const isSame = (one: Seen, other: Seen): boolean =>
  Math.hypot(one.x - other.x, one.y - other.y) < 0.75 * Math.max(one.size, other.size) &&
  Math.abs(Math.log(one.size / other.size)) < 0.8

/** Right beside a clear face, a faint one is its hair or its neck. */
const isPartOf = (one: Seen, other: Seen): boolean =>
  other.score > one.score + 0.2 && Math.hypot(one.x - other.x, one.y - other.y) < 1.1 * Math.max(one.size, other.size)

/** What is cut by the edge of a square lies whole in the next one, unless the picture ends there, too. */
function isCutBy({ x, y, size }: Place, square: Place, { width, height }: Pixels): boolean {
  const isOver = (at: number, middle: number, length: number) => {
    const [from, to] = [middle - square.size / 2, middle + square.size / 2]
    return (from > 0 && at - size / 2 < from) || (to < length && at + size / 2 > to)
  }
  return isOver(x, square.x, width) || isOver(y, square.y, height)
}
