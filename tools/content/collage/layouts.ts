/** A frame with its share of the room, or a row or column that is divided again. */
type Part = number | Split | readonly [share: number, split: Split]
/**
 * Shares count relative to their sum, so `columns(2, 1)` and `columns(4, 2)` would cut alike.
 */
interface Split {
  readonly across: boolean
  readonly parts: readonly Part[]
}

const columns = (...parts: Part[]): Split => ({ across: true, parts })
const rows = (...parts: Part[]): Split => ({ across: false, parts })
/**
 * Each count is a row of equal frames: `grid(2, 3)` has two above three. The rows are equally
 * high, however many frames they hold.
 */
const grid = (...counts: number[]): Split => rows(...counts.map((count) => columns(...Array(count).fill(1))))
/**
 * The same turned round, where each count is a column.
 */
const gridDown = (...counts: number[]): Split => columns(...counts.map((count) => rows(...Array(count).fill(1))))

/**
 * In fractions of the whole layout, from 0 to 1.
 */
type Point = readonly [x: number, y: number]
/** Straight when it is empty. */
interface Side {
  readonly type?: 'arc'
  readonly radius?: number
}
/**
 * Side number i runs from corner i to the next one, and the last side leads back to the first
 * corner. Without `sides` all of them are straight.
 */
interface Frame {
  readonly corners: readonly Point[]
  readonly sides?: readonly Side[]
}

/**
 * Six decimals make corners equal that were reached by different sums, such as a third from two
 * nested splits, so that `layoutOf` can merge them.
 */
const round = (value: number): number => Math.round(value * 1e6) / 1e6

/**
 * Cuts the box among the parts and calls itself for each part that is divided again, so frames
 * come out depth first. In `columns([2, rows(1, 1)], 1)` the shares are 2 and 1 of 3: the left
 * column ends at 2/3 and is halved, and the right one fills the rest.
 */
function framesOf({ across, parts }: Split, left = 0, top = 0, right = 1, bottom = 1): Frame[] {
  // A number is its own share, a pair begins with its share, and a bare split counts as 1.
  const shares = parts.map((part) => (typeof part === 'number' ? part : Array.isArray(part) ? (part[0] as number) : 1))
  const total = shares.reduce((sum, share) => sum + share, 0)
  let passed = 0
  return parts.flatMap((part, index) => {
    const [start, end] = [passed / total, (passed + shares[index]!) / total]
    passed += shares[index]!
    const at = (from: number, to: number, share: number) => from + (to - from) * share
    // In the order of this function's own parameters, since the box is spread into the recursive
    // call.
    const box = across
      ? ([at(left, right, start), top, at(left, right, end), bottom] as const)
      : ([left, at(top, bottom, start), right, at(top, bottom, end)] as const)
    if (typeof part !== 'number') return framesOf((Array.isArray(part) ? part[1] : part) as Split, ...box)
    const [x, y, farX, farY] = box
    return [
      {
        corners: [
          [x, y],
          [farX, y],
          [farX, farY],
          [x, farY],
        ],
      },
    ]
  })
}

/** Frames beside each other between slanted lines, each from `top` to `bottom`. */
const slanted = (...lines: readonly (readonly [top: number, bottom: number])[]): Frame[] =>
  [[0, 0] as const, ...lines].map(([top, bottom], index) => {
    // The outer edge is put in front of the lines, so the same index here means the next line.
    // With `[0.62, 0.38]` the first frame ends at that line, and the second finds none and ends at
    // the right edge.
    const [nextTop, nextBottom] = lines[index] ?? [1, 1]
    return {
      corners: [
        [top, 0],
        [nextTop, 0],
        [nextBottom, 1],
        [bottom, 1],
      ],
    }
  })

/** Frames beside each other between arcs that all bend to the right. */
const waves = (radius: number, ...places: number[]): Frame[] =>
  [0, ...places].map((place, index) => {
    const next = places[index]
    // Only inner borders are arcs. Two neighbours share each one but run along it in opposite
    // directions, down on the right side and up on the left, hence the negative radius for the
    // second.
    return {
      corners: [
        [place, 0],
        [next ?? 1, 0],
        [next ?? 1, 1],
        [place, 1],
      ],
      sides: [
        {},
        next === undefined ? {} : { type: 'arc', radius },
        {},
        place === 0 ? {} : { type: 'arc', radius: -radius },
      ],
    }
  })

/**
 * Reversing corners A B C D gives D C B A, whose sides are CD, BC, AB and DA: the last one keeps
 * its place and the others turn round. The radii keep their signs, because mirroring and reversing
 * each flip the bend once.
 */
