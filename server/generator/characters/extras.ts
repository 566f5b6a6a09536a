import { skull, skullReach } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import { noiseFrom } from '@server/generator/pixels/random'
import { type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Spot, type Surface, sheet } from '@server/generator/render/mesh'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { clamp, mix } from '@/platform/numbers'

/** A cover over the skull, from the line `edge` (as a sine of the height, by the turn from the front) up to the crown. */
export function cover(
  edge: (turn: number) => number,
  thick: (high: number, turn: number) => number,
  surface: Surface,
  rows = 30,
): Mesh {
  return sheet(
    96,
    rows,
    (u, v) => {
      const turn = (u - 0.5) * 2 * Math.PI
      const low = Math.asin(clamp(edge(turn), -1, 1))
      const tilt = mix(low, Math.PI / 2, v)
      const way: Vec = [Math.sin(turn) * Math.cos(tilt), Math.sin(tilt), Math.cos(turn) * Math.cos(tilt)]
      return plus(skull.centre, times(way, skullReach(way) + thick(v, turn)))
    },
    surface,
    true,
  )
}

/** Knitted, with a turned-up edge and a bobble. */
export function beanie(colour: Light, second: Light): Mesh[] {
  const noise = noiseFrom(7)
  const knit = (spot: Spot) => {
    spot.nx += Math.sin(spot.u * 330) * 0.28
  }
  return [
    cover(
      () => 0.2,
      (high) => 1 + Math.sin(high * Math.PI * 0.5) * 1.6,
      solid(colour, 0, 20, knit),
    ),
    cover(
      () => 0.16,
      (high) => (high < 0.28 ? 1.75 - Math.abs(high - 0.14) * 4 : -1),
      solid(scaled(colour, 0.86), 0, 20, knit),
      40,
    ),
    ball(
      [0, 17.3, -4.6],
      [2.2, 2.1, 2.2],
      solid(second, 0, 20, (spot) => {
        spot.nx += (noise(spot.u * 40, spot.v * 30) - 0.5) * 1.6
        spot.ny += (noise(spot.u * 40 + 50, spot.v * 30) - 0.5) * 1.6
      }),
    ),
  ]
}
