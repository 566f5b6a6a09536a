// Writes the moving pictures for work that runs and for places that are empty: `node tools/run.mjs tools/lotties.ts`.
import { mkdirSync, writeFileSync } from 'node:fs'

/**
 * Relative to the working directory, so the script has to be started from the project's root.
 */
const folder = 'public/assets/lotties'
/**
 * Lengths and keys below count frames: 150 of them last 2.5 seconds, 240 last 4.
 */
const frameRate = 60
const side = 260
const centre = side / 2

type Point = readonly number[]
type Key = readonly [frame: number, value: number | Point]

const still = (value: number | Point) => ({ a: 0, k: value })

/** Eases from key to key; the last one should equal the first, so that the loop has no seam. */
function moving(...keys: Key[]) {
  // The handles are level at both ends, so a value slows to a halt at each key and sets off gently
  // again.
  const ease = { i: { x: [0.5], y: [1] }, o: { x: [0.5], y: [0] } }
  // A key's value has to be a list: 18 becomes [18], while [92, 92] stays as it is.
  return { a: 1, k: keys.map(([t, value]) => ({ t, s: [value].flat(), ...ease })) }
}

/** At a steady pace, for what goes round. */
const turning = (length: number, from: number, to: number) => ({
  a: 1,
  k: [
    { t: 0, s: [from], i: { x: [1], y: [1] }, o: { x: [0], y: [0] } },
    { t: length, s: [to] },
  ],
})

interface Place {
  at?: Point
  scale?: object
  rotation?: object
  opacity?: object
}

/**
 * Without a `Place`, a layer stands still in the centre, at full size and opaque. Its anchor is
 * 0,0, so shapes are drawn around their own zero and turn and grow about the point `at`. The
 * group's own transform comes last in its list and changes nothing.
 */
const layer = (name: string, length: number, shapes: object[], { at, scale, rotation, opacity }: Place = {}) => ({
  ty: 4,
  nm: name,
  ip: 0,
  op: length,
  st: 0,
  ks: {
    a: still([0, 0]),
    p: still(at ?? [centre, centre]),
    s: scale ?? still([100, 100]),
    r: rotation ?? still(0),
    o: opacity ?? still(100),
  },
  shapes: [
    {
      ty: 'gr',
      it: [
        ...shapes,
        { ty: 'tr', p: still([0, 0]), a: still([0, 0]), s: still([100, 100]), r: still(0), o: still(100) },
      ],
    },
  ],
})

/**
 * Expects # and six digits, and gives parts from 0 to 1: '#19d3be' is 25, 211, 190 and becomes
 * about 0.098, 0.827, 0.745.
 */
const colour = (hex: string): number[] => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
const fill = (hex: string, opacity = 100) => ({ ty: 'fl', c: still([...colour(hex), 1]), o: still(opacity), r: 1 })

/** A gradient from one corner of a shape to the other. */
const gradient = (from: string, to: string, reach: number) => ({
  o: still(100),
  s: still([-reach, -reach]),
  e: still([reach, reach]),
  t: 1,
  g: { p: 2, k: still([0, ...colour(from), 1, ...colour(to)]) },
})

/** A star of four points with hollow sides. */
function sparkle(radius: number) {
  const corners = [0, 1, 2, 3].map((turn) => (turn * Math.PI) / 2)
  // Angle 0 points up, because y grows downwards.
  const at = (angle: number, length: number) => [Math.sin(angle) * length, -Math.cos(angle) * length]
  // Handles are relative to their corner, and the negative length points them at the centre. With
  // radius 52 the top corner is at 0,-52 and its handles end at 0,-11.44, which pulls the sides
  // inwards.
  const inwards = corners.map((angle) => at(angle, -radius * 0.78))
  return {
    ty: 'sh',
    ks: still({ c: true, v: corners.map((angle) => at(angle, radius)), i: inwards, o: inwards } as unknown as Point),
  }
}

/**
 * The first layer in the list is drawn on top, so the order of `layers` matters.
 */
