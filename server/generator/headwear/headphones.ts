// Headphones for heads in photos: the cups lie on the ears, or on the hair over them.

import { solid } from '@server/generator/characters/surfaces'
import type { Made } from '@server/generator/headwear/crowns'
import type { HeadFit } from '@server/generator/headwear/headFit'
import { polished, type Surroundings } from '@server/generator/headwear/materials'
import { noiseFrom } from '@server/generator/pixels/random'
import { hex, type Light } from '@server/generator/render/colour'
import { type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix } from '@/platform/numbers'

/**
 * Centimetres on the drawn head: the height where the hair's width is measured, and the centre
 * that cups and forks turn around.
 */
const ear = { up: 0.9, deep: -3.6 }
const noise = noiseFrom(3)
const leather: Surface = solid(hex('#1d1c1e'), 0.16, 12, (spot) => {
  spot.nx += (noise(spot.y * 5, spot.z * 5) - 0.5) * 0.35
  spot.ny += (noise(spot.y * 5 + 40, spot.z * 5) - 0.5) * 0.35
})

export function headphones(fit: HeadFit, colour: Light, around: Surroundings): Made {
  const shell = solid(colour, 0.5, 26)
  const steel = polished(hex('#c9cbd0'), around, 0.03)
  // Cups press half a centimetre into the hair: a reach of 8 gives 7.5, while 5 is raised to 7 and
  // 12 is held at 8.9.
  const [left, right] = fit.sides(ear.up).map((side) => clamp(side - 0.5, 7, 8.9)) as [number, number]
  // Hair gives way under the band.
  const top = fit.top
  const meshes = [left, right].flatMap((side, index) => cup(index ? side : -side, shell, steel))
  const middle = (right - left) / 2
  const half = (left + right) / 2 + 1.5
  // The band stops at a turn of 1.5, where the cosine is 0.07: with the top at 14 it ends near 4.3
  // + 0.7 = 5, by the upper ends of the forks at 4.8.
  const foot = ear.up + 3.4
  const arc = (turn: number, out: number): Vec => [
    middle + Math.sin(turn) * (half + out),
    foot + Math.cos(turn) * (top - foot + out),
    ear.deep + 0.3,
  ]
  const strap = (from: number, to: number, thick: number, deep: number, surface: Surface): Mesh =>
    sheet(
      64,
      16,
      (u, v) => {
        const turn = mix(from, to, u)
        const around = v * 2 * Math.PI
        // Rounds off both ends: the section is nothing at u = 0 and 1, and full from about u =
        // 0.036, where the sine passes 1/9.
        const end = Math.min(1, Math.sin(Math.min(u, 1 - u) * Math.PI) * 9) ** 0.5
        const [x, y, z] = arc(turn, Math.sin(around) * thick * end)
        return [x, y, z + Math.cos(around) * deep * end]
      },
      surface,
      true,
    )
  // Each layer is thicker and shorter than the one before, so steel shows at the ends. The leather
  // is also less deep than the shell, whose edges stay in sight.
  return {
    front: [
      ...meshes,
      strap(-1.5, 1.5, 0.14, 0.5, steel),
      strap(-0.98, 0.98, 0.42, 1.35, shell),
      strap(-0.8, 0.8, 0.62, 1.1, leather),
    ],
    back: [],
  }
}

/** Cushion, shell and the fork that holds them; `side` is where it touches the head. */
function cup(side: number, shell: Surface, steel: Surface): Mesh[] {
  const way = Math.sign(side)
  /** Flat discs, one outside the other: each from one distance to the next, with round edges. */
  const disc = (from: number, to: number, tall: number, round: number, surface: Surface): Mesh =>
    sheet(
      40,
      14,
      (u, v) => {
        const turn = u * 2 * Math.PI
        const share = v * Math.PI
        // Size zero at the first and last v closes both faces in the middle; without it each would
        // keep a hole of tall * (1 - round).
        const size = tall * mix(1, Math.sin(share), round) * (v === 0 || v === 1 ? 0 : 1)
        const out = mix(from, to, 0.5 - 0.5 * Math.cos(share))
        return [side + way * out, ear.up + Math.cos(turn) * size, ear.deep + Math.sin(turn) * size * 0.86]
      },
      surface,
      true,
    )
  const fork = [-1, 1].map((end) =>
    tube(
      Array.from({ length: 13 }, (_, index): Vec => {
        const turn = (index / 12) * 1.5
        return [side + way * 1.6, ear.up + Math.cos(turn) * 3.9, ear.deep + end * Math.sin(turn) * 3.3]
      }),
      () => 0.2,
      steel,
      8,
    ),
  )
  // Each disc begins before the one inside it ends, as 0.9 against 1.1, so no gap opens between
  // them. The cushion starts 0.3 inside the touching point.
  return [
    disc(-0.3, 1.1, 3.5, 0.35, leather),
    disc(0.9, 1.2, 3.35, 0.1, steel),
    disc(1.1, 2.3, 3.3, 0.45, shell),
    disc(2.1, 2.42, 1.7, 0.2, steel),
    ...fork,
  ]
}
