import { area, cell, columns, placeOf, read, rows, skull, skullReach } from '@server/generator/heads/cells'
import type { Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

interface Fall {
  isCurly: boolean
  /** Short curls stand around the head like a ball. */
  isRound: boolean
  /** Where its tips are; null for short hair, which hangs nowhere. */
  tips: number | null
  noise: (x: number, y: number) => number
}

/** From the crown to the temple there are as many directions; further down each line lies half a centimetre lower. */
const around = 24
const down = 0.5
const lines = around + Math.ceil((skull.y - area.low) / down)

/** On which line a place beside or above the head lies, and how far out. */
const lineAt = (x: number, y: number): [line: number, away: number] =>
  y > skull.y
    ? [(Math.atan2(Math.abs(x), y - skull.y) / (Math.PI / 2)) * around, Math.hypot(x, y - skull.y)]
    : [around + (skull.y - y) / down, Math.abs(x)]

/** How far hair reaches out without a gap along each line; null where none begins at the head. */
function reachesOf(cover: Values, side: number): (number | null)[] {
  return Array.from({ length: lines }, (_, line) => {
    const turn = (Math.min(line, around) / around) * (Math.PI / 2)
    const low = skull.y - Math.max(0, line - around) * down
    const isHair = (away: number) => read(cover, Math.sin(turn) * away * side, low + Math.cos(turn) * away) > 0.5
    const skin = line > around ? 8 : skullReach(turn)
    let [reach, gap] = [0, 0]
    for (let away = skin - 1.4; away < 20 && gap < (reach ? 0.8 : 2.2); away += cell / 2) {
      if (isHair(away)) [reach, gap] = [away, 0]
      else gap += cell / 2
    }
    return reach || null
  })
}

/**
 * Friends know hair by one simple outline, alike on both sides. Single locks, gaps, corners, and what wind, hands and
 * neighbours make of it are the photo's.
 */
export function simplyOutlined(cover: Values, { isCurly, isRound, tips, noise }: Fall): void {
  const sides = [reachesOf(cover, -1), reachesOf(cover, 1)]
  const near = 8
  const within = (line: number, by: number) =>
    Array.from({ length: 2 * by + 1 }, (_, index) => clamp(Math.abs(line + index - by), 0, lines - 1))
  const usual = sides[0]!.map((_, line) => {
    const seen = within(line, near).flatMap((at) => sides.map((side) => side[at]!).filter((reach) => reach !== null))
    return seen.toSorted((one, other) => one - other)[seen.length >> 1] ?? 0
  })
  const skin = (line: number) => skullReach((line / around) * (Math.PI / 2))
  // Smooth hair lies on the head like one thick cloth, curls stand off it as they are seen to.
  const stands = usual.slice(0, around + 1).map((reach, line) => reach - skin(line))
  const thick = clamp(stands.toSorted((one, other) => one - other)[around >> 1]!, 0.5, 2.2)
  const most = isCurly ? 15 : 10.4
  const known = usual.map((reach, line) => {
    if (isRound && line > around) return Math.sqrt(Math.max(0, usual[around]! ** 2 - ((line - around) * down) ** 2))
    if (line <= around) return isCurly || !reach ? reach : skin(line) + thick
    // What hangs lies close to the cheeks.
    return tips === null ? Math.min(reach, most) : clamp(reach, 9.5, most)
  })
  const reaches = known.map((_, line) => {
    const some = within(line, near >> 1).map((at) => known[at]!)
    return sumOf(some) / some.length
  })
  const soft = blurred(blurred(cover, columns, rows, 2), columns, rows, 2)
  for (let at = 0; at < cover.length; at++) {
    const [x, y] = placeOf(at)
    const side = Math.abs(x)
    const [line, away] = lineAt(x, y)
    const from = Math.min(lines - 2, line | 0)
    const reach = mix(reaches[from]!, reaches[from + 1]!, line - from)
    const inside = smoothStep(away, reach + 0.25, reach - 0.25)
    const free = smoothStep(Math.hypot(x / skull.wide, (y - skull.y) / skull.tall), 0.95, 1.05)
    const above = free * smoothStep(y, skull.y - 2, skull.y)
    const end = (tips ?? -99) + 1.4 * noise(side * 1.3, 3) + 0.55 * (Math.max(side, 5.6) - 8.2) ** 2
    const ended = smoothStep(y, end, end + 0.6)
    // Below the chin it hangs straight down, however it lies on the chest in the photo.
    const hangs = smoothStep(side - 5.6, 0, 0.7)
    const beside = hangs * smoothStep(y, 6, 5)
    // The face keeps the edge that the photo shows, without single locks.
    const own = smoothStep(soft[at]!, 0.42, 0.58) * mix(1, hangs, smoothStep(y, -5.5, -8.5))
    cover[at] = inside * ended * Math.max(above, tips === null ? 0 : beside, own)
  }
}
