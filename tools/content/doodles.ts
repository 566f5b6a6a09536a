/**
 * Draws the app's own stickers as SVG text, each a list of frames with a time. Shapes such as
 * `round`, `star`, `heart` and `word` give bare points on a canvas of 256 by 256; together with a
 * pen they become strokes. `doodle` hands the same strokes to `drawn` three times with different
 * seeds, `drawn` shifts each point a little, and `path` turns the points into a line. Recording
 * and the walking paws call `drawn` themselves, with one seed for all frames, because their frames
 * differ in content. The pixel glasses are made of squares and use no pen at all.
 */
type Point = readonly [x: number, y: number]

/** Lines of a felt pen, which never lie twice in the same place: three drawings, one after the other, are alive. */
const drawings = 3
/**
 * Three drawings of 140 make a round of 420 milliseconds.
 */
const drawingMs = 140
/**
 * The furthest that a point moves along x or y, in pixels of the canvas.
 */
const trembling = 2.4

export interface Doodle {
  /** Has the same name, and is found by the same words. */
  readonly emoji: string
  /** Pictures of 256 pixels, as SVG. */
  readonly frames: readonly string[]
  /**
   * How long a frame stays, in milliseconds; 0 for the glasses, which have a single frame.
   */
  readonly ms: number
}

/** The same numbers for the same drawing. */
function trembles(seed: number): () => number {
  // The state stays below 233280, so the products are exact whole numbers. Seed 1 starts at 58598,
  // goes on to 127215 and gives a first shift of about 0.22.
  let state = seed * 9301 + 49297
  return () => {
    state = (state * 9301 + 49297) % 233280
    return (state / 233280 - 0.5) * 2 * trembling
  }
}

/**
 * What is left out is filled in by `drawn`: white, 11 wide, no fill. `closed` and `straight` are
 * read by `path`.
 */
interface Pen {
  readonly color?: string
  readonly width?: number
  readonly closed?: boolean
  readonly fill?: string
  /** Corners stay corners. */
  readonly straight?: boolean
}

/** A soft line through all points. */
function path(points: readonly Point[], { closed, straight }: Pen): string {
  // Neighbours beyond the ends: a closed line goes on at its other end, where -1 is the last
  // point, and an open one repeats its end point.
  const at = (index: number) =>
    closed ? points.at(index % points.length)! : points[Math.min(Math.max(index, 0), points.length - 1)]!
  const number = (value: number) => value.toFixed(1)
  const parts = [`M${at(0).map(number).join(' ')}`]
  // A closed line has one piece more, from the last point back to the first: three points make
  // three pieces, but only two when open.
  for (let index = 0; index < points.length - (closed ? 0 : 1); index++) {
    const [before, from, to, after] = [at(index - 1), at(index), at(index + 1), at(index + 2)]
    if (straight) parts.push(`L${to.map(number).join(' ')}`)
    else {
      // The handle runs parallel to the line between the two neighbours, a sixth of its length.
      // From 30, 0 with neighbours 0, 0 and 60, 30 it reaches 40, 5. The piece before ends with
      // the same slope, so the line passes through its points without a corner.
      const one = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6]
      const other = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6]
      parts.push(`C${[...one, ...other, ...to].map(number).join(' ')}`)
    }
  }
  return parts.join('') + (closed ? 'Z' : '')
}

type Stroke = readonly [points: readonly Point[], pen?: Pen]

function drawn(strokes: readonly Stroke[], seed: number): string {
  // One row of numbers serves all strokes in turn, so a stroke put in front changes how the later
  // ones tremble.
  const tremble = trembles(seed)
  const lines = strokes.map(([points, pen = {}]) => {
    const { color = '#ffffff', width = 11, fill = 'none' } = pen
    // The path is made once for rim and pen. A second call would draw new numbers, and the rim
    // would no longer lie under its line.
    return {
      d: path(
        points.map(([x, y]) => [x + tremble(), y + tremble()] as const),
        pen,
      ),
      color,
      width,
      fill,
    }
  })
  // A dark rim below all of it keeps white lines visible on white walls.
  const rims = lines.map(
    ({ d, width, fill }) =>
      `<path d="${d}" stroke="#1b1547" stroke-width="${width + 7}" fill="${fill}" opacity="0.5"/>`,
  )
  const pens = lines.map(
    ({ d, color, width, fill }) => `<path d="${d}" stroke="${color}" stroke-width="${width}" fill="${fill}"/>`,
  )
  // All rims come before all pens, or the rim of a later stroke would darken an earlier line where
  // they cross.
  const body = [...rims, ...pens].join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" stroke-linecap="round" stroke-linejoin="round">${body}</svg>`
}

const doodle = (emoji: string, ...strokes: Stroke[]): Doodle => ({
  emoji,
  frames: Array.from({ length: drawings }, (_, seed) => drawn(strokes, seed + 1)),
  ms: drawingMs,
})

