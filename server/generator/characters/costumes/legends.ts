import { band, bodyAt, roll } from '@server/generator/characters/body'
import {
  badge,
  brim,
  cone,
  crown,
  ermine,
  folds,
  fur,
  metal,
  noise,
  type SewingKit,
  type Tailor,
} from '@server/generator/characters/costumes/kit'
import { cover } from '@server/generator/characters/extras'
import { solid } from '@server/generator/characters/surfaces'
import { css, hex, scaled } from '@server/generator/render/colour'
import { ball, type Spot, sheet, tube } from '@server/generator/render/mesh'
import { times, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

/** A cape of ermine over the shoulders and a chain on it, above a robe of velvet. */
const court =
  (ruler: 'king' | 'queen'): Tailor =>
  async ({ a, b, body, build, full, gold, seams, white }) => {
    const jewel = solid(ruler === 'king' ? hex('#b3142e') : hex('#2f6fd0'), 1.4, 50)
    const hangs = (turn: number) => 0.6 + 0.16 * Math.cos(turn)
    const chain = Array.from({ length: 17 }, (_, index) => {
      const turn = (index - 8) * 0.15
      return ball(bodyAt(turn, hangs(turn), build, 2.5), times([1, 1, 1], index % 2 ? 0.75 : 0.5), metal(gold), 9)
    })
    return {
      body: [
        await body(
          `${full(a)}<path d="M204 0h72v400h-72z" fill="${b}"/>${seams('M204 0V400M276 0V400', css(gold), 8)}${[150, 190, 230, 270].map((y) => `<circle cx="240" cy="${y}" r="7" fill="${css(gold)}"/>`).join('')}`,
          { folds: 0.9, gloss: 0.05 },
        ),
        band(
          build,
          ermine(white),
          () => [0.36, 0.9],
          (turn) => [0.56 + 0.03 * Math.cos(turn * 9), 1.5],
          0.06,
          0.9,
        ),
        roll(
          build,
          ermine(white),
          (front) => 1.5 - front * 0.3,
          (front) => 0.36 + front * 0.05,
        ),
        ...chain,
        ball(bodyAt(0, 0.81, build, 2.7), [1.5, 1.9, 0.7], metal(gold), 12),
        ball(bodyAt(0, 0.81, build, 3.2), [0.95, 1.3, 0.5], jewel, 12),
      ],
      head: ruler === 'king' ? crown(gold, hex('#c41f3c'), 9, 2.6) : crown(gold, hex('#3f7fd9'), 9, 3.4, 0.5),
      isRing: true,
    }
  }

/** Iron rings, row by row. */
const mail = solid(hex('#7d848d'), 0.5, 24, (spot) => {
  const [across, down] = [spot.u * 190, spot.v * 17]
  const ring = Math.hypot(((across + (Math.floor(down) % 2) * 0.5) % 1) - 0.5, (down % 1) - 0.5) * 2
  const shade = 0.25 + 0.75 * Math.exp(-(((ring - 0.72) / 0.3) ** 2))
  spot.red *= shade
  spot.green *= shade
  spot.blue *= shade
})

/** Scratches and hammer marks. */
const hammered = (spot: Spot) => {
  spot.nx += (noise(spot.x * 0.35 + 20, spot.y * 0.35 + 20) - 0.5) * 0.05
  spot.ny += (noise(spot.x * 0.35 + 60, spot.y * 0.35 + 40) - 0.5) * 0.05
}

/** Out of stories and feasts. */
export const legends = {
  king: court('king'),
  queen: court('queen'),
  knight: async ({ body, build, full, gold, main, seams }: SewingKit) => {
    const steel = metal(main, hammered)
    return {
      body: [
        await body(
          `<defs><linearGradient id="steel"><stop offset="0" stop-color="#4d555e"/><stop offset=".22" stop-color="#8b949e"/><stop offset=".36" stop-color="#dfe5ea"/><stop offset=".48" stop-color="#a9b2bb"/><stop offset=".5" stop-color="#f4f7f9"/><stop offset=".52" stop-color="#7c858f"/><stop offset=".68" stop-color="#b9c1c9"/><stop offset=".82" stop-color="#69727c"/><stop offset="1" stop-color="#3d444c"/></linearGradient></defs>${full('url(#steel)')}${seams('M96 190C170 226 220 236 240 262C260 236 310 226 384 190M110 232C180 262 222 272 240 298C258 272 300 262 370 232', '#3a4148', 5)}${seams('M96 185C170 221 220 231 240 257C260 231 310 221 384 185', css(gold), 4)}${seams('M240 126l20 24-20 34-20-34zM240 112v14M206 150h14M274 150h-14', css(gold), 4)}`,
          { folds: 0, gloss: 0.5, loose: 1.3 },
        ),
        band(
          build,
          mail,
          () => [0.24, 0.8],
          () => [0.55, 1.6],
          0,
          0.5,
        ),
        // Rounded plates lie over one another from the shoulder down the arm.
        ...[-1, 1].flatMap((side) =>
          [2, 1, 0].flatMap((plate) => {
            const [x, y, z] = bodyAt(side * 1.5, 0.55 + plate * 0.085, build, -3.6 + plate * 0.9)
            const size = 7.4 - plate * 0.5
            const rim = Array.from({ length: 41 }, (_, index): Vec => {
              const turn = (index / 40) * 2 * Math.PI
              return [x + Math.sin(turn) * size * 0.98, y - 1.4, z + Math.cos(turn) * size * 0.98]
            })
            return [ball([x, y, z], [size, 5.4, size], steel), tube(rim, () => 0.3, metal(gold), 8, true)]
          }),
        ),
      ],
      head: [],
    }
  },
  hero: async ({ b, body, build, full, gold, main, second }: SewingKit) => {
    return {
      body: [
        await body(
          `${full(css(main))}<path d="M240 96l66 26-12 58-54 42-54-42-12-58z" fill="${b}" stroke="${css(gold)}" stroke-width="7"/><path d="M252 116l-38 46h24l-10 36 40-48h-24z" fill="${css(gold)}"/>`,
          { folds: 0.25, loose: 0.4, gloss: 0.12 },
        ),
        band(
          build,
          solid(main, 0.1),
          () => [0.24, 0.5],
          () => [0.4, 0.8],
          0,
          0.2,
        ),
        // The cape lies over both shoulders.
        ...[-1, 1].map((side) =>
          sheet(
            40,
            40,
            (u, v): Vec => {
              const turn = side * mix(0.42 + 0.55 * v, 3.1, u)
              const pleat = Math.sin(u * 22) * 0.35 * smoothStep(v, 0, 0.5)
              return bodyAt(turn, mix(0.38 + 0.06 * (1 - u), 1, v), build, 1.5 + pleat + v * 1.6)
            },
            solid(second, 0.06, 14, folds),
          ),
        ),
      ],
      head: [],
    }
  },
  pirate: async ({ a, body, build, gold, main, seams, vee, white }: SewingKit) => {
    const felt = scaled(main, 0.3)
    return {
      body: [
        await body(`${vee(165, 62, css(white))}${seams('M204 66L276 108M276 66L204 108', '#9c8f80', 4)}`, {
          folds: 1.4,
        }),
        await body(
          `<path d="M-10 400V-40H166C180 120 192 260 196 400zM490 400V-40H314C300 120 288 260 284 400z" fill="${a}"/>${seams('M174 -40C188 120 200 260 204 400M306 -40C292 120 280 260 276 400', css(gold), 9)}${[120, 160, 200, 240].map((y) => `<circle cx="${174 + y / 16}" cy="${y}" r="6" fill="${css(gold)}"/><circle cx="${306 - y / 16}" cy="${y}" r="6" fill="${css(gold)}"/>`).join('')}`,
          { loose: 1.2 },
        ),
        roll(
          build,
          solid(main, 0.03, 12, folds),
          (front) => 1.5 - front * 0.5,
          (front) => 0.36 + front * 0.1,
          0.5,
        ),
      ],
      head: [
        cover(
          () => 0.4,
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
      covers: true,
    }
  },
  wizard: async ({ a, body, build, full, gold, main, second }: SewingKit) => {
    const star = (x: number, y: number, size: number) =>
      `<path transform="translate(${x} ${y}) scale(${size / 10})" d="M0-14L4-4L14 0L4 4L0 14L-4 4L-14 0L-4-4z" fill="${css(gold)}"/>`
    const stars = [
      [110, 130, 9],
      [150, 190, 13],
      [330, 130, 11],
      [376, 196, 9],
      [296, 216, 8],
      [196, 232, 7],
    ] as const
    return {
      body: [
        await body(`${full(a)}${stars.map(([x, y, size]) => star(x, y, size)).join('')}`, { folds: 1.3, loose: 0.9 }),
        band(
          build,
          solid(second, 0.05, 12, folds),
          () => [0.36, 1],
          () => [0.5, 1.6],
          0.05,
          0.7,
        ),
        ball(bodyAt(0, 0.52, build, 2.1), [1.5, 1.5, 0.7], metal(gold), 12),
        ball(bodyAt(0, 0.52, build, 2.7), [0.9, 0.9, 0.5], solid(hex('#37c2b0'), 1.4, 50), 12),
      ],
      head: [
        cone(main, 21, 0.55, 1.02),
        ...brim(main, 1, 1.75, (turn) => Math.cos(turn * 2) * 0.9 - 1),
        cover(
          () => 0.42,
          (high) => (high < 0.14 ? 1.7 : -2),
          metal(gold),
          60,
        ),
      ],
      covers: true,
    }
  },
  viking: async ({ a, body, build, full, gold, seams }: SewingKit) => {
    const pelt = fur(hex('#7a5a3e'))
    const iron = metal(hex('#8e959e'), hammered)
    return {
      body: [
        await body(
          `${full(a)}${seams('M110 60L380 330M370 60L100 330', '#3f2716', 24)}${seams('M110 60L380 330M370 60L100 330', '#6b4526', 16)}<circle cx="240" cy="192" r="30" fill="${css(gold)}"/><circle cx="240" cy="192" r="18" fill="none" stroke="#7a5316" stroke-width="4"/>`,
          { folds: 0.6, loose: 0.7 },
        ),
        band(
          build,
          pelt,
          () => [0.34, 1.4],
          (turn) => [0.57 + 0.03 * Math.sin(turn * 7), 2],
          0.05,
          1.6,
        ),
        roll(
          build,
          pelt,
          (front) => 2.3 - front * 0.3,
          (front) => 0.35 + front * 0.06,
        ),
      ],
      head: [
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
          const tilt = mix(0.42, 1.5, index / 8)
          return ball([0, 4.5 + Math.sin(tilt) * 10.8, Math.cos(tilt) * 11.2 - 4], [0.55, 0.55, 0.55], metal(gold), 8)
        }),
        ...[-1, 1].map((side) =>
          tube(
            Array.from({ length: 22 }, (_, index): Vec => {
              const share = index / 21
              return [side * (8.4 + Math.sin(share * 2.2) * 5.4), 8.5 + share * share * 9.5, -3.6]
            }),
            (share) => 1.75 * (1 - share) + 0.1 + 0.12 * Math.sin(share * 60) * (1 - share),
            solid(hex('#e9dcc3'), 0.3, 30, (spot) => {
              const dark = mix(1, 0.45, smoothStep(spot.v, 0.5, 1))
              spot.red *= dark
              spot.green *= dark
              spot.blue *= dark
            }),
            12,
          ),
        ),
      ],
      covers: true,
    }
  },
} satisfies Record<string, Tailor>
