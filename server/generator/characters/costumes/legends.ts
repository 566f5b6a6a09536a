import { band, bodyAt, roll } from '@server/generator/characters/body'
import {
  brim,
  cone,
  crown,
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
import { plus, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const christmas: Tailor = async ({ a, body, full, furCollar, main, white }) => {
  return {
    body: [
      await body(`${full(a)}<rect x="218" width="44" height="400" fill="${css(white)}"/>`, { loose: 0.8 }),
      furCollar(2.1),
    ],
    head: [
      cone(main, 15, 0.9, 1.02),
      cover(
        () => 0.26,
        (high) => (high < 0.3 ? 2.9 * Math.sin(clamp(high / 0.3) * Math.PI) ** 0.5 + 0.2 : -2),
        fur(white),
        44,
      ),
      ball([8.2, 15.8, -4.4], [2.3, 2.3, 2.3], fur(white)),
    ],
    covers: true,
  }
}

const court =
  (ruler: 'king' | 'queen'): Tailor =>
  async ({ a, b, body, build, full, gold, seams, white }) => {
    const ermine = solid(white, 0, 20, (spot) => {
      const [u, v] = [spot.v * 34, spot.u * 9]
      const row = Math.floor(u)
      if (Math.hypot((u - row - 0.5) * 2.6, ((v + (row % 2) * 0.5) % 1) - 0.5) < 0.3)
        spot.red = spot.green = spot.blue = 0.02
      const deep = noise(spot.v * 260, spot.u * 70) - 0.5
      spot.nx += deep * 0.5
      spot.ny += deep * 0.5
    })
    return {
      body: [
        await body(
          `${full(a)}<path d="M214 0h52v400h-52z" fill="${b}"/>${seams('M214 0V400M266 0V400', css(gold), 5)}${[80, 140, 200, 260].map((y) => `<circle cx="240" cy="${y}" r="7" fill="${css(gold)}"/>`).join('')}`,
          { folds: 0.5, gloss: 0.05 },
        ),
        roll(
          build,
          ermine,
          (front) => 2.7 - front * 0.4,
          (front) => 0.42 + front * 0.12,
        ),
      ],
      head:
        ruler === 'king' ? crown(gold, hex('#c41f3c'), 9, 2.6) : crown(hex('#e6e2ea'), hex('#3f7fd9'), 7, 3.2, 0.42),
      covers: true,
    }
  }

/** Out of stories and feasts. */
export const legends = {
  santa: christmas,
  elf: christmas,
  witch: async ({ a, b, body, furCollar, main, seams, second, vee }: SewingKit) => {
    return {
      body: [await body(`${vee(120, 74, a)}${seams('M166 -40L240 120L314 -40', b, 7)}`), furCollar(0.7, second)],
      head: [
        cone(main, 19, -0.7, 1.02),
        brim(main, 1, 2.1, (turn) => Math.sin(turn * 2) * 1.1 - 0.8),
        cover(
          () => 0.42,
          (high) => (high < 0.16 ? 1.7 : -2),
          solid(second, 0.1),
          60,
        ),
      ],
      covers: true,
    }
  },
  vampire: async ({ a, body, build, second, vee, white }: SewingKit) => {
    return {
      body: [
        await body(`${vee(70, 50, css(white))}`, { folds: 0.3 }),
        await body(
          `<path d="M-10 400V-40H178C190 120 214 220 240 280C266 220 290 120 302 -40H490V400z" fill="${a}"/>`,
          { loose: 1 },
        ),
        // The collar stands up behind the head like wings.
        sheet(
          60,
          14,
          (u, v) => {
            const turn = 0.75 + u * (2 * Math.PI - 1.5)
            const base = bodyAt(turn, 0.42, build, 1.1)
            const back = (1 - Math.cos(turn)) * 0.5
            const rise = v * (5 + 7 * (1 - back) ** 0.7 + 3.5 * back)
            return [base[0] * (1 + v * 0.42), base[1] + rise, base[2] * (1 + v * 0.08) - v * 1.6]
          },
          {
            paint: (spot) => {
              ;[spot.red, spot.green, spot.blue] = second
              spot.gloss = 0.1
            },
          },
        ),
        ball(plus(bodyAt(0, 0.47, build, 1.2), [0, 0, 0.3]), [1.1, 1.3, 0.5], solid(second, 1, 24)),
      ],
      head: [],
    }
  },
  king: court('king'),
  queen: court('queen'),
  knight: async ({ a, body, build, dark, full, gold, main, seams }: SewingKit) => {
    const steel = {
      paint: (spot: Spot) => {
        ;[spot.red, spot.green, spot.blue] = main
        spot.gloss = 0.6
        spot.tight = 10
      },
    }
    return {
      body: [
        await body(
          `${full(a)}${seams('M240 0V400M60 150C140 210 340 210 420 150M40 260C140 310 340 310 440 260', dark, 3)}${seams('M240 92l26 30-26 42-26-42z', css(gold), 4)}`,
          { folds: 0, gloss: 0.9 },
        ),
        ...[0, 1, 2].map((plate) =>
          band(
            build,
            steel,
            () => [0.14 + plate * 0.1, 0.7 + plate * 0.5],
            () => [0.29 + plate * 0.1, 1.2 + plate * 0.55],
            0,
            0.3,
          ),
        ),
        ...[-1, 1].map((side) => ball(bodyAt(side * 1.5, 0.64, build, 0.2), [4.6, 3.6, 5.2], steel)),
      ],
      head: [],
    }
  },
  hero: async ({ a, b, body, build, full, gold, main, second }: SewingKit) => {
    return {
      body: [
        await body(
          `${full(a)}<path d="M240 84l58 26-12 56-46 42-46-42-12-56z" fill="${b}" stroke="${css(gold)}" stroke-width="6"/><path d="M250 108l-34 46h22l-8 34 34-46h-22z" fill="${css(gold)}"/>`,
          { folds: 0.15, loose: 0.4, gloss: 0.12 },
        ),
        band(
          build,
          solid(main, 0.1),
          () => [0.22, 0.5],
          () => [0.4, 0.8],
          0,
          0.2,
        ),
        roll(
          build,
          solid(second, 0.05, 12, folds),
          (front) => 1.9 - front * 0.9,
          (front) => 0.44 + front * 0.06,
          0.35,
        ),
      ],
      head: [],
    }
  },
  pirate: async ({ a, body, gold, main, seams, vee, white }: SewingKit) => {
    return {
      body: [
        await body(`${vee(150, 60, css(white))}${seams('M196 40L284 96M284 40L196 96', '#9c8f80', 3)}`, { folds: 1 }),
        await body(
          `<path d="M-10 400V-40H170C184 120 200 260 204 400zM490 400V-40H310C296 120 280 260 276 400z" fill="${a}"/>${seams('M178 -40C192 120 206 260 210 400M302 -40C288 120 274 260 270 400', css(gold), 6)}`,
          { loose: 1.1 },
        ),
      ],
      head: [
        cover(
          () => 0.4,
          (high) => 1 + 1.6 * smoothStep(high, 0, 0.6),
          solid(scaled(main, 0.35), 0.04, 10),
        ),
        brim(scaled(main, 0.35), 1, 1.5, (turn) => 5.6 * (0.5 + 0.5 * Math.cos(turn * 3 + Math.PI)) ** 0.7, 8.4),
        ball([0, 11.8, 7.2], [1.5, 1.6, 0.4], solid(white, 0.1)),
      ],
      covers: true,
    }
  },
  wizard: async ({ a, body, build, full, gold, main, second }: SewingKit) => {
    return {
      body: [
        await body(
          `${full(a)}${[
            [80, 180, 8],
            [130, 280, 12],
            [350, 210, 10],
            [400, 320, 8],
            [300, 320, 7],
            [190, 330, 6],
          ]
            .map(
              ([x, y, r]) =>
                `<path transform="translate(${x} ${y}) scale(${r! / 10})" d="M0-14L4-4L14 0L4 4L0 14L-4 4L-14 0L-4-4z" fill="${css(gold)}"/>`,
            )
            .join('')}`,
          { folds: 1.1, loose: 0.9 },
        ),
        roll(
          build,
          solid(second, 0.05, 12, folds),
          (front) => 1.7 - front * 0.4,
          (front) => 0.37 + front * 0.1,
        ),
      ],
      head: [
        cone(main, 21, 0.55, 1.02),
        brim(main, 1, 1.75, (turn) => Math.cos(turn * 2) * 0.9 - 1),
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
  viking: async ({ a, body, full, furCollar, gold, seams }: SewingKit) => {
    return {
      body: [
        await body(
          `${full(a)}${seams('M120 160L360 380M360 160L120 380', '#6b4526', 16)}<circle cx="240" cy="270" r="26" fill="${css(gold)}"/>`,
          { folds: 0.5, loose: 0.7 },
        ),
        furCollar(3.2, hex('#7a5a3e')),
      ],
      head: [
        cover(
          () => 0.32,
          () => 1.3,
          metal(hex('#9aa0a8')),
        ),
        cover(
          () => 0.3,
          (high) => (high < 0.14 ? 1.9 : -2),
          metal(gold),
          60,
        ),
        ...[-1, 1].map((side) =>
          tube(
            Array.from({ length: 14 }, (_, index): Vec => {
              const share = index / 13
              return [side * (8.4 + Math.sin(share * 2.2) * 5.4), 8.5 + share * share * 9.5, -3.6]
            }),
            (share) => 1.75 * (1 - share) + 0.1,
            solid(hex('#e9dcc3'), 0.3),
            12,
          ),
        ),
      ],
      covers: true,
    }
  },
  pharaoh: async ({ body, build, gold, main, white }: SewingKit) => {
    const striped = solid(gold, 0.6, 16, (spot) => {
      if (Math.sin(spot.y * 3.4 + Math.abs(spot.x) * 0.6) > 0.1) [spot.red, spot.green, spot.blue] = main
    })
    return {
      body: [
        await body(`<path d="M-10 400V260C120 250 360 250 490 260V400z" fill="${css(white)}"/>`, { folds: 0.8 }),
        ...[0, 1, 2, 3].map((row) =>
          band(
            build,
            row % 2 ? solid(main, 0.4) : metal(gold),
            () => [0.34 + row * 0.065, 0.5 + row * 0.12],
            () => [0.41 + row * 0.065, 0.6 + row * 0.12],
            0,
            0.2,
          ),
        ),
      ],
      head: [
        cover(
          (turn) => mix(-0.5, 0.4, smoothStep(0.5 + 0.5 * Math.cos(turn), 0.3, 0.85)),
          () => 1.1,
          striped,
          40,
        ),
        ...[-1, 1].map((side) =>
          sheet(
            16,
            24,
            (u, v) => {
              const [wide, y] = [mix(2, 4.6, Math.sin(v * 2.2)), 6 - v * 22]
              return [
                side * (8.2 + u * wide + v * 0.5),
                y,
                1.5 - u * 7 + Math.sin(u * Math.PI) * 1.4 + smoothStep(v, 0.5, 1) * 2.4,
              ]
            },
            striped,
          ),
        ),
        tube(
          [
            [0, 9.4, 5.8],
            [0, 11, 7.2],
            [0, 12.6, 6.4],
            [0, 13.4, 7.6],
          ],
          (share) => 0.7 - share * 0.3,
          metal(gold),
          10,
        ),
      ],
      covers: true,
    }
  },
} satisfies Record<string, Tailor>