const movie = (name: string, length: number, layers: object[]) => ({
  v: '5.7.0',
  nm: name,
  fr: frameRate,
  ip: 0,
  op: length,
  w: side,
  h: side,
  ddd: 0,
  assets: [],
  layers: layers.map((one, index) => ({ ddd: 0, ind: index + 1, sr: 1, ao: 0, bm: 0, ...one })),
})

/** Something is being made: a star that breathes within a ring that goes round. */
function progressing() {
  const length = 150
  // Shows for 50 frames from `from`, which must be above 0 and end before `length` for the keys to
  // stay in order. The calls with 20 and 80 fill frames 20 to 70 and 80 to 130, so the two small
  // stars never show together.
  const twinkle = (from: number) =>
    moving([0, [0, 0]], [from, [0, 0]], [from + 25, [100, 100]], [from + 50, [0, 0]], [length, [0, 0]])
  // The ring turns by 720 degrees, two whole rounds, so it ends at the angle where it began.
  // Meanwhile its visible part grows from 18 to 46 percent of the circle and shrinks back.
  return movie('progressing', length, [
    layer('near', length, [sparkle(20), fill('#9ff3e8')], { at: [186, 84], scale: twinkle(20) }),
    layer('far', length, [sparkle(14), fill('#a9c8ff')], { at: [80, 178], scale: twinkle(80) }),
    layer('star', length, [sparkle(52), { ty: 'gf', r: 1, ...gradient('#19d3be', '#3f8cff', 40) }], {
      scale: moving([0, [92, 92]], [length / 2, [112, 112]], [length, [92, 92]]),
      rotation: moving([0, 0], [length, 90]),
    }),
    layer(
      'ring',
      length,
      [
        { ty: 'el', p: still([0, 0]), s: still([188, 188]) },
        {
          ty: 'tm',
          s: still(0),
          e: moving([0, 18], [length / 2, 46], [length, 18]),
          o: still(0),
          m: 1,
        },
        { ty: 'gs', w: still(9), lc: 2, lj: 2, ...gradient('#19d3be', '#3f8cff', 94) },
      ],
      { rotation: turning(length, 0, 720) },
    ),
    layer('track', length, [
      { ty: 'el', p: still([0, 0]), s: still([188, 188]) },
      { ty: 'st', c: still([1, 1, 1, 1]), o: still(14), w: still(9), lc: 2, lj: 2 },
    ]),
  ])
}

/** Nothing here yet: an empty frame that sways, and a star that would like to be in it. */
function empty() {
  const length = 240
  // Only the front frame sways by this. The back one goes from 10 to 16 degrees and back in the
  // same time, so they are 15 degrees apart at the ends and 11 in the middle.
  const sway = moving([0, -5], [length / 2, 5], [length, -5])
  const frame = (width: number, height: number, radius: number) => ({
    ty: 'rc',
    p: still([0, 0]),
    s: still([width, height]),
    r: still(radius),
  })
  const outline = (opacity: number) => ({
    ty: 'st',
    c: still([...colour('#7f92c9'), 1]),
    o: still(opacity),
    w: still(7),
    lc: 2,
    lj: 2,
  })
  return movie('empty', length, [
    layer('star', length, [sparkle(26), { ty: 'gf', r: 1, ...gradient('#19d3be', '#3f8cff', 20) }], {
      at: [190, 74],
      scale: moving([0, [70, 70]], [length / 2, [110, 110]], [length, [70, 70]]),
      rotation: moving([0, 0], [length, 90]),
    }),
    layer('front', length, [frame(124, 148, 20), outline(100), fill('#7f92c9', 16)], {
      rotation: sway,
      at: [120, 138],
    }),
    layer('back', length, [frame(124, 148, 20), outline(45)], {
      at: [140, 128],
      rotation: moving([0, 10], [length / 2, 16], [length, 10]),
    }),
  ])
}

mkdirSync(folder, { recursive: true })
// The name inside each movie is also its file name. Rounding to three decimals keeps the files
// short and turns the tiny remainders of sine and cosine into 0.
for (const animation of [progressing(), empty()])
  writeFileSync(
    `${folder}/${animation.nm}.json`,
    `${JSON.stringify(animation, (_key, value) => (typeof value === 'number' ? Number(value.toFixed(3)) : value))}\n`,
  )
