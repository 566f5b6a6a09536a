import { look } from '@server/generator/characters/growth'
import type { OwnHair } from '@server/generator/characters/ownHair'
import type { Sculpture } from '@server/generator/heads/sculpture'
import type { Values } from '@server/generator/pixels/picture'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/* What grows on a head, laid out in cells that are seen from the front, in centimetres of the sculpted head. */

export const cell = 0.25
export const area = { left: -17, top: 22, low: -21 }
export const columns = Math.round((-2 * area.left) / cell) + 1
export const rows = Math.round((area.top - area.low) / cell) + 1

export const placeOf = (at: number): [x: number, y: number] => [
  area.left + (at % columns) * cell,
  area.top - Math.floor(at / columns) * cell,
]

export const cellAt = (x: number, y: number): number =>
  Math.round(clamp((area.top - y) / cell, 1, rows - 2)) * columns +
  Math.round(clamp((x - area.left) / cell, 1, columns - 2))

/** The value at a place, between its cells. */
export function read(plane: Values, x: number, y: number): number {
  const [across, down] = [
    clamp((x - area.left) / cell, 0, columns - 1.01),
    clamp((area.top - y) / cell, 0, rows - 1.01),
  ]
  const [left, up] = [across | 0, down | 0]
  const at = up * columns + left
  const [a, b] = [across - left, down - up]
  return mix(mix(plane[at]!, plane[at + 1]!, a), mix(plane[at + columns]!, plane[at + columns + 1]!, a), b)
}

/** The way from each cell to the next one that `isThere`, up to 9 centimetres. */
export function distanceTo(isThere: (at: number) => boolean): Values {
  const away = new Float32Array(columns * rows).fill(9 / cell)
  for (let at = 0; at < away.length; at++) if (isThere(at)) away[at] = 0
  const near = [
    [-1, 1],
    [-columns, 1],
    [-columns - 1, Math.SQRT2],
    [-columns + 1, Math.SQRT2],
  ] as const
  for (const way of [1, -1])
    for (let step = 0; step < away.length; step++) {
      const at = way > 0 ? step : away.length - 1 - step
      for (const [offset, long] of near) away[at] = Math.min(away[at]!, (away[at + offset * way] ?? 99) + long)
    }
  return away.map((value) => value * cell)
}

/** Where the skin is that something grows on; far behind beside the head. */
export function groundOf(head: Sculpture): Values {
  const ground = new Float32Array(columns * rows).fill(nowhere)
  for (let row = 0; row < rows; row++)
    for (let column = 0; column <= columns >> 1; column++) {
      const at = row * columns + column
      const [x, y] = placeOf(at)
      if (x < -9 || y > 14 || y < head.chin - 1) continue
      const depth = head.front(x, y)
      if (depth > behind) ground[at] = ground[row * columns + columns - 1 - column] = depth
    }
  return ground
}

/** The plane of the ears, where everything is seen from its edge. */
export const behind = -4
export const nowhere = -99

export const skull = { y: 4.5, wide: 8.2, tall: 9 }
/** How far the skull reaches in a direction, as a turn from above. */
export const skullReach = (turn: number) => 1 / Math.hypot(Math.sin(turn) / skull.wide, Math.cos(turn) / skull.tall)

/** From a place of the sculpted head, seen from the front, to the one in the photo's own map. */
export type IntoPhoto = (x: number, y: number) => [x: number, y: number]

/** `hangs` is how much shorter the body is than the head: hair on the chest ends on the chest. */
export function intoPhoto(
  { hair, hat, straight }: OwnHair,
  { eye, chin: lowest }: Sculpture,
  hangs: number,
): IntoPhoto {
  const [top, chin] = [straight[10]!, straight[152]!]
  const tall = Math.hypot(top[0] - chin[0], top[1] - chin[1])
  const up = [(top[0] - chin[0]) / tall, (top[1] - chin[1]) / tall] as const
  const eyes = [33, 133, 263, 362].reduce((sum, index) => {
    const [x, y] = straight[index]!
    return sum + (x * up[0] + y * up[1]) / 4
  }, 0)
  const plain: IntoPhoto = (x, y) => {
    // Hair that spreads far aside comes nearer.
    const low = smoothStep(y, 3, -5)
    const wide = x / 0.97 + mix(0.4, 0.9, low) * Math.sign(x) * Math.max(0, Math.abs(x) - mix(9.5, 7.5, low))
    const below = Math.max(0, lowest + 1 - y)
    // The skull is large, its forehead need not be.
    const forehead = 0.6 * smoothStep(y, 4.5, 7) * smoothStep(y, 12.5, 10)
    const [across, above] = [wide, eyes + (y - eye.centre[1]) / 0.97 + forehead - hangs * below * below]
    // Below a tilted head hair hangs straight down.
    const head = Math.max(above, -3.5)
    return [across * up[1] + head * up[0], head * up[1] - across * up[0] + above - head]
  }
  const isCovered = (x: number, y: number) => {
    const place = plain(x, y)
    return look(hair.cover, ...place) > 0.5 || (hat !== null && look(hat.cover, ...place) > 0.5)
  }
  // Flat hair has to reach around the sculpted skull.
  const [steps, half] = [48, 1.73]
  const seen = Array.from({ length: steps + 1 }, (_, index) => {
    const way = ((index / steps) * 2 - 1) * half
    const need = skullReach(way) + 0.35
    let reach = need + 7
    while (reach > need - 4 && !isCovered(Math.sin(way) * reach, skull.y + Math.cos(way) * reach)) reach -= 0.1
    return reach > need - 4 ? Math.min(1, reach / need) : 1
  })
  const soft = seen.map((_, at) => {
    const near = seen.slice(Math.max(0, at - 2), at + 3)
    return near.reduce((sum, value) => sum + value, 0) / near.length
  })
  return (x, y) => {
    const way = Math.atan2(x, y - skull.y)
    const at = (way / half + 1) * 0.5 * steps
    if (at <= 0 || at >= steps) return plain(x, y)
    const from = at | 0
    const most = mix(soft[from]!, soft[from + 1]!, at - from)
    const share = Math.hypot(x, y - skull.y) / (skullReach(way) + 0.35)
    // Only towards the crown: the forehead stays as it is. What towers above it comes nearer.
    const by =
      mix(1, most, smoothStep(share, 0.45, 1) * smoothStep(Math.abs(way), half, 1.3)) + 0.5 * Math.max(0, share - 1.35)
    return plain(x * by, skull.y + (y - skull.y) * by)
  }
}
