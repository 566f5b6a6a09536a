/*
 * Models what a figure has below its hips: bare legs, trousers or both, and a pair of laced shoes.
 * Both feet share one set of joints mirrored by `at`, from which legs, uppers, soles and laces are
 * placed. With a skirt there are bare legs but no garment, as the skirt is not made here; short
 * trousers lie over bare legs.
 */
import { solid } from '@server/generator/characters/surfaces'
import { type Corners, seam, workbench } from '@server/generator/figures/body/cloth'
import { type Clay, common, egg, joined, pressed, rod } from '@server/generator/render/clay'
import { blend, type Light } from '@server/generator/render/colour'
import type { Mesh, Surface } from '@server/generator/render/mesh'
import { minus, plus, times, type Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

/** The ground a figure stands on, in its own space; its neck begins at the origin. */
export const figureFloor = -23

interface Look {
  hips: number
  trousers: Light
  shoes: Light
  flesh: Surface
  /** Legs are bare below it. */
  skirt: boolean
  /** Trousers that end above the knee. */
  isShort: boolean
}

/** Legs in trousers or below a skirt, and shoes on white soles. */
export function legsOf({ hips, trousers, shoes, flesh, skirt, isShort }: Look): Mesh[] {
  const { meshes, add } = workbench()
  // Legs, a little apart and turned out.
  const feet = [-1, 1].map((at) => ({
    at,
    hip: [at * 2, -12, 0] as Vec,
    knee: [at * 2.25, -16.4, 0.35] as Vec,
    ankle: [at * 2.45, -20.6, -0.1] as Vec,
    heel: [at * 2.4, -21.9, -0.5] as Vec,
    toe: [at * 3, -22.05, 2.7] as Vec,
  }))
  const isBare = skirt || isShort
  // These boxes begin at −14, below the upper end of the rods. Under short trousers that edge
  // stays hidden, as their hem is at −16.2. Only the middle of a box is mirrored, so its low
  // corner stays below its high one on both sides.
  if (isBare)
    for (const { at, knee, ankle } of feet)
      add(
        pressed(0.3, rod([at * 2, -13, 0], knee, 1.25, 1.1), rod(knee, ankle, 1.1, 0.85)),
        [
          [at * 2.3 - 2, -22, -2],
          [at * 2.3 + 2, -14, 2],
        ],
        flesh,
      )
  if (!skirt) {
    const hem = isShort ? -16.2 : -21.35
    const legs = feet.map(({ hip, knee, ankle }) => {
      // Thicker than the bare leg at the same joints, 1.85 against 1.1 at the knee, so that flesh
      // does not show through short trousers.
      const whole = pressed(0.4, rod(hip, knee, 2.05, 1.85), rod(knee, ankle, 1.85, 1.72))
      return (x: number, y: number, z: number) => {
        // Creases grow from −18.3 down to the ankle, with a fainter group around the knee at
        // −16.4.
        const folds =
          Math.sin(y * 3.4 + Math.sin(x * 1.8 + z) * 1.1) *
          (0.075 * smoothStep(y, -18.3, -20.2) + 0.05 * smoothStep(Math.abs(y + 16.4), 1.5, 0.3))
        // `hem - y` is positive below the hem, which cuts the leg off flat there.
        return common(whole(x, y, z) + folds, hem - y, 0.3)
      }
    }) as [Clay, Clay]
    // The legs blend with each other by 0.25 and stay apart, while the seat flows into them over
    // 0.9.
    const seat = egg([0, -12, 0], [hips - 0.45, 2.6, 3])
    add(
      (x, y, z) => joined(seat(x, y, z), joined(legs[0](x, y, z), legs[1](x, y, z), 0.25), 0.9),
      [
        [-5.5, -21.8, -4],
        [5.5, -10.4, 4],
      ],
      solid(trousers, 0.05, 12, (spot) => {
        const { x, y, z } = spot
        seam(spot, y - hem - 0.6, 0.07, 0.35)
        // The outer seam of the legs.
        if (Math.abs(x) > 2.5) seam(spot, z - 0.1, 0.07, 0.25)
        if (y > -14.6 && z > 0) seam(spot, x, 0.08, 0.4)
      }),
    )
  }
  // A weighted brightness: [0.5, 0.4, 0.2] gives 0.15 + 0.24 + 0.02 = 0.41 and counts as bright.
  // Such shoes are drawn towards white, darker ones keep their colour.
  const isBright = shoes[0] * 0.3 + shoes[1] * 0.6 + shoes[2] * 0.1 > 0.35
  const shoe = isBright ? blend(shoes, [0.93, 0.92, 0.9], 0.7) : shoes
  for (const { at, ankle, heel, toe } of feet) {
    // Under trousers the shoe rises to −20.4, above the long hem at −21.35, so no gap opens. On a
    // bare leg it stops lower and is narrower.
    const upper = pressed(
      0.5,
      rod(heel, toe, 1.3, 1.2),
      rod(heel, plus(ankle, [0, isBare ? -0.7 : 0.2, 0]), 1.25, isBare ? 1 : 1.3),
    )
    // An outline seen from above: it lies at height 0 and is asked at y = 0 below, so it has the
    // same shape at any height. The second limit makes a sole of it from −23, the floor, to −22,
    // which covers the cut edge of the upper at −22.5.
    const plan = rod([heel[0], 0, heel[2]], [toe[0], 0, toe[2]], 1.42, 1.42 * 1.02)
    const corners: Corners = [
      [at * 2.7 - 2.4, figureFloor - 0.3, -2.8],
      [at * 2.7 + 2.4, -19.6, 4.8],
    ]
    add(
      (x, y, z) => common(upper(x, y, z), -22.5 - y, 0.1),
      corners,
      solid(shoe, 0.14, 20, (spot) => {
        // The toe cap and the tongue between the laces.
        seam(spot, Math.hypot(spot.x - toe[0], spot.z - toe[2] - 0.9) - 1.5, 0.08, 0.35)
      }),
      0.17,
    )
    add(
      (x, y, z) => common(plan(x, 0, z), Math.abs(y + 22.5) - 0.5, 0.22),
      corners,
      solid([0.88, 0.86, 0.82], 0.1, 16, (spot) => seam(spot, spot.y + 22.62, 0.07, 0.3)),
      0.17,
    )
    for (const share of [0.3, 0.48, 0.66]) {
      const place = plus(heel, times(minus(toe, heel), share))
      // The laces sink towards the toe, from 0.05 above the base height at 0.3 to 0.13 below it at
      // 0.66.
      const high = place[1] + 1.24 + (0.4 - share) * 0.5
      add(
        rod([place[0] - 0.6, high - 0.12, place[2]], [place[0] + 0.6, high - 0.12, place[2]], 0.15),
        [
          [place[0] - 1, high - 0.6, place[2] - 0.5],
          [place[0] + 1, high + 0.4, place[2] + 0.5],
        ],
        solid([0.88, 0.87, 0.84], 0.1, 16),
        0.1,
      )
    }
  }
  return meshes
}
