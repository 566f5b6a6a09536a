import type { Box } from '@/engine/vision/seen'
import type { Sessions } from '@/engine/vision/trained/session'
import { boxAround, type Shape } from '@/engine/vision/trained/shapes'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** The naming network looks at squares of so many pixels. */
const side = 224
/** Around a thing so much more is looked at, in shares of its size. */
const room = 0.15
const atOnce = 16
/** Of a large part so many places across and down are joined to one. */
const mostReads = 3

/** How surely a part of a picture shows something of the kinds. */
export async function likenessAt(
  picture: Pixels,
  box: Box,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
): Promise<number> {
  const shape = { inside: new Uint8Array(), area: 0, worth: 1 }
  const { width, height } = picture
  const [like] = await likenessOf(picture, width, height, [{ shape, shows: 'all', box }], kinds, sessions)
  return like!
}

/** The same of a shape alone, whatever is behind it. */
export async function likenessAlone(
  picture: Pixels,
  inside: Uint8Array,
  width: number,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
): Promise<number> {
  const view: View = { shape: { inside, area: 0, worth: 1 }, shows: 'thing', box: boxAround(inside, width) }
  const [like] = await likenessOf(picture, width, inside.length / width, [view], kinds, sessions)
  return like!
}

/** How surely a shape shows each of the kinds that the network tells apart, alone as well as with what is around it. */
export async function kindsSeen(
  picture: Pixels,
  inside: Uint8Array,
  width: number,
  sessions: Sessions,
): Promise<Float32Array> {
  const view = { shape: { inside, area: 0, worth: 1 }, box: boxAround(inside, width) }
  const views = (['thing', 'all'] as const).map((shows): View => ({ ...view, shows }))
  const [alone, among] = await sharesOf(picture, width, inside.length / width, views, sessions)
  return alone!.map((share, kind) => (share + among![kind]!) / 2)
}

export interface View {
  shape: Shape
  /** The thing with what is around it, without that, or only what is around it. */
  shows: 'all' | 'thing' | 'rest'
  box: Box
}

/** How surely each view shows something of the kinds, or any one thing at all. */
export async function likenessOf(
  picture: Pixels,
  width: number,
  height: number,
  views: readonly View[],
  kinds: ReadonlySet<number> | null,
  sessions: Sessions,
): Promise<number[]> {
  const shares = await sharesOf(picture, width, height, views, sessions)
  return shares.map((own) => {
    if (!kinds) return Math.max(...own)
    let meant = 0
    for (const kind of kinds) meant += own[kind]!
    return meant
  })
}

/** How surely each view shows each of the kinds; together they are 1. */
async function sharesOf(
  picture: Pixels,
  width: number,
  height: number,
  views: readonly View[],
  sessions: Sessions,
): Promise<Float32Array[]> {
  const names = await sessions('names')
  const found: Float32Array[] = []
  for (let from = 0; from < views.length; from += atOnce) {
    const some = views.slice(from, from + atOnce)
    const data = new Float32Array(some.length * 3 * side * side)
    for (const [index, view] of some.entries())
      drawView(picture, width, height, view, data.subarray(index * 3 * side * side, (index + 1) * 3 * side * side))
    const [answers] = await names({ picture: { data, shape: [some.length, 3, side, side] } })
    const each = answers!.length / some.length
    for (let index = 0; index < some.length; index++) {
      const own = answers!.subarray(index * each, (index + 1) * each)
      const most = own.reduce((one, other) => Math.max(one, other))
      const shares = own.map((value) => Math.exp(value - most))
      const all = sumOf(shares)
      found.push(shares.map((value) => value / all))
    }
  }
  return found
}

/** What is not to be seen is grey. */
function drawView(
  { width: across, height: down, data }: Pixels,
  width: number,
  height: number,
  { shape: { inside }, shows, box }: View,
  target: Float32Array,
): void {
  const scale = across / width
  const size = Math.max(box.width, box.height) * scale * (1 + room)
  const [left, top] = [(box.x + box.width / 2) * scale - size / 2, (box.y + box.height / 2) * scale - size / 2]
  const step = size / side
  // A small thing is enlarged, of a large one several places are joined.
  const reads = Math.min(mostReads, Math.max(1, Math.round(step)))
  const [isAll, shown] = [shows === 'all', shows === 'thing' ? 1 : 0]
  const all = 128 * reads * reads
  for (let row = 0, at = 0; row < side; row++)
    for (let column = 0; column < side; column++, at++) {
      let [red, green, blue] = [0, 0, 0]
      for (let high = 0.5; high < reads; high++) {
        const y = Math.floor(top + (row + high / reads) * step)
        if (y < 0 || y >= down) continue
        const line = Math.min(height - 1, Math.floor(y / scale)) * width
        for (let wide = 0.5; wide < reads; wide++) {
          const x = Math.floor(left + (column + wide / reads) * step)
          if (x < 0 || x >= across) continue
          if (!isAll && inside[line + Math.min(width - 1, Math.floor(x / scale))] !== shown) continue
          const from = (y * across + x) * 4
          red += data[from]! - 127
          green += data[from + 1]! - 127
          blue += data[from + 2]! - 127
        }
      }
      target[at] = red / all
      target[at + side * side] = green / all
      target[at + 2 * side * side] = blue / all
    }
}
