/*
 * Builds a horned metal helmet and a tall pleated cloth hat as lists of meshes. Both place every
 * part through the ring they are given, by turn, distance out and height, so that the parts share
 * its width, its shift to the side and its slant. Walls get their outline from a function of v,
 * and `high` sets how far they rise.
 */
import type { Ring } from '@server/generator/headwear/headFit'
import { hall, polished, type Surroundings } from '@server/generator/headwear/materials'
import { dome, tint, wall } from '@server/generator/headwear/walls'
import { noiseFrom } from '@server/generator/pixels/random'
import { hex, type Light } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, tube } from '@server/generator/render/mesh'
import { plus, type Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

const noise = noiseFrom(31)

/** Iron with a band of bronze, and the horns that everybody expects. */
export function helmet(ring: Ring, high: number, colour: Light, around: Surroundings): Mesh[] {
  const iron = polished(colour, hall(around), 0.12)
  const bronze = polished(hex('#c98f4a'), hall(around), 0.1)
  // Follows the same curve as the iron wall, 0.1 farther out, so the ridges lie on it. Change 2.1
  // or high + 2 in both places.
  const shell = (turn: number, share: number) => ring.at(turn, dome(ring, share, 2.1) + 0.5, share * (high + 2))
  const ridge = (turns: readonly [number, number]) =>
    tube(
      Array.from({ length: 61 }, (_, index) => {
        // Climbs one side and descends the other: index 15 and 45 both give 0.5, and 30 is the
        // top, held at 0.999.
        const share = 1 - Math.abs(index / 30 - 1)
        return shell(turns[index > 30 ? 1 : 0], Math.min(0.999, share))
      }),
      () => 0.62,
      bronze,
      12,
    )
  const horn: Surface = {
    paint(spot) {
      const ring = noise(spot.v * 34, spot.u * 3) - 0.5
      const tip = smoothStep(spot.v, 0.45, 1)
      spot.ny += ring * 0.5
      tint(spot, [0.62 - tip * 0.5, 0.5 - tip * 0.42, 0.34 - tip * 0.29], 0.9 + ring * 0.5)
      spot.gloss = 0.3
      spot.tight = 18
    },
  }
  const rivets = Array.from({ length: 22 }, (_, index) => ring.at((index / 22) * 2 * Math.PI, 1.15, 1.25))
  return [
    wall(ring, [140, 60], (v) => [dome(ring, v, 2.1) + 0.4, v * (high + 2)], iron),
    wall(ring, [140, 16], (v) => [0.5 + 0.5 * Math.sin(v * Math.PI) ** 0.4, v * 2.6], bronze),
    ridge([0, Math.PI]),
    ridge([-Math.PI / 2, Math.PI / 2]),
    ...rivets.map((place) => ball(place, [0.34, 0.34, 0.34], iron, 8)),
    ...[-1, 1].flatMap((side) => {
      const root = ring.at((side * Math.PI) / 2, -0.6, 3.4)
      // Outwards a horn is widest at a share of about 0.83, with 6.6, and then turns in to 6.2 at
      // the tip, which stands 11 above the root.
      const bent = (share: number): Vec =>
        plus(root, [side * 6.6 * Math.sin(share * 1.9), share * 1.5 + share ** 2.2 * 9.5, share * 1.6])
      return [
        tube(
          Array.from({ length: 60 }, (_, index) => bent(index / 59)),
          (share) => 1.75 * (1 - share) ** 0.8 + 0.08,
          horn,
          20,
        ),
        ball(bent(0.08), [1.3, 2.1, 2.1], bronze, 16),
      ]
    }),
  ]
}

/** A stiff band, and cloth in many pleats above it. */
export function toque(ring: Ring, high: number, colour: Light): Mesh[] {
  const rise = high + 1.6
  const cloth: Surface = {
    paint(spot) {
      const threads = noise(spot.x * 12, spot.y * 2) + noise(spot.x * 2, spot.y * 12) - 1
      spot.nx += threads * 0.12
      tint(spot, colour, 0.96 + threads * 0.08)
      spot.soft = 0.3
    },
  }
  return [
    wall(
      ring,
      [360, 60],
      (v, turn) => {
        // The absolute sine has two humps a turn, so 15 gives 30 pleats; the noise keeps them from
        // being regular.
        const pleat = Math.abs(Math.sin(turn * 15 + 0.8 * noise(turn * 3 + 20, v * 2))) ** 0.8
        const closed = smoothStep(v, 0.66, 1)
        // From v = 0.66 the cloth is drawn inwards. At v = 1 swell is 3.1 - wide - 2.6, which
        // leaves a radius of about 0.6 at the sides before the pleats are added, small enough for
        // the button to cover.
        const swell = 3.1 * Math.sin(Math.min(1, v * 1.35) * Math.PI * 0.5) - closed ** 1.6 * (ring.wide + 2.6)
        return [
          0.1 + swell + (pleat - 0.6) * 0.75 * smoothStep(v, 0, 0.2),
          4.6 + rise * Math.sin(Math.min(1, v * 1.25) * Math.PI * 0.5),
        ]
      },
      cloth,
    ),
    wall(ring, [140, 20], (v) => [0.45, v * 5.8], cloth),
    // The pleats meet under a button.
    ball(ring.at(Math.PI / 2, -ring.wide, 4.6 + rise), [2.2, 0.8, 3.2], cloth, 16),
  ]
}