const lying = (frames: readonly Frame[]): Frame[] =>
  frames.map(({ corners, sides }) => ({
    // Mirrored along the diagonal the corners run the other way round.
    corners: corners.map(([x, y]): Point => [y, x]).toReversed(),
    ...(sides && { sides: [...sides.slice(0, -1).toReversed(), sides.at(-1)!] }),
  }))

/**
 * Two corners are enough: they lie a diameter apart, so each arc of this radius is a half circle.
 */
const circle = (x: number, y: number, radius: number): Frame => ({
  corners: [
    [x - radius, y],
    [x + radius, y],
  ],
  sides: [
    { type: 'arc', radius },
    { type: 'arc', radius },
  ],
})

const polygon = (...corners: Point[]): Frame => ({ corners })

/**
 * The order matters, as the names count up along it: a split inserted in the middle renames the
 * later ones with as many frames.
 */
const splits: readonly Split[] = [
  columns(1),

  columns(1, 1),
  rows(1, 1),
  columns(2, 1),
  columns(1, 2),
  rows(2, 1),
  rows(1, 2),
  columns(3, 2),
  rows(3, 2),

  columns(1, rows(1, 1)),
  rows(1, columns(1, 1)),
  columns(rows(1, 1), 1),
  rows(columns(1, 1), 1),
  columns(1, 1, 1),
  rows(1, 1, 1),
  columns(2, rows(1, 1)),
  rows(2, columns(1, 1)),
  columns(1, 2, 1),
  rows(1, 2, 1),
  columns([2, rows(1, 1)], 1),

  grid(2, 2),
  columns(2, rows(1, 1, 1)),
  rows(2, columns(1, 1, 1)),
  columns(rows(1, 1, 1), 2),
  rows(columns(1, 1, 1), 2),
  columns(rows(2, 1), rows(1, 2)),
  rows(columns(2, 1), columns(1, 2)),
  columns(1, rows(1, 1), 1),
  rows(1, columns(1, 1), 1),
  columns(1, 1, 1, 1),
  rows(1, 1, 1, 1),
  columns(1, rows(1, columns(1, 1))),

  grid(2, 3),
  grid(3, 2),
  gridDown(2, 3),
  gridDown(3, 2),
  columns(rows(1, 1), 1, rows(1, 1)),
  rows(columns(1, 1), 1, columns(1, 1)),
  columns(2, rows(1, 1), rows(1, 1)),
  rows(2, columns(1, 1), columns(1, 1)),
  columns(rows(1, 1), 2, rows(1, 1)),
  rows(1, columns(1, 1, 1), 1),
  columns(2, rows(1, 1, 1, 1)),
  columns(1, 1, 1, 1, 1),

  grid(3, 3),
  grid(2, 2, 2),
  gridDown(1, 2, 3),
  rows(2, columns(1, 1), columns(1, 1, 1)),
  columns([2, rows(2, columns(1, 1))], rows(1, 1, 1)),
  columns(rows(2, 1), rows(1, 2), rows(2, 1)),
  grid(1, 2, 3),
  grid(3, 2, 1),
  gridDown(2, 1, 3),
  columns(rows(2, 1), rows(1, 1), rows(1, 2)),
  grid(2, 4),
  grid(4, 2),

  grid(2, 3, 2),
  grid(3, 1, 3),
  gridDown(2, 3, 2),
  grid(3, 4),
  rows(2, columns(1, 1, 1), columns(1, 1, 1)),
  columns(2, rows(1, 1, 1), rows(1, 1, 1)),

  grid(3, 2, 3),
  grid(4, 4),
  grid(2, 2, 2, 2),
  gridDown(3, 2, 3),
  grid(2, 3, 3),
  rows([2, columns(1, 1)], columns(1, 1, 1), columns(1, 1, 1)),

  grid(3, 3, 3),
  grid(2, 3, 4),
  grid(4, 1, 4),
  gridDown(2, 5, 2),
  columns(rows(2, 1, 1), rows(1, 2, 1), rows(1, 1, 2)),

  grid(3, 4, 3),
  grid(2, 3, 3, 2),
  grid(5, 5),
  gridDown(3, 4, 3),
  grid(1, 3, 3, 3),

  grid(4, 3, 4),
  grid(3, 3, 3, 2),
  gridDown(4, 3, 4),
  rows([2, columns(1, 1)], columns(1, 1, 1), columns(1, 1, 1), columns(1, 1, 1)),

  grid(3, 3, 3, 3),
  grid(4, 4, 4),
  rows([4, columns(1, 1, 1, 1)], [3, columns(1, 1, 1)], [3, columns(1, 1, 1, 1, 1)]),
  grid(4, 2, 2, 4),
  rows(columns(1, 1, 1, 1), [2, columns(1, 1, 1, 1)], columns(1, 1, 1, 1)),
]

