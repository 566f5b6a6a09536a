import { band, bodyAt, roll } from '@server/generator/characters/body'
import { cloth, dressed } from '@server/generator/characters/clothes'
import { folds, metal, type SewingKit, type Tailor } from '@server/generator/characters/costumes/kit'
import { cover } from '@server/generator/characters/extras'
import { hatMeshes } from '@server/generator/characters/hats'
import { solid } from '@server/generator/characters/surfaces'
import { css, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { mix } from '@/platform/numbers'

/** Worn at work, at parties and in other times. */
export const wardrobe = {
  astronaut: async ({ b, body, build, full, main, seams, second }: SewingKit) => {
    const ring = (thick: number, down: number, off: number, surface: Surface) =>
      tube(
        Array.from({ length: 65 }, (_, index) => bodyAt((index / 64) * 2 * Math.PI, down, build, off)),
        () => thick,
        surface,
        14,
        true,
      )
    const hose = (side: number): Vec[] =>
      Array.from({ length: 30 }, (_, index) => {
        const share = index / 29
        // From the box on the chest up to the ring.
        const bow = Math.sin(share * Math.PI)
        return bodyAt(side * (0.3 + 0.1 * share + 0.3 * bow), mix(0.86, 0.45, share), build, 2 + bow * 1.2)
      })
    return {
      body: [
        await body(
          `${full(css(main))}${seams('M84 60C100 160 110 260 112 400M396 60C380 160 370 260 368 400M112 250H368', css(scaled(main, 0.7)), 4)}<rect x="164" y="142" width="152" height="84" rx="14" fill="${css(scaled(main, 0.6))}"/><rect x="170" y="146" width="140" height="74" rx="10" fill="#c9ced6"/><rect x="182" y="156" width="40" height="22" rx="4" fill="${b}"/><circle cx="246" cy="167" r="10" fill="#d9483b"/><circle cx="282" cy="167" r="10" fill="#3f86d9"/><rect x="182" y="190" width="116" height="18" rx="5" fill="#1b2a3a"/><path d="M190 199h20l6-7 8 14 6-7h58" stroke="#59e0a0" stroke-width="3" fill="none"/><circle cx="92" cy="130" r="27" fill="#1f3f7a"/><path d="M76 142c10-22 26-22 34-8M92 108l5 12h-10z" stroke="#fff" stroke-width="4" fill="none"/>`,
          { loose: 1.6, folds: 1.5 },
        ),
        ring(1.5, 0.42, 2.2, metal(hex('#c2c8d0'))),
        ring(0.8, 0.37, 2, solid(second, 0.3)),
        ...[-1, 1].map((side) =>
          tube(hose(side), (share) => 0.8 + 0.14 * Math.sin(share * 170), solid(hex('#5a6470'), 0.3), 10),
        ),
      ],
      head: [],
    }
  },
  chef: async ({ a, body, build, full, main, seams, white }: SewingKit) => {
    return {
      body: [
        await body(
          `${full(css(white))}${seams('M206 40C200 160 200 280 206 400', '#cfc8bd')}${[110, 170, 230, 290].map((y) => `<circle cx="218" cy="${y}" r="6" fill="${a}"/><circle cx="262" cy="${y}" r="6" fill="${a}"/>`).join('')}`,
        ),
        band(
          build,
          cloth(white),
          () => [0.16, 0.7],
          () => [0.38, 0.9],
          0.12,
          0.2,
        ),
        roll(
          build,
          solid(main, 0.03, 12, folds),
          () => 0.9,
          (front) => 0.36 + front * 0.1,
        ),
      ],
      head: [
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
            const puff = 1.06 + 0.4 * Math.sin(v * Math.PI * 0.62) + 0.05 * Math.sin(turn * 11) * Math.sin(v * Math.PI)
            const size = v > 0.72 ? puff * Math.sqrt(Math.max(0, 1 - ((v - 0.72) / 0.28) ** 2)) : puff
            return [Math.sin(turn) * 7.6 * size, 10.6 + 8.4 * Math.min(1, v * 1.25), Math.cos(turn) * 8.6 * size - 4.2]
          },
          solid(white, 0, 20),
          true,
        ),
      ],
      covers: true,
    }
  },
  doctor: async ({ a, body, build, seams, vee, white }: SewingKit) => {
    return {
      body: [
        await body(vee(100, 60, a), { folds: 0.3 }),
        await body(
          `<path d="M-10 400V-40H176C190 120 206 230 216 400zM490 400V-40H304C290 120 274 230 264 400z" fill="${css(white)}"/>${seams('M176 -40C180 60 190 160 208 230L186 150L150 118L170 96L156 0M304 -40C300 60 290 160 272 230L294 150L330 118L310 96L324 0', '#c9c3ba', 2)}<path d="M320 220h70v8h-70z" fill="#c9c3ba"/>`,
          { loose: 1 },
        ),
        // The stethoscope hangs around the neck, with both ends on the chest.
        tube(
          Array.from({ length: 40 }, (_, index) => {
            const turn = mix(0.27, 2 * Math.PI - 0.27, index / 39)
            return bodyAt(turn, 0.4 + 0.38 * (Math.cos(turn) * 0.5 + 0.5) ** 4, build, 1.8)
          }),
          () => 0.36,
          solid(hex('#22252b'), 0.3),
          8,
        ),
        ball(bodyAt(0.27, 0.79, build, 1.9), [1.35, 1.35, 0.6], metal(hex('#c9ced6')), 12),
        ball(bodyAt(-0.27, 0.78, build, 1.9), [0.55, 0.75, 0.5], metal(hex('#c9ced6')), 10),
      ],
      head: [],
    }
  },
  cowboy: async ({ a, body, build, dark, seams, second }: SewingKit) => {
    return {
      body: [
        await body(
          `<defs><pattern id="p" width="48" height="48" patternUnits="userSpaceOnUse"><rect width="48" height="48" fill="${a}"/><path d="M0 12H48M12 0V48" stroke="${dark}" stroke-width="12" opacity=".45"/><path d="M0 36H48M36 0V48" stroke="#fff" stroke-width="3" opacity=".4"/></pattern></defs><path d="M-10 400V-40H490V400z" fill="url(#p)"/>${seams('M240 0V400', dark)}`,
        ),
        roll(
          build,
          solid(second, 0.02, 12, folds),
          (front) => 0.9 + front * 0.4,
          (front) => 0.34 + front * 0.1,
        ),
        // A scarf folded to a triangle, its tip on the chest.
        sheet(
          40,
          16,
          (u, v) => {
            const turn = (u - 0.5) * 1.9
            const low = 0.46 + 0.24 * (1 - Math.abs(u - 0.5) * 2) ** 1.2
            return bodyAt(turn, mix(0.42, low, v), build, 1.7 + Math.sin(u * 19) * 0.16 * v)
          },
          solid(second, 0.02, 12, folds),
        ),
      ],
      head: hatMeshes({ wide: 15, low: 8.4, back: 0, tall: 9.5, isDented: true }, hex('#8a5a34'), hex('#3b2415')),
      covers: true,
    }
  },
  suit: async ({ build, main, second }: SewingKit) => ({
    body: await dressed('suit', main, second, build, 3),
    head: [],
  }),
} satisfies Record<string, Tailor>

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
