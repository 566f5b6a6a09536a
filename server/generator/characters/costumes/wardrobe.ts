import type { Build } from '@server/generator/characters/body'
import { leather, linen, satin, twill, type Weave, wool } from '@server/generator/characters/costumes/fabrics'
import {
  creases,
  hemmed,
  line,
  placeOn,
  type Relief,
  sewn,
  shirtCollar,
  strip,
  type Tailor,
  whole,
  wound,
} from '@server/generator/characters/costumes/tailoring'
import { hall, polished } from '@server/generator/headwear/materials'
import { css, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { plus, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const white = hex('#e2e4e6')

/** Open in front down to its button, with lapels of the same cloth. */
async function jacket(build: Build, colour: Light, weave: Weave, button: number, strength = 0.8): Promise<Mesh[]> {
  const fill = css(colour)
  const half = (side: number) => (x: number) => 240 + side * x
  const panel = [-1, 1].map((side) => {
    const x = half(side)
    return `<path d="M${x(250)} 410V-60H${x(62)}C${x(64)} 60 ${x(46)} ${button - 70} ${x(-7)} ${button}C${x(-10)} ${button + 60} ${x(-9)} 350 ${x(-8)} 410z" fill="${fill}"/>`
  })
  const lapel = [-1, 1].map((side) => {
    const x = half(side)
    return `<path d="M${x(60)}-60C${x(62)} 60 ${x(44)} ${button - 70} ${x(-4)} ${button}C${x(40)} ${button - 40} ${x(84)} ${button - 90} ${x(104)} 128L${x(80)} 112L${x(112)} 92C${x(104)} 50 ${x(92)} 20 ${x(84)}-60z" fill="${fill}"/>`
  })
  const seams = line('M108 220H168', css(scaled(colour, 0.4)), 1.4)
  const relief = creases(strength)
  return [
    await sewn(build, { drawing: `${panel.join('')}${seams}`, weave, off: 1.3, relief }),
    await sewn(build, {
      drawing: lapel.join(''),
      weave,
      off: 1.85,
      relief: (across, down) => relief(across, down) * 0.6,
    }),
    ball(placeOn(build, 0.03, button + 14, 1.9), [0.85, 0.85, 0.4], hemmed(scaled(colour, 0.5), leather, [2, 2]), 12),
  ]
}

const buttons = (
  build: Build,
  colour: Light,
  off: number,
  places: readonly (readonly [x: number, height: number])[],
  size = 0.55,
): Mesh[] =>
  places.map(([x, height]) =>
    ball(placeOn(build, x / 15, height, off), [size, size, size * 0.5], hemmed(colour, satin, [1, 1]), 12),
  )

const shirt = async (build: Build, colour: Light, weave: Weave = linen): Promise<Mesh[]> => [
  await sewn(build, {
    drawing: `${whole(css(colour))}${line('M226-20V410M254-20V410', css(scaled(colour, 0.72)), 1.2)}`,
    ...{ weave, off: 0.45, relief: creases(0.55) },
  }),
  ...shirtCollar(build, colour, weave),
]

/** Air inside pushes it out between its seams. */
const blownUp: Relief = (across, down) =>
  creases(1.5)(across, down) + 0.35 * Math.abs(Math.sin(down * 0.42 + across * 0.05))

/** Worn at work, at parties and in other times. */
export const wardrobe = {
  astronaut: async ({ build, main, second, around }) => {
    const steel = polished(hex('#d5d9de'), hall(around), 0.03)
    /** Turned on a lathe. */
    const turnedRing = (profile: readonly (readonly [size: number, height: number])[], surface: Surface): Mesh =>
      sheet(
        180,
        (profile.length - 1) * 6,
        (u, v) => {
          const turn = (u - 0.5) * 2 * Math.PI
          const at = Math.min(v * (profile.length - 1), profile.length - 1.001)
          const [one, other] = [profile[Math.floor(at)]!, profile[Math.floor(at) + 1]!]
          const [size, height] = [mix(one[0], other[0], at % 1), mix(one[1], other[1], at % 1)]
          return [
            Math.sin(turn) * size,
            height + 1.6 - Math.cos(turn) * size * 0.05,
            Math.cos(turn) * size * 0.94 - 4.8,
          ]
        },
        surface,
        true,
      )
    const hose = (side: number, surface = hemmed(hex('#4b5560'), leather, [3, 40])) =>
      tube(
        Array.from({ length: 90 }, (_, index) => {
          const share = index / 89
          const bow = Math.sin(share * Math.PI)
          return placeOn(build, side * (0.42 + 0.06 * share + 0.3 * bow), mix(196, 62, share), 2.6 + bow * 1.6)
        }),
        (share) => 0.92 + 0.14 * Math.sin(share * 190),
        surface,
        14,
      )
    const grey = css(scaled(main, 0.62))
    return [
      await sewn(build, {
        drawing: `<path d="M-10-60H490V410H-10zM152 20a88 40 0 1 0 176 0a88 40 0 1 0-176 0z" fill-rule="evenodd" fill="${css(main)}"/>${line('M96 60C112 160 118 260 118 410M384 60C368 160 362 260 362 410M118 290H362', grey, 3)}<path d="M56 116h52v34H56z" fill="#274b8f"/><path d="M372 116h52v34h-52z" fill="${css(second)}"/>`,
        embroidery: `${line('M90 60C106 160 112 260 112 410M390 60C374 160 368 260 368 410', '#c9c3b6', 1.2)}<g fill="#f4f2ec"><circle cx="82" cy="133" r="9"/><path d="M60 141c14-16 34-20 46-16-14 2-28 8-40 20z"/></g>${line('M380 126H416M380 134H416M380 142H404', '#f4f2ec', 2.4)}`,
        ...{ weave: twill, off: 1.9, relief: blownUp },
      }),
      turnedRing(
        [
          [5.2 * build.neck, -11.4],
          [5.6 * build.neck, -12.8],
          [7, -14],
          [9.9, -14.6],
        ],
        hemmed(hex('#565d66'), twill, [60, 9]),
      ),
      turnedRing(
        [
          [9, -13.7],
          [9.2, -12.9],
          [10, -12.7],
          [10.6, -13.1],
          [10.6, -14.3],
        ],
        steel,
      ),
      turnedRing(
        [
          [10.6, -14.2],
          [10.85, -14.4],
          [10.85, -15.1],
          [10.6, -15.3],
        ],
        polished(second, hall(around), 0.03),
      ),
      turnedRing(
        [
          [10.6, -15.2],
          [11.2, -15.4],
          [11.4, -16],
          [11.4, -17.2],
          [10.9, -17.8],
        ],
        steel,
      ),
      ...[-0.95, -0.32, 0.32, 0.95].map((turn) =>
        ball(
          [Math.sin(turn) * 11.4, -14.8 - Math.cos(turn) * 0.6, Math.cos(turn) * 10.7 - 4.8],
          [0.9, 0.5, 0.5],
          steel,
          12,
        ),
      ),
      hose(-1),
      hose(1),
      await sewn(build, {
        drawing: `<rect x="170" y="176" width="140" height="92" rx="10" fill="#b9bec5"/><rect x="180" y="186" width="52" height="32" rx="4" fill="#15202b"/>${line('M184 203h12l5-9 7 17 6-11h14', '#59e0a0', 2)}<circle cx="256" cy="202" r="11" fill="#2c3138"/><circle cx="288" cy="202" r="11" fill="#2c3138"/><rect x="182" y="232" width="22" height="22" rx="3" fill="${css(second)}"/><rect x="212" y="232" width="22" height="22" rx="3" fill="#3a6fb8"/>${line('M250 238H298M250 248H298', '#5b626b', 3)}`,
        embroidery: line('M256 202l6-7M288 202l-5-8', '#e8eaee', 2.4),
        ...{ weave: satin, off: 4.6 },
      }),
    ]
  },
  chef: async ({ build, main }) => {
    const knots = [-1, 1].flatMap((side) =>
      [92, 142, 192, 242, 292].map((height) => [side * 3.4 + 0.4, height] as const),
    )
    return [
      await sewn(build, { drawing: whole(css(white)), weave: twill, off: 0.7, relief: creases(0.8) }),
      strip(
        build,
        [0.06, 2 * Math.PI - 0.06],
        (turn, across) => [mix(4 + 8 * (Math.cos(turn) * 0.5 + 0.5), 38, across), 0.6 + 0.25 * Math.sin(across * 3)],
        hemmed(white, twill, [42, 4]),
      ),
      // One front lies over the other.
      await sewn(build, {
        drawing: `<path d="M-10 410V-60H208C206 20 214 40 262 66C300 90 306 130 304 180L300 410z" fill="${css(white)}"/>`,
        ...{ weave: twill, off: 1.05, relief: creases(0.8) },
      }),
      ...buttons(build, main, 1.5, knots, 0.62),
      wound(build, main, satin, { thick: 1.5, top: 10, low: 34, folds: 2 }),
      ...[-1, 1].map((side) =>
        tube(
          [placeOn(build, 0, 50, 2.2), placeOn(build, side * 0.1, 66, 2.4), placeOn(build, side * 0.17, 92, 1.8)],
          (share) => 0.7 + 0.9 * share,
          hemmed(main, satin, [5, 5]),
          14,
        ),
      ),
      ball(placeOn(build, 0, 48, 2), [1.5, 1.25, 1], hemmed(main, satin, [4, 4]), 16),
    ]
  },
  doctor: async ({ build, main, around }) => {
    const steel = polished(hex('#d3d8de'), around, 0.05)
    const rubber = hemmed(hex('#1c2228'), leather, [4, 60])
    const hangs = (side: number): Vec[] =>
      Array.from({ length: 60 }, (_, index) => {
        const share = index / 59
        return placeOn(
          build,
          side * mix(2.6, 0.42 - 0.1 * (side < 0 ? share : 0), share ** 0.5),
          mix(22, side < 0 ? 232 : 210, share ** 1.4),
          mix(1.5, 2.6, smoothStep(share, 0.05, 0.4)),
        )
      })
    const end = hangs(1).at(-1)!
    return [
      ...(await shirt(build, main)),
      ...(await jacket(build, white, linen, 300, 1)),
      tube(hangs(-1), () => 0.36, rubber, 10),
      tube(hangs(1), () => 0.36, rubber, 10),
      ball(plus(end, [0, -1.3, 0.3]), [1.9, 1.9, 0.7], steel, 20),
      ball(plus(end, [0, -1.3, 0.75]), [1.4, 1.4, 0.4], hemmed(hex('#dfe2e4'), satin, [3, 3]), 20),
    ]
  },
  cowboy: async ({ build, main, second }) => {
    const [own, dark] = [css(main), css(scaled(main, 0.35))]
    const hide = '#5b3a20'
    const vest = [-1, 1].map((side) => {
      const x = (value: number) => 240 + side * value
      return `<path d="M${x(156)} 410C${x(146)} 300 ${x(150)} 160 ${x(168)} 86L${x(70)}-60C${x(76)} 120 ${x(58)} 220 ${x(40)} 410z" fill="${hide}"/>`
    })
    const stitches = [-1, 1].map((side) => {
      const x = (value: number) => 240 + side * value
      return `<path d="M${x(76)}-40C${x(82)} 120 ${x(64)} 220 ${x(46)} 410M${x(98)} 190h46" fill="none" stroke="#c69a61" stroke-width="1.3" stroke-dasharray="5 3"/>`
    })
    return [
      await sewn(build, {
        drawing: `<defs><pattern id="p" width="52" height="52" patternUnits="userSpaceOnUse"><rect width="52" height="52" fill="${own}"/><path d="M0 13H52M13 0V52" stroke="${dark}" stroke-width="15" opacity=".55"/><path d="M0 39H52M39 0V52" stroke="#e8dfcf" stroke-width="2.6" opacity=".6"/></pattern></defs>${whole('url(#p)')}${line('M240-20V410', dark, 1.6)}`,
        ...{ weave: twill, off: 0.6, relief: creases(1) },
      }),
      await sewn(build, {
        drawing: vest.join(''),
        embroidery: stitches.join(''),
        weave: leather,
        off: 1.5,
        relief: creases(0.45),
      }),
      ...buttons(
        build,
        hex('#efe8da'),
        1,
        [
          [0, 150],
          [0, 196],
          [0, 242],
          [0, 288],
        ],
        0.5,
      ),
      // A scarf folded to a triangle, its tip on the chest.
      await sewn(build, {
        drawing: `<path d="M140 0C170 90 214 140 240 168C266 140 310 90 340 0z" fill="${css(second)}"/>`,
        embroidery: `<g fill="#efe6d8">${Array.from({ length: 26 }, (_, index) => `<circle cx="${152 + ((index * 37) % 176)}" cy="${30 + ((index * 23) % 116)}" r="2.2"/>`).join('')}</g>`,
        ...{
          weave: linen,
          off: 2.1,
          relief: (across, down) => 0.8 * Math.abs(Math.sin(Math.abs(across) * 0.55 - down * 0.42)) ** 0.8,
        },
      }),
      wound(build, second, linen, { thick: 2, top: 10, low: 38, folds: 2.4 }),
    ]
  },
  suit: async ({ build, main, second }) => {
    const striped = `<defs><pattern id="s" width="22" height="22" patternUnits="userSpaceOnUse" patternTransform="rotate(-38)"><rect width="22" height="22" fill="${css(second)}"/><rect width="22" height="4" fill="${css(scaled(second, 0.3))}"/><rect y="5" width="22" height="1.4" fill="#b99a5e"/></pattern></defs>`
    return [
      ...(await shirt(build, white)),
      await sewn(build, {
        drawing: `${striped}<path d="M228 40H252L249 64L266 260L240 300L214 260L231 64z" fill="url(#s)"/>`,
        ...{ weave: satin, off: 1, relief: (across) => 0.35 * Math.cos(across * 0.5) },
      }),
      await sewn(build, {
        drawing: `${striped}<path d="M222 33Q240 38 258 33L250 62Q240 66 230 62z" fill="url(#s)"/>`,
        ...{ weave: satin, off: 1.5, relief: (across) => 0.7 * Math.cos(across * 0.8) },
      }),
      ...(await jacket(build, main, wool, 262)),
      await sewn(build, { drawing: '<path d="M326 212l10-14 9 7 10-10 9 17z" fill="#eeece8"/>', weave: linen, off: 2 }),
    ]
  },
} satisfies Record<string, Tailor>