/** Points on an ellipse; a turn is 1. */
const round = (
  [x, y]: Point,
  [wide, high]: Point,
  {
    from = 0,
    turns = 1,
    count = 12,
    grows = 0,
  }: { from?: number; turns?: number; count?: number; grows?: number } = {},
): Point[] =>
  Array.from({ length: count }, (_, index) => {
    // A full turn leaves out its end, which would be the first point again: 12 points lie 30
    // degrees apart. Arcs and spirals have to reach their end, so they divide by one less: the C
    // runs from 0.13 to 0.87 and stays open at the right.
    const angle = (from + (turns * index) / (turns < 1 || grows ? count - 1 : count)) * 2 * Math.PI
    const size = 1 + (grows * index) / count
    return [x + Math.cos(angle) * wide * size, y + Math.sin(angle) * high * size] as const
  })

const star = ([x, y]: Point, size: number): Point[] =>
  Array.from({ length: 10 }, (_, index) => {
    // A quarter turn back puts the first tip at the top. Tips and notches alternate: a star of 74
    // has its notches at 33.3.
    const [angle, far] = [(index / 10) * 2 * Math.PI - Math.PI / 2, index % 2 ? size * 0.45 : size]
    return [x + Math.cos(angle) * far, y + Math.sin(angle) * far] as const
  })

const heart = ([x, y]: Point, size: number): Point[] =>
  Array.from({ length: 15 }, (_, index) => {
    const angle = (index / 15) * 2 * Math.PI
    const up = 13 * Math.cos(angle) - 5 * Math.cos(2 * angle) - 2 * Math.cos(3 * angle) - Math.cos(4 * angle)
    // `size` is half the width. SVG counts y downwards, hence the minus: with size 98 around 122,
    // the notch at the top, where `up` is 5, lies at about 91.4.
    return [x + (size * 16 * Math.sin(angle) ** 3) / 16, y - (size * up) / 16] as const
  })

/**
 * Strokes of each letter in a box of height 1, with y downwards and a width of its own. `word` can
 * write only letters that are listed here and fails on others, small ones included.
 */
const letters: Readonly<Record<string, readonly (readonly Point[])[]>> = {
  L: [
    [
      [0, 0],
      [0, 1],
      [0.62, 1],
    ],
  ],
  O: [round([0.4, 0.5], [0.4, 0.5])],
  W: [
    [
      [0, 0],
      [0.24, 1],
      [0.48, 0.3],
      [0.72, 1],
      [0.96, 0],
    ],
  ],
  R: [
    [
      [0, 1],
      [0, 0],
      [0.5, 0.1],
      [0.5, 0.42],
      [0, 0.52],
      [0.58, 1],
    ],
  ],
  E: [
    [
      [0.56, 0],
      [0, 0],
      [0, 1],
      [0.56, 1],
    ],
    [
      [0, 0.5],
      [0.46, 0.5],
    ],
  ],
  C: [round([0.42, 0.5], [0.42, 0.5], { from: 0.13, turns: 0.74, count: 8 })],
}

/** A word in capitals, its letters side by side from the upper left corner. */
function word(text: string, [x, y]: Point, size: number, pen: Pen, gap = 0.28): Stroke[] {
  let left = x
  return [...text].flatMap((letter) => {
    const lines = letters[letter]!
    const start = left
    // The widest point and the gap set where the next letter begins: an L of size 80 takes (0.62 +
    // 0.28) * 80 = 72, so the O of LOL starts at 94. `start` keeps the place of this letter.
    left += (Math.max(...lines.flat().map(([across]) => across)) + gap) * size
    const isRound = letter === 'O' || letter === 'C'
    return lines.map(
      (line): Stroke => [
        line.map(([across, down]) => [start + across * size, y + down * size] as const),
        { ...pen, closed: letter === 'O', straight: !isRound },
      ],
    )
  })
}

const [yellow, pink, mint, red] = ['#ffd84a', '#ff5fa2', '#5ff0c8', '#ff4b4b']

const paw = ([x, y]: Point): Stroke[] => {
  const pen: Pen = { closed: true, width: 4, fill: '#ffffff' }
  const toes: Point[] = [
    [-21, -10],
    [-8, -24],
    [9, -24],
    [22, -10],
  ]
  return [
    [round([x, y + 8], [17, 13], { count: 8 }), pen],
    ...toes.map(([dx, dy]): Stroke => [round([x + dx, y + dy], [6, 8], { count: 6 }), pen]),
  ]
}
/**
 * In walking order, from the lower left. Frames show the first few, and with the same seed a paw
 * keeps its exact shape while others join it.
 */
const paws: Point[] = [
  [62, 208],
  [118, 158],
  [108, 92],
  [176, 48],
]

const rays = (inner: number, outer: number): Stroke[] =>
  Array.from({ length: 10 }, (_, index): Stroke => {
    const angle = (index / 10) * 2 * Math.PI
    const at = (far: number): Point => [128 + Math.cos(angle) * far, 128 + Math.sin(angle) * far]
    return [[at(inner), at(outer)], { color: yellow, width: 12 }]
  })

/**
 * They come first in both recording frames, which share a seed, so they stay still while the light
 * blinks.
 */
