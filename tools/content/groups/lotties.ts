/*
 * Builds vector animations out of shapes and keyframes and writes each as a JSON file. The
 * functions return whole animations, a table ties them to their target paths, and the tasks at the
 * end call them and write the result. Within a list of layers or shapes, what comes first lies on
 * top, so a background stands last. Keyframes are objects from a frame number to a value, and in
 * the animations that run in a circle the last value equals the first.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { animation, box, disc, fill, type Layer, part, path, type Shape, stroke, together } from '../lottie'
import type { Task } from '../task'

const [teal, _blue, violet, gold, rose] = ['#19d3be', '#3f8cff', '#7b5cff', '#ffd166', '#ff7d9a']

/** A four-pointed light that opens and closes. */
const spark = (x: number, y: number, size: number, start: number, color: string, frames: number): Layer => ({
  shapes: [
    path(
      [
        [0, -10, -1, 8, 1, 8],
        [10, 0, -8, -1, -8, 1],
        [0, 10, 1, -8, -1, -8],
        [-10, 0, 8, 1, 8, -1],
      ],
      true,
    ),
    fill(color),
  ],
  at: [x, y],
  size: { 0: [0, 0], [start]: [0, 0], [start + 16]: [size * 10, size * 10], [start + 34]: [0, 0], [frames]: [0, 0] },
  turn: { [start]: -20, [start + 34]: 25 },
})

/**
 * A point of a path is x, y and then the handles of the curve before and after it. The handles are
 * relative to their point, which is why x and y are added to the points but not to them.
 */
const person = (x: number, y: number, color: string): Shape[] => [
  together([disc(x, y - 13, 24), fill(color)]),
  together([
    path(
      [
        [x - 24, y + 24, 0, 0, 0, -17],
        [x, y + 3, -15, 0, 15, 0],
        [x + 24, y + 24, 0, -17, 0, 0],
      ],
      true,
    ),
    fill(color),
  ]),
]

/** A card with a picture on it: sky, sun and a hill. */
const card = (width: number, height: number, colours: readonly [string, string, string]): Shape[] => [
  together([
    path(
      [
        [-width / 2 + 8, height / 2 - 8],
        [-width / 6, -2, -8, 0, 8, 0],
        [width / 10, height / 4],
        [width / 4, height / 10, -6, 0, 6, 0],
        [width / 2 - 8, height / 2 - 8],
      ],
      true,
    ),
    fill(colours[1]),
  ]),
  together([disc(width / 5, -height / 5, width / 5), fill(colours[2])]),
  together([box(0, 0, width - 12, height - 12, 10), fill(colours[0])]),
  together([box(0, 0, width, height, 15), fill('#ffffff')]),
]

const bell = (): object => {
  // The swing dies down from 16 degrees through -13, 9 and -6, then rests until the end. Bell and
  // clapper both hang from 160, 82, because each has its anchor there: the bell at its knob, the
  // clapper 98 above its own middle. The clapper turns further and later, 24 degrees at frame 18
  // against 16 at frame 14, and so seems to lag behind. Moving one of the two means moving the
  // other.
  const swing = { 0: 0, 14: 16, 28: -13, 42: 9, 56: -6, 70: 0, 150: 0 }
  // Every moving layer ends at frame 150 with the value it had at 0, so the animation can start
  // again without a jump.
  return animation(320, 260, 150, [
    {
      shapes: [disc(0, 0, 44), fill(rose)],
      at: [206, 76],
      size: { 0: [0, 0], 40: [0, 0], 56: [115, 115], 66: [100, 100], 138: [100, 100], 150: [0, 0] },
    },
    {
      shapes: [
        together([
          path(
            [
              [-46, 40, 0, 0, 12, -10],
              [-36, 0, 0, 20, 0, -32],
              [0, -44, -24, 0, 24, 0],
              [36, 0, 0, -32, 0, 20],
              [46, 40, -12, -10, 0, 0],
            ],
            true,
          ),
          fill('#ffffff'),
        ]),
        together([box(0, 42, 104, 13, 6.5), fill('#ffffff')]),
        together([disc(0, -48, 16), fill('#ffffff')]),
      ],
      at: [160, 82],
      anchor: [0, -48],
      turn: swing,
    },
    {
      shapes: [disc(0, 0, 30), fill(gold)],
      at: [160, 82],
      anchor: [0, -98],
      turn: { 0: 0, 18: 24, 34: -18, 50: 12, 64: -6, 78: 0, 150: 0 },
    },
    ...[-1, 1].map(
      (side): Layer => ({
        shapes: [
          path([
            [side * 74, -34, 0, 0, side * 12, 16],
            [side * 74, 26, side * 12, -16, 0, 0],
          ]),
          stroke('#ffffff', 7),
        ],
        at: [160, 120],
        opacity: { 0: 0, 10: 80, 44: 80, 62: 0, 150: 0 },
      }),
    ),
    {
      shapes: [disc(0, 0, 190), fill(violet, 45)],
      at: [160, 130],
      size: { 0: [92, 92], 75: [104, 104], 150: [92, 92] },
    },
  ])
}

