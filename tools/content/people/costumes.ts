import { noiseFrom } from '@server/generator/pixels/random'
import { css, hex, type Light, scaled } from '../render/colour'
import { ball, type Mesh, type Spot, type Surface, sheet, tube } from '../render/mesh'
import { clamp, mix, plus, smooth, type Vec } from '../render/vector'
import { type Build, band, bodyAt, type Cloth, clothBody, roll } from './body'
import { cloth } from './clothes'
import { cover, solid } from './extras'

export const costumes = [
  ...['santa', 'elf', 'witch', 'vampire', 'king', 'queen', 'knight', 'astronaut', 'hero', 'chef', 'doctor', 'pirate'],
  ...[
    'wizard',
    'kimono',
    'leather',
    'tuxedo',
    'gown',
    'graduate',
    'cowboy',
    'disco',
    'flapper',
    'racer',
    'viking',
    'pharaoh',
    'parka',
    'lei',
  ],
] as const
export type Costume = (typeof costumes)[number]

export interface Dress {
  body: Mesh[]
  /** Turns along with the head. */
  head: Mesh[]
  /** Hides all hair but what hangs below. */
  covers?: boolean
}

const noise = noiseFrom(21)
const fur = (colour: Light): Surface =>
  solid(colour, 0, 20, (spot: Spot) => {
    const deep = noise(spot.u * 40, spot.v * 150) + noise(spot.u * 90, spot.v * 330) * 0.6 - 0.8
    spot.nx += deep * 0.9
    spot.ny += deep * 0.9
    const shade = 0.9 + deep * 0.25
    spot.red *= shade
    spot.green *= shade
    spot.blue *= shade
  })
const metal = (colour: Light) => solid(scaled(colour, 0.8), 0.7, 16)
const folds = (spot: Spot) => {
  spot.nx += (noise(spot.u * 30, spot.v * 4) - 0.5) * 0.7
}

/** A tall hat that bends to one side. */
function cone(colour: Light, high: number, bend: number, wide = 1): Mesh {
  return sheet(
    48,
    24,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const size = (1 - v) ** 0.85 * wide
      const lean = bend * smooth(0.35, 1, v)
      return [
        Math.sin(turn) * 8.9 * size + lean * 7,
        9.2 + v * high - Math.abs(lean) * v * 7,
        Math.cos(turn) * 9.9 * size - 4.4,
      ]
    },
    solid(colour, 0.02, 10, folds),
    true,
  )
}

const brim = (colour: Light, from: number, to: number, curl: (turn: number) => number, high = 8.6): Mesh =>
  sheet(
    96,
    8,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const size = mix(from, to, v)
      return [Math.sin(turn) * 8.6 * size, high + curl(turn) * v * v, Math.cos(turn) * 9.6 * size - 4.4]
    },
    solid(colour, 0.02, 10),
    true,
  )

/** A ring of points on the head, every second one higher. */
function crown(colour: Light, gem: Light, points: number, high: number, only = 1): Mesh[] {
  const gold = metal(colour)
  const at = (turn: number, size: number, up: number): Vec => [
    Math.sin(turn) * 7.5 * size,
    10.4 + up,
    Math.cos(turn) * 8.6 * size - 4.2,
  ]
  const body = sheet(
    points * 12,
    6,
    (u, v) => {
      const turn = (u - 0.5) * 2 * Math.PI * only
      const spike = Math.abs(((u * points) % 1) - 0.5) * 2
      return at(turn, 1 + v * 0.12, v * (1.5 + high * (1 - spike) ** 1.2 * (only < 1 ? Math.cos(turn * 0.9) : 1)))
    },
    gold,
  )
  const gems = Array.from({ length: points }, (_, index) => {
    const turn = ((index + 0.5) / points - 0.5) * 2 * Math.PI * only
    const top = 1.5 + high * (only < 1 ? Math.cos(turn * 0.9) : 1)
    return [
      ball(at(turn, 1.13, top + 0.3), [0.5, 0.5, 0.5], gold, 8),
      ball(at(turn, 1.05, 0.9), [0.6, 0.6, 0.45], solid(gem, 1.2, 30), 8),
    ]
  }).flat()
  return [body, ...gems]
}

