import type { Scene } from '@/engine/vision/fill/material'
import { softMeans } from '@/engine/vision/trained/colourFit'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** A lamp, a pole or a sign is at most twice so wide, in shares of the longer side. */
const halfWide = 1 / 20
/** It differs from what is left and right of it by so many steps in colour, where all else differs by less than this. */
const [outstanding, calm] = [28, 11]
/** So much around it is ground: in leaves and rubble everything stands out. */
const mostlyGround = 0.5
/** Crumbs are no things: from end to end, in shares of the longer side. */
const shortest = 0.07
/** A pole is no wider than this, in shares of the longer side, and may be lost from sight for fewer rows than this. */
const [poleWidth, gap] = [1 / 50, 4]
/** So many pixels beside it there is what it stands before. */
const aside = 3
/** What lies so near to the hole, in pixels, may go on in it. */
const beside = 2

/** What stands alone before calm ground, such as a lamp before the sky: each thing as the places that it takes up. */
export function thingsAlone({ width, height, colours, known, wanted }: Scene): number[][] {
  const longer = Math.max(width, height)
  const reach = Math.max(3, Math.round(halfWide * longer))
  /** The most around each place, or the least with a sign of -1. */
  const extreme = (values: Float32Array, sign: 1 | -1) =>
    values.map((value, at) => {
      const [first, last] = [at - Math.min(reach, at % width), at + Math.min(reach, width - 1 - (at % width))]
      let result = sign * value
      for (let other = first; other <= last; other++) if (sign * values[other]! > result) result = sign * values[other]!
      return sign * result
    })
  const [darker, lighter] = [new Float32Array(known.length), new Float32Array(known.length)]
  for (const c of [0, 1, 2]) {
    const plane = Float32Array.from(known, (_, at) => colours[at * 3 + c]!)
    const [closed, opened] = [extreme(extreme(plane, 1), -1), extreme(extreme(plane, -1), 1)]
    for (let at = 0; at < plane.length; at++) {
      darker[at] = Math.max(darker[at]!, closed[at]! - plane[at]!)
      lighter[at] = Math.max(lighter[at]!, plane[at]! - opened[at]!)
    }
  }
  const away = darker.map((value, at) => Math.max(value, lighter[at]!))
  const ground = known.map((value, at) => (value && away[at]! < outstanding ? 1 : 0))
  const [sum, count] = [away.map((value, at) => value * ground[at]!), Float32Array.from(ground)].map((plane) =>
    softMeans(plane, width, height, reach),
  ) as [Float32Array, Float32Array]
  const isCalm = (at: number) => count[at]! > mostlyGround && sum[at]! < calm * count[at]!
  const stands = known.map((value, at) => (value && away[at]! > outstanding && isCalm(at) ? 1 : 0))
  const near = softMeans(Float32Array.from(wanted), width, height, beside)
  /** A pole goes on down before whatever is there: each row of it lies under the one above and is hardly wider. */
  const withPole = (piece: number[]) => {
    const columns = new Map<number, number>()
    for (const at of piece) columns.set(at % width, (columns.get(at % width) ?? 0) + 1)
    const [middle] = [...columns].reduce((one, other) => (other[1] > one[1] ? other : one))
    const post = piece.filter((at) => at % width === middle).sort((one, other) => other - one)
    const lowest = post.slice(0, Math.ceil(post.length / 2))
    const colour = [0, 1, 2].map((c) => sumOf(lowest.map((at) => colours[at * 3 + c]!)) / lowest.length)
    const most = poleWidth * longer
    let row = lowest.slice(0, 1)
    const isOfPole = (at: number) =>
      away[at]! > outstanding && colour.every((value, c) => Math.abs(colours[at * 3 + c]! - value) < outstanding)
    const pole: number[] = []
    for (let missed = 0; row.length && row.length <= most && missed < gap; ) {
      const below = row.map((at) => at + width)
      const [first, last] = [below[0]!, below.at(-1)!]
      if (last >= known.length) break
      const next: number[] = []
      for (let at = first - 1; at <= last + 1; at++) if (known[at] && isOfPole(at)) next.push(at)
      const isPole = next.length > 0 && next.length <= row.length + 2 && next.length <= most
      missed = isPole ? 0 : missed + 1
      row = isPole ? next : below
      pole.push(...row)
    }
    return [...piece, ...pole]
  }
  /** A bit of wall between a lamp and a picture has another one on each side. */
  const isBeforeOne = (piece: number[]) => {
    const rows = new Map<number, [number, number]>()
    for (const at of piece) {
      const [first, last] = rows.get(Math.floor(at / width)) ?? [at, at]
      rows.set(Math.floor(at / width), [Math.min(first, at), Math.max(last, at)])
    }
    const sides = [...rows].flatMap(([y, [first, last]]) => {
      const [left, right] = [first - aside, last + aside]
      return left >= y * width && right < (y + 1) * width ? [{ left, right }] : []
    })
    const differs = ({ left, right }: { left: number; right: number }) =>
      Math.max(...[0, 1, 2].map((c) => Math.abs(colours[left * 3 + c]! - colours[right * 3 + c]!)))
    return sides.filter((side) => differs(side) < 2 * outstanding).length > rows.size / 3
  }
  // The sky between two poles would join them.
  const [dark, light] = [true, false].map((isDark) =>
    stands.map((value, at) => (darker[at]! >= lighter[at]! === isDark ? value : 0)),
  ) as [Uint8Array, Uint8Array]
  return [dark, light]
    .flatMap((part) => piecesOf(part, width, height, true))
    .filter((piece) => {
      const box = boxOf(piece, width)
      return Math.hypot(box.width, box.height) > shortest * longer && isBeforeOne(piece)
    })
    .map(withPole)
    .filter((piece) => piece.every((at) => !near[at]))
}
