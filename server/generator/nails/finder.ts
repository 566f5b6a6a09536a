import type { Hand } from '@server/generator/nails/hands'
import type { Model } from '@/engine/vision/runtime'
import { modelInput, type Region, reduced } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

/** Where a nail may be: half its length, and the way of its tip. */
export interface Guess {
  x: number
  y: number
  long: number
  angle: number
  worth: number
}

const finderSide = 256
const cellsAcross = finderSide / 4

/** Looks at the whole photo in several sizes, and closer at the hands. */
export async function searched(picture: Pixels, hands: Hand[], finder: Model): Promise<Guess[]> {
  const longer = Math.max(picture.width, picture.height)
  const squares: Region[] = []
  for (const size of [2.6, 1.6, 1, 0.6, 0.36].map((share) => share * longer)) {
    const places = (side: number) => {
      const count = size >= side ? 1 : Math.ceil((side - size) / (size * 0.75)) + 1
      return Array.from({ length: count }, (_, at) =>
        count === 1 ? side / 2 : size / 2 + ((side - size) * at) / (count - 1),
      )
    }
    for (const y of places(picture.height))
      for (const x of places(picture.width)) squares.push({ x, y, size, angle: 0 })
  }
  for (const { joints, size } of hands)
    if (size * 3 < longer * 0.4) squares.push({ x: joints[9]!.x, y: joints[9]!.y, size: size * 3.2, angle: 0 })
  const smaller = new Map<number, Pixels>()
  const found: Guess[] = []
  for (const square of squares) {
    // Large photos are reduced first: a window over all of them would skip pixels.
    const side = Math.min(longer, 2 ** Math.ceil(Math.log2((longer * finderSide * 1.5) / square.size)))
    if (!smaller.has(side)) smaller.set(side, reduced(picture, side))
    const scale = Math.min(1, side / longer)
    const region = { x: square.x * scale, y: square.y * scale, size: square.size * scale, angle: 0 }
    const [answer] = await finder(modelInput(smaller.get(side)!, region, finderSide, 0, 1), [
      1,
      finderSide,
      finderSide,
      3,
    ])
    found.push(...spotsOf(answer!, square))
  }
  return found
}

/** Connected cells that look like nail, with their middle, size and mean direction. */
function spotsOf(answer: Float32Array, square: Region): Guess[] {
  const open = new Uint8Array(cellsAcross ** 2)
  for (let at = 0; at < open.length; at++) open[at] = answer[at * 3]! > 0.5 ? 1 : 0
  const spots: Guess[] = []
  for (let first = 0; first < open.length; first++) {
    if (!open[first]) continue
    open[first] = 0
    const cells = [first]
    for (const at of cells) {
      const [column, row] = [at % cellsAcross, Math.floor(at / cellsAcross)]
      for (const [next, inside] of [
        [at - 1, column > 0],
        [at + 1, column < cellsAcross - 1],
        [at - cellsAcross, row > 0],
        [at + cellsAcross, row < cellsAcross - 1],
      ] as const)
        if (inside && open[next]) {
          open[next] = 0
          cells.push(next)
        }
    }
    let [sum, x, y, right, down] = [0, 0, 0, 0, 0]
    for (const at of cells) {
      const share = answer[at * 3]!
      sum += share
      x += share * ((at % cellsAcross) + 0.5)
      y += share * (Math.floor(at / cellsAcross) + 0.5)
      right += share * answer[at * 3 + 1]!
      down += share * answer[at * 3 + 2]!
    }
    const cell = square.size / cellsAcross
    const [column, row] = [x / sum, y / sum]
    const angle = Math.atan2(right, -down)
    let spread = 0
    for (const at of cells) {
      const [across, below] = [(at % cellsAcross) + 0.5 - column, Math.floor(at / cellsAcross) + 0.5 - row]
      const along = across * Math.sin(angle) - below * Math.cos(angle)
      spread += answer[at * 3]! * along * along
    }
    const long = Math.max(Math.sqrt(sum / Math.PI), 2 * Math.sqrt(spread / sum)) + 0.4
    const steady = Math.hypot(right, down) / sum
    // Nails cut by the window's border are whole in another window; tiny and huge ones look better in another size.
    const edge = Math.min(column, row, cellsAcross - column, cellsAcross - row)
    if (long < 1 || long > 8 || edge < Math.min(3, long * 0.9) || steady < 0.3) continue
    spots.push({
      x: square.x + (column - cellsAcross / 2) * cell,
      y: square.y + (row - cellsAcross / 2) * cell,
      long: long * cell,
      angle,
      worth: (sum / cells.length) * steady * (1 - 0.25 * Math.abs(Math.log2(long / 3.2))),
    })
  }
  return spots
}

/** The last two joints of each finger. */
export const ends = [
  [3, 4],
  [7, 8],
  [11, 12],
  [15, 16],
  [19, 20],
] as const

/** The joints say where each fingertip is: the nail's middle lies a little before it, or beyond it on a hand from the side. */
export function tipsOf(hands: Hand[]): Guess[] {
  return hands.flatMap(({ joints, size }) =>
    ends.flatMap(([joint, tip]) => {
      const [from, to] = [joints[joint]!, joints[tip]!]
      const [right, down] = [to.x - from.x, to.y - from.y]
      const length = Math.hypot(right, down)
      if (length < size * 0.1) return []
      const long = Math.max(length, size * 0.2) * 0.27
      return [-0.25, 0.9].map((beyond) => ({
        x: to.x + (right / length) * long * beyond,
        y: to.y + (down / length) * long * beyond,
        long,
        angle: Math.atan2(right, -down),
        worth: 0.2,
      }))
    }),
  )
}
