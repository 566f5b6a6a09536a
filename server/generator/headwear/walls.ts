// The forms that most hats share.
import type { Ring } from '@server/generator/headwear/headFit'
import type { Light } from '@server/generator/render/colour'
import { type Mesh, type Spot, type Surface, sheet } from '@server/generator/render/mesh'

export function tint(spot: Spot, [red, green, blue]: Light, by: number): void {
  spot.red = red * by
  spot.green = green * by
  spot.blue = blue * by
}

/** A wall around the head: how far out and up it is, by its way from the lower edge and by the turn from the forehead. */
export const wall = (
  ring: Ring,
  [columns, rows]: readonly [number, number],
  at: (share: number, turn: number) => readonly [out: number, up: number],
  surface: Surface,
): Mesh =>
  sheet(
    columns,
    rows,
    (u, v) => {
      const turn = (u - 0.5) * 2 * Math.PI
      return ring.at(turn, ...at(v, turn))
    },
    surface,
    true,
  )

/** A dome that closes above the head: rounder with a larger `round`. */
export const dome = (ring: Ring, share: number, round: number): number =>
  (ring.wide + 0.4) * (Math.max(0, 1 - share ** round) ** 0.5 - 1) + 0.4