/** The costume in a main and a second colour. */
export async function costumed(
  costume: Costume,
  main: Light,
  second: Light,
  build: Build,
  seed: number,
): Promise<Dress> {
  const body = (drawing: string, more: Partial<Cloth> = {}) => clothBody({ folds: 0.6, drawing, ...more }, build, seed)
  const [a, b] = [css(main), css(second)]
  const dark = css(scaled(main, 0.5))
  const white = hex('#f1ece4')
  const gold = hex('#d9a13c')
  const full = (color: string) => `<rect x="-10" y="-40" width="500" height="450" fill="${color}"/>`
  const vee = (depth: number, wide: number, color: string) =>
    `<path d="M-10 400V-40H${240 - wide}L240 ${depth}L${240 + wide} -40H490V400z" fill="${color}"/>`
  const furCollar = (size = 2, colour = white) =>
    roll(
      build,
      fur(colour),
      (front) => size * (1.15 - front * 0.2),
      (front) => 0.37 + front * 0.08,
    )
  const seams = (path: string, color: string, size = 2) =>
    `<path d="${path}" fill="none" stroke="${color}" stroke-width="${size}" stroke-linecap="round"/>`
  switch (costume) {
    case 'santa':
    case 'elf':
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
    case 'witch':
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
    case 'vampire':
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
              part: 'cloth',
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
    case 'king':
    case 'queen': {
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
          costume === 'king'
            ? crown(gold, hex('#c41f3c'), 9, 2.6)
            : crown(hex('#e6e2ea'), hex('#3f7fd9'), 7, 3.2, 0.42),
        covers: true,
      }
    }
    case 'knight': {
      const steel = {
        part: 'cloth' as const,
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
    }
    case 'astronaut':
      return {
        body: [
          await body(
            `${full(a)}${seams('M100 120V400M380 120V400M120 230H360', css(scaled(main, 0.72)), 3)}<rect x="170" y="150" width="140" height="74" rx="12" fill="${css(scaled(main, 0.82))}"/><rect x="186" y="164" width="34" height="20" rx="4" fill="${b}"/><circle cx="246" cy="175" r="9" fill="#d9483b"/><circle cx="280" cy="175" r="9" fill="#3f86d9"/><rect x="186" y="196" width="108" height="9" rx="4" fill="#23262e"/><circle cx="90" cy="170" r="24" fill="${b}"/><path d="M78 180l12-26 12 26z" fill="#fff"/>`,
            { loose: 1.4, folds: 0.8 },
          ),
          roll(
            build,
            metal(hex('#b9c0c9')),
            () => 1.25,
            (front) => 0.4 + front * 0.09,
          ),
          roll(
            build,
            solid(second, 0.2),
            () => 0.8,
            (front) => 0.34 + front * 0.11,
          ),
        ],
        head: [],
      }
    case 'hero':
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
    case 'chef':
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
              const puff =
                1.06 + 0.4 * Math.sin(v * Math.PI * 0.62) + 0.05 * Math.sin(turn * 11) * Math.sin(v * Math.PI)
              const size = v > 0.72 ? puff * Math.sqrt(Math.max(0, 1 - ((v - 0.72) / 0.28) ** 2)) : puff
              return [
                Math.sin(turn) * 7.6 * size,
                10.6 + 8.4 * Math.min(1, v * 1.25),
                Math.cos(turn) * 8.6 * size - 4.2,
              ]
            },
            solid(white, 0, 20),
            true,
          ),
        ],
        covers: true,
      }
    case 'doctor':
      return {
        body: [
          await body(vee(100, 60, a), { folds: 0.3 }),
          await body(
            `<path d="M-10 400V-40H176C190 120 206 230 216 400zM490 400V-40H304C290 120 274 230 264 400z" fill="${css(white)}"/>${seams('M176 -40C180 60 190 160 208 230L186 150L150 118L170 96L156 0M304 -40C300 60 290 160 272 230L294 150L330 118L310 96L324 0', '#c9c3ba', 2)}<path d="M320 220h70v8h-70z" fill="#c9c3ba"/>`,
            { loose: 1 },
          ),
          tube(
            [-1.05, -0.75, -0.5, -0.3, -0.12, 0, 0.12, 0.3, 0.5, 0.75, 1.05].map((turn) =>
              bodyAt(turn, 0.44 + 0.2 * (1 - Math.abs(turn)), build, 1.9),
            ),
            () => 0.32,
            solid(hex('#22252b'), 0.3),
            8,
          ),
          ball(bodyAt(0.03, 0.72, build, 1.9), [1.3, 1.3, 0.6], metal(hex('#c9ced6'))),
        ],
        head: [],
      }
    case 'pirate':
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
            (high) => 1 + 1.6 * smooth(0, 0.6, high),
            solid(scaled(main, 0.35), 0.04, 10),
          ),
          brim(scaled(main, 0.35), 1, 1.5, (turn) => 5.6 * (0.5 + 0.5 * Math.cos(turn * 3 + Math.PI)) ** 0.7, 8.4),
          ball([0, 11.8, 7.2], [1.5, 1.6, 0.4], solid(white, 0.1)),
        ],
        covers: true,
      }
    case 'wizard':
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
    case 'kimono':
      return {
        body: [
          await body(`${vee(104, 54, css(white))}`, { folds: 0.2, loose: 0.4 }),
          await body(
            `<defs><pattern id="p" width="96" height="96" patternUnits="userSpaceOnUse"><rect width="96" height="96" fill="${a}"/><g fill="${b}">${[0, 72, 144, 216, 288].map((turn) => `<ellipse cx="48" cy="34" rx="8" ry="12" transform="rotate(${turn} 48 48)"/>`).join('')}</g><circle cx="48" cy="48" r="5" fill="${css(gold)}"/></pattern></defs><path d="M-10 400V-40H172L240 150L308 -40H490V400z" fill="url(#p)"/>${seams('M164 -40L262 240', dark, 15)}${seams('M316 -40L206 262', b, 15)}<rect y="300" width="480" height="100" fill="${css(gold)}"/>`,
            { folds: 0.4, loose: 0.9 },
          ),
        ],
        head: [],
      }
    case 'leather':
      return {
        body: [
          await body(`${vee(60, 62, b)}`, { folds: 0.7 }),
          await body(
            `<path d="M-10 400V-40H172C182 130 196 250 232 400zM490 400V-40H308C298 100 284 210 250 400z" fill="${a}"/>${seams('M176 -40C186 130 200 250 236 400', '#b9bec6', 4)}${seams('M172 -20L150 96L206 170M308 -20L330 96L276 170', dark, 3)}`,
            { folds: 0.8, loose: 1.1, gloss: 0.55 },
          ),
          band(
            build,
            solid(main, 0.5, 12),
            () => [0.22, 0.9],
            (turn) => [0.42 + 0.08 * Math.max(0, Math.cos(turn)), 1.7],
            0.5,
            0.5,
          ),
        ],
        head: [],
      }
    case 'tuxedo':
      return {
        body: [
          await body(
            `${full(css(white))}${[110, 160, 210].map((y) => `<circle cx="240" cy="${y}" r="4" fill="#15161a"/>`).join('')}`,
            { folds: 0.2, loose: 0.35 },
          ),
          band(
            build,
            cloth(white),
            () => [0.2, 0.7],
            () => [0.37, 0.8],
            0.1,
            0.3,
          ),
          await body(
            `<path d="M-10 400V-40H180C188 100 206 210 240 290C274 210 292 100 300 -40H490V400z" fill="${a}"/><path d="M180 -40C188 100 206 210 240 290L180 170L152 0V-40zM300 -40C292 100 274 210 240 290L300 170L328 0V-40z" fill="${css(scaled(main, 0.4))}"/>`,
            { folds: 0.3, loose: 0.95 },
          ),
          ...[-1, 1].map((side) =>
            ball(plus(bodyAt(0, 0.37, build, 1.1), [side * 1.5, 0, 0]), [1.5, 1.05, 0.6], solid(second, 0.2)),
          ),
          ball(bodyAt(0, 0.37, build, 1.4), [0.55, 0.7, 0.6], solid(second, 0.2)),
        ],
        head: [],
      }
    case 'gown':
      return {
        body: [
          await body(
            `<path d="M-10 400V230C70 214 130 150 170 130C210 112 226 140 240 150C254 140 270 112 310 130C350 150 410 214 490 230V400z" fill="${a}"/>`,
            { folds: 0.9, gloss: 0.3, loose: 0.6 },
          ),
          ...Array.from({ length: 31 }, (_, index) => {
            const turn = ((index - 15) / 15) * 2.4
            return ball(
              bodyAt(turn, 0.4 + 0.07 * Math.cos(turn), build, 0.45),
              [0.55, 0.55, 0.55],
              solid(second, 0.9, 20),
              7,
            )
          }),
        ],
        head: [],
      }
    case 'graduate':
      return {
        body: [
          await body(`${vee(80, 50, css(white))}`, { folds: 0.2 }),
          await body(`${vee(180, 60, a)}${seams('M172 -40L240 180L308 -40', b, 22)}`, { folds: 1, loose: 0.9 }),
        ],
        head: [
          cover(
            () => 0.36,
            () => 1.1,
            solid(main, 0.02),
          ),
          sheet(8, 8, (u, v) => [(u - 0.5) * 25, 15 + (v - 0.5) * 3, (v - 0.5) * 25 - 3.4], solid(main, 0.03)),
          tube(
            [
              [0, 15.2, -3],
              [6, 15.3, 2],
              [11, 14.6, 5],
              [11.4, 9, 5.4],
              [11.2, 5, 5.4],
            ],
            (share) => (share > 0.75 ? 0.7 : 0.2),
            solid(second),
            8,
          ),
        ],
        covers: true,
      }
    case 'cowboy':
      return {
        body: [
          await body(
            `<defs><pattern id="p" width="48" height="48" patternUnits="userSpaceOnUse"><rect width="48" height="48" fill="${a}"/><path d="M0 12H48M12 0V48" stroke="${dark}" stroke-width="12" opacity=".45"/><path d="M0 36H48M36 0V48" stroke="#fff" stroke-width="3" opacity=".4"/></pattern></defs><path d="M-10 400V-40H490V400z" fill="url(#p)"/>${seams('M240 0V400', dark)}`,
          ),
          roll(
            build,
            solid(second, 0.02, 12, folds),
            (front) => 1.1 + front * 0.9,
            (front) => 0.34 + front * 0.12,
          ),
        ],
        head: [
          cover(
            () => 0.4,
            (high, turn) =>
              1 + 3.4 * smooth(0, 0.6, high) - 2 * smooth(0.75, 1, high) * (0.6 + 0.4 * Math.cos(turn * 2)),
            solid(hex('#8a5a34'), 0.03, 10),
          ),
          brim(hex('#8a5a34'), 1, 1.95, (turn) => 4.4 * Math.sin(turn) ** 2 - 1.2, 8.4),
          cover(
            () => 0.4,
            (high) => (high < 0.13 ? 1.75 : -2),
            solid(hex('#3b2415')),
            60,
          ),
        ],
        covers: true,
      }
    case 'disco':
      return {
        body: [
          await clothBody({ folds: 0.2, gloss: 0.5, drawing: `${vee(170, 64, a)}` }, build, seed),
          band(
            build,
            solid(second, 0.25),
            (turn) => [0.24 + 0.12 * Math.max(0, Math.cos(turn)), 0.9],
            (turn) => [0.42 + 0.2 * Math.max(0, Math.cos(turn)) ** 2, 1.6],
            0.5,
            0.5,
          ),
          ball(bodyAt(0, 0.66, build, 1), [1.2, 1.2, 0.4], metal(gold)),
        ],
        head: [],
      }
    case 'flapper':
      return {
        body: [
          await body(
            `<path d="M-10 400V250C80 220 128 150 140 -40H166C170 90 200 196 240 200S310 90 314 -40H340C352 150 400 220 490 250V400z" fill="${a}"/>${Array.from({ length: 12 }, (_, index) => seams(`M${index * 44} 300l22 30l22 -30M${index * 44} 330l22 30l22 -30`, css(gold), 2.4)).join('')}`,
            { gloss: 0.3 },
          ),
          ...[0, 1].flatMap((row) =>
            Array.from({ length: 41 }, (_, index) => {
              const turn = ((index - 20) / 20) * 1.9
              return ball(
                bodyAt(turn, 0.42 + row * 0.06 + (0.12 + row * 0.1) * Math.max(0, Math.cos(turn)), build, 0.9),
                [0.45, 0.45, 0.45],
                solid(white, 0.9, 20),
                6,
              )
            }),
          ),
        ],
        head: [
          cover(
            (turn) => 0.36 + Math.cos(turn) * 0.06,
            (high) => (high < 0.12 ? 2 : -2),
            solid(second, 0.3),
            60,
          ),
          tube(
            [
              [6.4, 9, 2.5],
              [8, 13, 2.5],
              [8.6, 17, 1],
              [7.8, 20.5, -1],
            ],
            (share) => 0.3 + Math.sin(share * Math.PI) * 1.5,
            fur(white),
            12,
          ),
        ],
      }
    case 'racer':
      return {
        body: [
          await body(
            `${full(a)}<path d="M-10 130C120 170 180 190 240 190S360 170 490 130V180C360 226 300 240 240 240S120 226 -10 180z" fill="${b}"/>${seams('M240 40V400', dark, 3)}<circle cx="330" cy="130" r="24" fill="#fff"/><text x="330" y="140" font-family="DejaVu Sans" font-weight="700" font-size="28" text-anchor="middle" fill="#15161a">7</text>`,
            { folds: 0.5, loose: 0.8 },
          ),
          band(
            build,
            cloth(second),
            () => [0.16, 0.7],
            () => [0.38, 1],
            0,
            0.3,
          ),
        ],
        head: [],
      }
    case 'viking':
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
    case 'pharaoh': {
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
            (turn) => mix(-0.5, 0.4, smooth(0.3, 0.85, 0.5 + 0.5 * Math.cos(turn))),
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
                  1.5 - u * 7 + Math.sin(u * Math.PI) * 1.4 + smooth(0.5, 1, v) * 2.4,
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
    }
    case 'parka':
      return {
        body: [
          await body(`${full(a)}${seams('M240 60V400', dark, 5)}${seams('M60 220H210M270 220H420', dark, 3)}`, {
            folds: 0.9,
            loose: 1.5,
          }),
          furCollar(3, second),
        ],
        head: [],
      }
    case 'lei':
      return {
        body: [
          await body(
            `<defs><pattern id="p" width="110" height="110" patternUnits="userSpaceOnUse"><rect width="110" height="110" fill="${a}"/><path d="M20 90C10 60 30 30 60 20C56 50 46 76 20 90z" fill="${b}"/><path d="M70 100C66 76 84 60 104 58C100 80 90 96 70 100z" fill="#fff" opacity=".75"/></pattern></defs>${vee(110, 60, 'url(#p)')}`,
          ),
          ...Array.from({ length: 26 }, (_, index) => {
            const turn = ((index - 12.5) / 13) * 2.9
            const tone = [hex('#f05a78'), hex('#ffd166'), hex('#ff9a4d'), white][index % 4]!
            return ball(
              bodyAt(turn, 0.4 + 0.14 * Math.max(0, Math.cos(turn)), build, 1.2),
              [1.25, 1.2, 1],
              fur(tone),
              8,
            )
          }),
        ],
        head: [],
      }
  }
}