const corners = (
  [
    [
      [18, 66],
      [18, 30],
      [62, 30],
    ],
    [
      [194, 30],
      [238, 30],
      [238, 66],
    ],
    [
      [238, 190],
      [238, 226],
      [194, 226],
    ],
    [
      [62, 226],
      [18, 226],
      [18, 190],
    ],
  ] satisfies Point[][]
).map((points): Stroke => [points, { straight: true, width: 8 }])

/** Sunglasses of large pixels, as a picture of characters. */
const glasses = [
  '####################',
  '####################',
  '..#o#o####..#o#o####',
  '...#o#o##....#o#o##.',
  '....#####.....#####.',
]
const pixels = glasses.flatMap((row, y) =>
  [...row].flatMap((pixel, x) => {
    // Squares are 12 apart but 12.5 wide; the overlap hides seams. Twenty columns from 8 on end at
    // 248.5.
    const place = `x="${8 + x * 12}" y="${98 + y * 12}" width="12.5" height="12.5"`
    return pixel === '.' ? [] : [`<rect ${place} fill="${pixel === 'o' ? '#ffffff' : '#15122b'}"/>`]
  }),
)

/** Our own stickers, by the names of their files. */
export const doodles: Readonly<Record<string, Doodle>> = {
  drawn_heart: doodle('🩷', [heart([128, 122], 98), { closed: true, color: pink, width: 14 }]),
  drawn_arrow: doodle(
    '➡️',
    [
      [
        [26, 66],
        [70, 150],
        [128, 150],
        [128, 98],
        [92, 112],
        [122, 186],
        [214, 192],
      ],
      { width: 13 },
    ],
    [
      [
        [176, 152],
        [218, 192],
        [174, 228],
      ],
      { width: 13 },
    ],
  ),
  drawn_ring: doodle('⭕', [
    round([128, 128], [98, 78], { from: 0.55, turns: 1.9, count: 24, grows: 0.13 }),
    { color: red, width: 10 },
  ]),
  drawn_underline: doodle('〰️', [
    [
      [20, 108],
      [226, 92],
      [44, 138],
      [206, 128],
      [84, 168],
      [180, 160],
    ],
    { color: mint, width: 13 },
  ]),
  drawn_rays: doodle('💥', ...rays(70, 112)),
  drawn_crown: doodle(
    '👑',
    [
      [
        [34, 192],
        [22, 78],
        [82, 130],
        [128, 50],
        [174, 130],
        [234, 78],
        [222, 192],
      ],
      { closed: true, straight: true, color: yellow, width: 13 },
    ],
    [
      [
        [64, 164],
        [192, 164],
      ],
      { color: yellow, width: 9 },
    ],
  ),
  drawn_stars: doodle(
    '⭐',
    [star([96, 138], 74), { closed: true, straight: true, color: yellow }],
    [star([198, 66], 42), { closed: true, straight: true }],
    [star([204, 200], 32), { closed: true, straight: true, color: pink }],
  ),
  drawn_smile: doodle(
    '🙂',
    [round([128, 128], [102, 102]), { closed: true, color: yellow, width: 13 }],
    [
      [
        [92, 92],
        [92, 116],
      ],
      { color: yellow, width: 15 },
    ],
    [
      [
        [164, 92],
        [164, 116],
      ],
      { color: yellow, width: 15 },
    ],
    [
      [
        [72, 150],
        [96, 182],
        [128, 192],
        [160, 182],
        [184, 150],
      ],
      { color: yellow, width: 13 },
    ],
  ),
  lol: doodle('🤣', ...word('LOL', [22, 84], 80, { color: pink, width: 18 })),
  wow: doodle('😮', ...word('WOW', [24, 92], 66, { color: mint, width: 15 }, 0.2)),
  speech_heart: doodle(
    '💬',
    [
      [
        [70, 34],
        [190, 34],
        [232, 76],
        [228, 138],
        [186, 172],
        [118, 172],
        [62, 222],
        [72, 168],
        [30, 138],
        [26, 76],
      ],
      { closed: true, width: 11 },
    ],
    [heart([130, 102], 40), { closed: true, color: pink, fill: pink, width: 6 }],
  ),
  recording: {
    emoji: '⏺️',
    ms: 600,
    frames: [true, false].map((isLit) =>
      drawn(
        [
          ...corners,
          ...(isLit
            ? [[round([50, 66], [7, 7], { count: 6 }), { closed: true, fill: red, color: red }] as Stroke]
            : []),
          ...word('REC', [74, 54], 26, { width: 6 }),
        ],
        1,
      ),
    ),
  },
  walking_paws: {
    emoji: '🐾',
    ms: 320,
    // Whole at first: on a photo it stands still.
    frames: [4, 0, 1, 2, 3].map((count) => drawn(paws.slice(0, count).flatMap(paw), 1)),
  },
  pixel_glasses: {
    emoji: '🕶️',
    ms: 0,
    frames: [
      `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" shape-rendering="crispEdges">${pixels.join('')}</svg>`,
    ],
  },
}
