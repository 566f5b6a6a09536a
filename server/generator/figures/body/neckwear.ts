/*
 * Models what lies around the neck: a ribbed edge, a rolled or folded collar, a hood with cords
 * and pocket, or a tie. The forms take their size from the neck width and trunk of a Build, so
 * they follow a slender or broad figure. A scoop or vee neck adds nothing and gives an empty list.
 * tieOn brings its own collar by calling neckwear, so a caller need not add one for it.
 */
import { solid } from '@server/generator/characters/surfaces'
import type { Build } from '@server/generator/figures/body/build'
import { type Corners, type Cut, workbench } from '@server/generator/figures/body/cloth'
import { type Clay, common, egg, pressed, rod } from '@server/generator/render/clay'
import { blend, type Light, scaled } from '@server/generator/render/colour'
import type { Mesh } from '@server/generator/render/mesh'
import { plus, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

/** A ring around the neck that gets wider downwards; `low` is its lower edge for each turn from the front. */
export const band =
  (top: number, low: (turn: number) => number, gap: number, thick: number, start: number, slope: number): Clay =>
  (x, y, z) => {
    // Distance from the axis of the neck, and the turn away from the front: 0 there and π behind,
    // alike on both sides.
    const away = Math.hypot(x, (z + 0.2) * 1.05)
    const turn = Math.abs(Math.atan2(x, z + 0.2))
    // The wall leans outwards: its radius is `start` at the top and grows by `slope` for each unit
    // below.
    const wall = (Math.abs(away - start - (top - y) * slope) - thick) * 0.75
    // Positive inside the front opening, which takes the cloth away there. With a gap of 0.32 it
    // is 0.32 to either side at the top and 0.61 one unit lower. Behind the neck −1 leaves the
    // band closed.
    const free = z > 0 ? gap + Math.max(0, top - y) * gap * 0.9 - Math.abs(x) : -1
    return common(common(common(wall, y - top, 0.15), (low(turn) - y) * 0.8, 0.15), free, 0.12)
  }

export const around: Corners = [
  [-5.2, -3.4, -5],
  [5.2, 2, 5],
]

/** Collar, hood or ribbed edge of what is worn in this colour. */
export function neckwear(neck: Cut['neck'], colour: Light, { neckWide, front, trunk }: Build): Mesh[] {
  const { meshes, add } = workbench()
  const trimmed = solid(scaled(colour, 0.9), 0.05, 12)
  if (neck === 'crew')
    // It lies on the shoulders and hangs a little lower in front.
    add(
      (x, y, z) => {
        // A tube of radius 0.28 along an ellipse around the neck. Its height follows −0.14 −
        // 0.25z, so it lies at −0.89 for z = 3 and at 0.61 for z = −3.
        const turn = Math.hypot(x / (neckWide + 0.75), (z + 0.1) / (neckWide + 0.6))
        return Math.hypot((turn - 1) * neckWide, (y + 0.14 + 0.25 * z) * 0.9) - 0.28
      },
      around,
      trimmed,
      0.16,
    )
  if (neck === 'roll')
    add(
      (x, y, z) => {
        // Upright between 0.1 and 1.4 and rounded by 0.45 beyond. The ribs take a whole number of
        // waves around the neck, so they meet behind without a step.
        const away = Math.hypot(x, z + 0.4) - neckWide - 0.15
        return Math.hypot(away, Math.max(0, Math.abs(y - 0.75) - 0.65)) - 0.45 + 0.04 * Math.sin(Math.atan2(x, z) * 40)
      },
      around,
      trimmed,
      0.16,
    )
  if (neck === 'collar')
    add(
      band(1.05, (turn) => -0.35 - 1.25 * smoothStep(turn, 1.1, 0.25), 0.32, 0.17, neckWide + 0.1, 0.62),
      around,
      solid(blend(colour, [1, 1, 1], 0.08), 0.05, 12),
      0.09,
    )
  if (neck === 'hood') {
    add(
      (x, y, z) => {
        // 0 in front and 1 behind: the roll thickens from 0.62 to 1.15 and rises by 0.5 towards
        // the back, where the hood lies folded.
        const back = smoothStep(z, 2.4, -2.6)
        const ring = Math.hypot(x / (neckWide + 1.15), (z + 0.7) / (neckWide + 0.95)) - 1
        const high = y - 0.25 - 0.5 * back + 0.35 * Math.max(0, z)
        return Math.hypot(ring * 2.9, high * 0.82) - mix(0.62, 1.15, back) + 0.05 * Math.sin(Math.atan2(x, z) * 9)
      },
      around,
      solid(scaled(colour, 0.95), 0.05, 12),
      0.18,
    )
    for (const side of [-1, 1]) {
      // The depth comes from `front`, so that the cords follow the chest; 0.22 lifts them off it.
      const places = [-0.9, -2.2, -3.7].map(
        (y, index): Vec => [side * (1.1 - index * 0.05), y, front(1.1, y) + 0.22],
      ) as [Vec, Vec, Vec]
      add(
        pressed(0.05, rod(places[0], places[1], 0.13), rod(places[1], places[2], 0.13, 0.17)),
        [
          [side * 1.1 - 0.6, -4.2, 1.5],
          [side * 1.1 + 0.6, -0.4, 4.4],
        ],
        solid([0.85, 0.83, 0.78], 0.1, 16),
        0.1,
      )
    }
    // A layer 0.24 outside the trunk, cut down to a patch between −7.3 and −10.6. Its half width
    // grows from 1.9 at the top to about 2.96 at the bottom, and `-z` leaves just the front half.
    const pocket = trunk(0.24)
    add(
      (x, y, z) =>
        common(
          common(pocket(x, y, z), Math.max(-10.6 - y, y + 7.3, Math.abs(x) - 1.9 - 0.32 * (-7.3 - y)), 0.2),
          -z,
          0.1,
        ),
      [
        [-3.6, -11, 0],
        [3.6, -7, 4.6],
      ],
      trimmed,
      0.16,
    )
  }
  return meshes
}

const black: Light = [0.012, 0.012, 0.016]

/** A white collar with a tie that hangs from it, or a bow. */
export function tieOn(tie: 'long' | 'bow', build: Build): Mesh[] {
  const { front } = build
  const { meshes, add } = workbench()
  // Depth of the chest in the middle of the body, plus how far a piece stands off it.
  const at = (y: number, out: number): number => front(0, y) + out
  const silk = solid(tie === 'bow' ? black : [0.03, 0.045, 0.1], 0.25, 20)
  // Stands 1.05 off the chest to lie in front of the collar. Both loops of a bow start from this
  // place, so moving it moves them along.
  const knot: Vec = [0, -1.1, at(-1.1, 1.05)]
  add(egg(knot, [0.34, 0.38, 0.36]), [plus(knot, [-0.7, -0.7, -0.7]), plus(knot, [0.7, 0.7, 0.7])], silk, 0.1)
  if (tie === 'bow')
    for (const side of [-1, 1])
      add(
        pressed(
          0.1,
          rod(plus(knot, [side * 0.3, 0, -0.05]), plus(knot, [side * 1.35, 0.28, -0.2]), 0.2, 0.34),
          rod(plus(knot, [side * 0.3, 0, -0.05]), plus(knot, [side * 1.35, -0.28, -0.2]), 0.2, 0.34),
        ),
        [plus(knot, [side * 1 - 1.2, -1, -1]), plus(knot, [side * 1 + 1.2, 1, 1])],
        silk,
        0.1,
      )
  else
    add(
      pressed(0.05, rod([0, -1.5, at(-1.5, 0.5)], [0, -6.8, at(-6.8, 0.05)], 0.3, 0.62)),
      [
        [-1, -7.6, 1],
        [1, -0.6, 5],
      ],
      silk,
      0.12,
    )
  return [...neckwear('collar', [0.86, 0.86, 0.88], build), ...meshes]
}
