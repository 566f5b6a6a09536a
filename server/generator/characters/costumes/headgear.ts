// What the drawn characters wear on their heads in a role.
import { badge, brim, cone, crown, folds, metal, noise } from '@server/generator/characters/costumes/kit'
import { cover } from '@server/generator/characters/extras'
import { hatMeshes } from '@server/generator/characters/hats'
import { solid } from '@server/generator/characters/surfaces'
import { hex, type Light } from '@server/generator/render/colour'
import { ball, type Mesh, type Spot, sheet, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const gold = hex('#e2ad45')
const white = hex('#f1ece4')

/** Scratches and hammer marks. */
const hammered = (spot: Spot) => {
  // The offsets read different parts of the same noise, so that the two tilts do not move
  // together.
  spot.nx += (noise(spot.x * 0.35 + 20, spot.y * 0.35 + 20) - 0.5) * 0.05
  spot.ny += (noise(spot.x * 0.35 + 60, spot.y * 0.35 + 40) - 0.5) * 0.05
}

/** Crowns lie around the hair; all others hide it but for what hangs below. */
export const headgear = {
  king: async () => crown(gold, hex('#c41f3c'), 9, 2.6),
  // The last argument keeps only the front half of the ring, which makes a tiara of it.
  queen: async () => crown(gold, hex('#3f7fd9'), 9, 3.4, 0.5),
  cowboy: async () =>
    hatMeshes({ wide: 15, low: 8.4, back: 0, tall: 9.5, isDented: true }, hex('#8a5a34'), hex('#3b2415')),
  // The curl of the brim is 0 at the front and reaches 5.8 at a turn of π/3 to either side and at
  // the back. That leaves three raised sides with a low corner in front, under the badge.
  pirate: async (felt: Light = hex('#24090b')) => [
    cover(
      () => 0.36,
      (high) => 1 + 2.4 * smoothStep(high, 0, 0.6),
      solid(felt, 0.04, 10),
    ),
    // Folded up on three sides.
    ...brim(felt, 1, 1.5, (turn) => 5.8 * (0.5 + 0.5 * Math.cos(turn * 3 + Math.PI)) ** 0.7, 8.4, gold),
    await badge(
      '<g fill="#f1ece4" stroke="#f1ece4"><path d="M14 74L86 96M86 74L14 96" stroke-width="9" stroke-linecap="round"/><path d="M50 8c-24 0-34 16-34 32 0 12 6 18 12 22v14h44V62c6-4 12-10 12-22C84 24 74 8 50 8z"/></g><g fill="#17121a"><circle cx="36" cy="42" r="9"/><circle cx="64" cy="42" r="9"/><path d="M50 50l5 11H45zM42 66v10M50 66v10M58 66v10" stroke="#17121a" stroke-width="2.5"/></g>',
      [0, 12.4, 6.6],
      5.6,
    ),
  ],
  // The brim dips to -1.9 at both sides but only to -0.1 at the front and back, so it droops over
  // the ears.
  wizard: async (main: Light = hex('#34308a')) => [
    cone(main, 21, 0.55, 1.02),
    ...brim(main, 1, 1.75, (turn) => Math.cos(turn * 2) * 0.9 - 1),
    cover(
      () => 0.42,
      (high) => (high < 0.14 ? 1.7 : -2),
      metal(gold),
      60,
    ),
  ],
  viking: async () => {
    const iron = metal(hex('#8e959e'), hammered)
    return [
      cover(
        () => 0.32,
        () => 1.3,
        iron,
      ),
      cover(
        () => 0.3,
        (high) => (high < 0.14 ? 1.9 : -2),
        metal(gold),
        60,
      ),
      // A band from the brow over the crown, with rivets.
      ...Array.from({ length: 9 }, (_, index) => {
        // The nine rivets climb the middle line: the first has y 8.9 and z 6.2, at the brow, and
        // the last y 15.3 and z -3.2, near the top.
        const tilt = mix(0.42, 1.5, index / 8)
        return ball([0, 4.5 + Math.sin(tilt) * 10.8, Math.cos(tilt) * 11.2 - 4], [0.55, 0.55, 0.55], metal(gold), 8)
      }),
      ...[-1, 1].map((side) =>
        tube(
          Array.from({ length: 22 }, (_, index): Vec => {
            const share = index / 21
            // The horn starts at x 8.4, swings out to 13.8 and comes back to about 12.8 at its
            // tip. The squared share lets it rise slowly at first and steeply at the end, from 8.5
            // to 18.
            return [side * (8.4 + Math.sin(share * 2.2) * 5.4), 8.5 + share * share * 9.5, -3.6]
          }),
          (share) => 1.75 * (1 - share) + 0.1 + 0.12 * Math.sin(share * 60) * (1 - share),
          solid(hex('#e9dcc3'), 0.3, 30, (spot) => {
            // Beyond the middle the horn darkens to 0.45 of its colour.
            const dark = mix(1, 0.45, smoothStep(spot.v, 0.5, 1))
            spot.red *= dark
            spot.green *= dark
            spot.blue *= dark
          }),
          12,
        ),
      ),
    ]
  },
  chef: async () => [
    cover(
      () => 0.34,
      (high) => (high < 0.42 ? 1.5 : -2),
      solid(white, 0, 20, folds),
      44,
    ),
    sheet(
      90,
      20,
      (u, v) => {
        const turn = u * 2 * Math.PI
        // Eleven pleats run around the puff; the second sine flattens them at v 0 and 1, so they
        // fade out at the band and in the middle of the top.
        const puff = 1.06 + 0.4 * Math.sin(v * Math.PI * 0.62) + 0.05 * Math.sin(turn * 11) * Math.sin(v * Math.PI)
        // From v 0.72 on the radius follows a quarter of an ellipse down to 0 and closes the top.
        // The maximum keeps rounding at v 1 from putting a negative number under the root.
        const size = v > 0.72 ? puff * Math.sqrt(Math.max(0, 1 - ((v - 0.72) / 0.28) ** 2)) : puff
        // The height stops growing at v 0.8, where it is 19, so the last fifth only draws inwards
        // as a flat top.
        return [Math.sin(turn) * 7.6 * size, 10.6 + 8.4 * Math.min(1, v * 1.25), Math.cos(turn) * 8.6 * size - 4.2]
      },
      solid(white, 0, 20),
      true,
    ),
  ],
} satisfies Record<string, (colour?: Light) => Promise<Mesh[]>>

/**
 * Unlike the entries of headgear it needs both colours and returns its meshes at once, without a
 * promise. The board is 25 wide and slopes from y 13.5 at the back to 16.5 at the front. The
 * tassel is a single tube: past three quarters of its length the radius jumps from 0.2 to 0.7,
 * which makes a tuft of the thin cord's end.
 */
export const graduationCap = (colour: Light, tassel: Light): Mesh[] => [
  cover(
    () => 0.36,
    () => 1.1,
    solid(colour, 0.02),
  ),
  sheet(8, 8, (u, v) => [(u - 0.5) * 25, 15 + (v - 0.5) * 3, (v - 0.5) * 25 - 3.4], solid(colour, 0.03)),
  tube(
    [
      [0, 15.2, -3],
      [6, 15.3, 2],
      [11, 14.6, 5],
      [11.4, 9, 5.4],
      [11.2, 5, 5.4],
    ],
    (share) => (share > 0.75 ? 0.7 : 0.2),
    solid(tassel),
    8,
  ),
]