/**
 * Frames may overlap here, such as a circle over a grid; the circle is listed after the frames
 * that it covers.
 */
const shaped: readonly (readonly Frame[])[] = [
  [circle(0.5, 0.5, 0.46)],
  [polygon([0.5, 0.02], [0.98, 0.5], [0.5, 0.98], [0.02, 0.5])],

  slanted([0.62, 0.38]),
  lying(slanted([0.62, 0.38])),
  waves(0.9, 0.42),
  lying(waves(0.9, 0.42)),
  [polygon([0, 0], [1, 0], [0, 1]), polygon([1, 0], [1, 1], [0, 1])],

  slanted([0.43, 0.23], [0.77, 0.57]),
  lying(slanted([0.43, 0.23], [0.77, 0.57])),
  waves(1.2, 0.24, 0.57),
  lying(waves(1.2, 0.24, 0.57)),
  [...framesOf(columns(1, 1)), circle(0.5, 0.5, 0.25)],

  slanted([0.32, 0.18], [0.57, 0.43], [0.82, 0.68]),
  [
    polygon([0, 0], [1, 0], [0.5, 0.5]),
    polygon([1, 0], [1, 1], [0.5, 0.5]),
    polygon([1, 1], [0, 1], [0.5, 0.5]),
    polygon([0, 1], [0, 0], [0.5, 0.5]),
  ],
  waves(1.6, 0.17, 0.42, 0.67),

  [...framesOf(grid(2, 2)), circle(0.5, 0.5, 0.24)],
  [
    polygon([0, 0], [0.5, 0], [0, 0.5]),
    polygon([0.5, 0], [1, 0], [1, 0.5]),
    polygon([1, 0.5], [1, 1], [0.5, 1]),
    polygon([0.5, 1], [0, 1], [0, 0.5]),
    polygon([0.5, 0], [1, 0.5], [0.5, 1], [0, 0.5]),
  ],

  [
    polygon([0, 0], [0.4, 0], [0.28, 0.5], [0, 0.5]),
    polygon([0.4, 0], [0.74, 0], [0.62, 0.5], [0.28, 0.5]),
    polygon([0.74, 0], [1, 0], [1, 0.5], [0.62, 0.5]),
    polygon([0, 0.5], [0.38, 0.5], [0.26, 1], [0, 1]),
    polygon([0.38, 0.5], [0.72, 0.5], [0.6, 1], [0.26, 1]),
    polygon([0.72, 0.5], [1, 0.5], [1, 1], [0.6, 1]),
  ],
  [...framesOf(rows(columns(1, 1, 1), columns(1, 1))), circle(0.5, 0.5, 0.2)],
]

/**
 * Turns frames with their own corners into indices into one shared list of vertices. For
 * `columns(1, 1)` the eight corners become six vertices, and the second frame refers to 1, 4, 5
 * and 2.
 */
function layoutOf(frames: readonly Frame[], name: string, isComplex: boolean) {
  const vertices: Point[] = []
  const placeOf = ([x, y]: Point): number => {
    const corner = [round(x), round(y)] as const
    const known = vertices.findIndex((one) => one[0] === corner[0] && one[1] === corner[1])
    // `push` returns the new length, so one less is the index of the corner just added.
    return known < 0 ? vertices.push(corner) - 1 : known
  }
  const entries = frames.map(({ corners, sides }, index) => ({
    name: `${name}-${index}`,
    indices: corners.map(placeOf),
    ...(sides && { edges: sides }),
  }))
  // `isComplex` is left out when false, just as `edges` is for frames without sides.
  return { name, ...(isComplex && { isComplex }), vertices, frames: entries }
}

/**
 * The sort is stable, so among layouts with as many frames the plain splits stay ahead of the
 * shaped ones, each in the order of its list.
 */
const all = [
  ...splits.map((split) => ({ frames: framesOf(split), isComplex: false })),
  ...shaped.map((frames) => ({ frames, isComplex: true })),
].toSorted((one, other) => one.frames.length - other.frames.length)

/**
 * How many layouts have been named so far for each number of frames.
 */
const counts = new Map<number, number>()
export const collageLayouts = all.map(({ frames, isComplex }) => {
  // Starts at 1 for each number of frames. Eight splits have two frames, so the first slanted pair
  // becomes "2-9" and its frames "2-9-0" and "2-9-1".
  const number = (counts.get(frames.length) ?? 0) + 1
  counts.set(frames.length, number)
  return layoutOf(frames, `${frames.length}-${number}`, isComplex)
})