/** Pictures that find their way to someone. */
const found = (colours: readonly (readonly [string, string, string])[], turns: boolean): object =>
  animation(320, 260, 180, [
    { shapes: person(0, 0, '#ffffff'), at: [160, 138], size: { 0: [104, 104], 90: [112, 112], 180: [104, 104] } },
    { shapes: [disc(0, 0, 100), fill('#0b6fb8')], at: [160, 134] },
    ...colours.map((tones, index): Layer => {
      // Spreads the pictures evenly round the person; the 0.4 turns them all a little, so that the
      // first isn't exactly at the right.
      const angle = (index / colours.length) * 2 * Math.PI - 0.4
      // The first picture ends up at about 267, 97. Across the ellipse x stays within 44 to 276
      // and y within 42 to 222, which leaves room for half a card of 72 inside 320 by 260.
      const [x, y] = [160 + Math.cos(angle) * 116, 132 + Math.sin(angle) * 90]
      // Each picture sets out 18 frames after the one before and needs 34 to arrive. It has to be
      // there before frame 150, when all go back: the seventh would arrive at 142, but an eighth
      // only at 160, after its way back should have begun.
      const start = index * 18
      return {
        shapes: card(72, 72, tones),
        at: { 0: [160, 134], [start]: [160, 134], [start + 34]: [x, y], 150: [x, y], 180: [160, 134] },
        size: { 0: [0, 0], [start]: [0, 0], [start + 34]: [100, 100], 150: [100, 100], 180: [0, 0] },
        turn: turns ? { [start]: -60, [start + 34]: index % 2 ? 9 : -9 } : 0,
      }
    }),
    { shapes: [disc(0, 0, 214, 160), stroke('#ffffff', 2.5, 45), part(0, 72, { 0: 0, 180: 360 })], at: [160, 132] },
  ])

/**
 * The ring needs a turn of -90 to begin at the top. It closes at frame 60, and the tick starts to
 * grow at 56, so the one seems to bring the other. The lights start at 40, 70 and 110, and the
 * last is gone at 144, before everything shrinks for the next round.
 */
const gifts = (): object =>
  animation(320, 260, 180, [
    spark(76, 66, 1.7, 40, gold, 180),
    spark(248, 82, 1.3, 70, '#ffffff', 180),
    spark(232, 188, 1.5, 110, teal, 180),
    {
      shapes: [
        together([
          path([
            [-15, 0],
            [-4, 11],
            [17, -12],
          ]),
          stroke('#ffffff', 8),
        ]),
        together([disc(0, 0, 54), fill(teal)]),
      ],
      at: [212, 176],
      size: { 0: [0, 0], 56: [0, 0], 74: [116, 116], 84: [100, 100], 166: [100, 100], 180: [0, 0] },
    },
    { shapes: person(0, 0, '#ffffff'), at: [160, 134], size: [170, 170] },
    { shapes: [disc(0, 0, 150), fill(violet)], at: [160, 132] },
    {
      shapes: [disc(0, 0, 182), stroke(gold, 7), part(0, { 0: 0, 60: 100, 160: 100, 180: 0 })],
      at: [160, 132],
      turn: -90,
    },
  ])

/** A finger that moves over a picture, as the magnifier wants it. */
const swipe = (): object => {
  // The finger and the circle at its tip share this path, so they can't drift apart. It comes back
  // to its first point at frame 120.
  const way = { 0: [62, 124], 60: [138, 112], 120: [62, 124] }
  const finger: Shape[] = [
    together([
      path(
        [
          [-8, 34, 0, 0, 0, -14],
          [-8, -22, 0, 0, 0, -11],
          [8, -22, 0, -11, 0, 0],
          [8, 6, 0, 0, 14, -2],
          [36, 16, -2, -8, 4, 14],
          [24, 52, 6, -8, -6, 8],
          [-14, 52, 8, 6, -8, -6],
          [-30, 22, -2, 8, 2, -10],
          [-8, 26, -10, -8, 0, 0],
        ],
        true,
      ),
      stroke('#2b2f45', 5),
      fill('#ffffff'),
    ]),
  ]
  // The line is drawn only on the way to the right. Its front arrives at frame 40 and its tail at
  // 60, when nothing of it is left; at 61 both jump back to 0 unseen and stay there while the
  // finger returns.
  return animation(200, 200, 120, [
    { shapes: finger, at: way },
    {
      shapes: [disc(0, -24, 46), stroke('#ffffff', 4, { 0: 90, 60: 50, 120: 90 }), fill('#ffffff', 22)],
      at: way,
      size: { 0: [100, 100], 30: [118, 118], 60: [100, 100], 90: [118, 118], 120: [100, 100] },
    },
    {
      shapes: [
        path([
          [52, 60],
          [148, 60],
        ]),
        stroke('#ffffff', 4, 45),
        part({ 0: 0, 60: 100, 61: 0, 120: 0 }, { 0: 0, 40: 100, 60: 100, 61: 0, 120: 0 }),
      ],
      at: [0, 0],
    },
  ])
}

/**
 * The app's mark in the middle of a page. Its ground stands from the first picture, as on the launch screen of index.html;
 * a person appears on it, then the light beside them.
 */
const opening = (spins: boolean): object => {
  // The middle of the 360 by 780 page; every layer is placed from here, so the mark moves as one.
  const [x, y] = [180, 390]
  // This one plays once to a finished mark and does not return to its start. The head grows until
  // frame 16, the shoulders from 4 to 20 and the light from 14 on, while the ground swells to 108
  // and settles. Its gradient runs from corner to corner of the 94 wide box. The stops are a place
  // followed by red, green and blue as shares of 255, so 0.098, 0.827, 0.745 is the teal #19d3be.
  return animation(360, 780, 36, [
    {
      shapes: [
        path(
          [
            [0, -10, -1, 8, 1, 8],
            [10, 0, -8, -1, -8, 1],
            [0, 10, 1, -8, -1, -8],
            [-10, 0, 8, 1, 8, -1],
          ],
          true,
        ),
        fill('#ffffff'),
      ],
      at: [x + 28, y - 28],
      size: { 0: [0, 0], 14: [0, 0], 26: [130, 130], 34: [95, 95] },
      turn: spins ? { 14: -90, 34: 0 } : 0,
    },
    {
      shapes: [disc(0, 0, 29), fill('#ffffff')],
      at: { 0: [x, y + 8], 16: [x, y - 14] },
      size: { 0: [0, 0], 16: [100, 100] },
    },
    {
      shapes: [
        path(
          [
            [-27, 21, 0, 0, 2.5, -13.5],
            [0, 0, -14.5, 0, 14.5, 0],
            [27, 21, -2.5, -13.5, 0, 3],
            [22, 26, 3, 0, 0, 0],
            [-22, 26, 0, 0, -3, 0],
          ],
          true,
        ),
        fill('#ffffff'),
      ],
      at: { 0: [x, y + 32], 4: [x, y + 32], 20: [x, y + 6] },
      size: { 0: [0, 0], 4: [0, 0], 20: [100, 100] },
    },
    {
      shapes: [
        together([
          box(0, 0, 94, 94, 27.5),
          {
            ty: 'gf',
            o: { a: 0, k: 100 },
            r: 1,
            t: 1,
            s: { a: 0, k: [-47, -47] },
            e: { a: 0, k: [47, 47] },
            g: { p: 2, k: { a: 0, k: [0, 0.098, 0.827, 0.745, 1, 0.247, 0.549, 1] } },
          },
        ]),
      ],
      at: [x, y],
      size: { 0: [100, 100], 10: [108, 108], 26: [100, 100] },
    },
  ])
}

/**
 * The values are functions, so nothing is built until a file is made. The same swipe goes to two
 * places, and the two openings differ only in whether the light turns as it grows.
 */
const files: Record<string, () => object> = {
  'packages/gui_widgets/assets/lotties/general/notification.json': bell,
  'packages/gui_widgets/assets/lotties/general/trackingA.json': () =>
    found(
      [
        ['#ffd9b0', '#e8795c', '#fff3c4'],
        ['#c9f0e4', '#2f9a8c', '#ffffff'],
        ['#e4d4ff', '#7a62d0', gold],
        ['#ffd0dc', '#d0507a', '#ffffff'],
      ],
      true,
    ),
  'packages/gui_widgets/assets/lotties/general/trackingB.json': () =>
    found(
      [
        ['#cfe4ff', '#3f7fd0', gold],
        ['#ffe6b8', '#e08a3c', '#ffffff'],
        ['#d8f4d0', '#4f9460', gold],
      ],
      false,
    ),
  'packages/gui_widgets/assets/lotties/auth/advice_login.json': gifts,
  'packages/gui_widgets/assets/lotties/general/hand_swipe.json': swipe,
  'assets/lotties/general/hand_swipe.json': swipe,
  'assets/lotties/splash2.json': () => opening(false),
  'assets/splash/splash.json': () => opening(true),
}

/** Numbers with more digits than a screen can show only make the file larger. */
const short = (_: string, value: unknown) => (typeof value === 'number' ? Math.round(value * 1000) / 1000 : value)

export const lotties: Task[] = Object.entries(files).map(([file, make]) => ({
  path: file,
  make: async (target) => {
    // Writing a file doesn't create its folders, so they have to be there first; with recursive
    // set, a folder that exists already is no error.
    mkdirSync(dirname(target), { recursive: true })
    // JSON.stringify passes every nested value through short, so an x of 266.84307 is written as
    // 266.843, while texts and lists go through unchanged.
    writeFileSync(target, JSON.stringify(make(), short))
  },
}))
