import type { Model } from '@/engine/vision/runtime'
import { modelInput, type Region } from '@/engine/vision/sampling'
import type { Clearness } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

interface Point {
  readonly x: number
  readonly y: number
}

/** Looks closer at one part of a face. */
interface DetailHead {
  readonly part: keyof Clearness
  readonly model: Model
  /** The landmarks that it finds, in its order; new ones follow those of the whole face. */
  readonly landmarks: readonly number[]
  /** The part lies level when these two do. */
  readonly level: readonly [from: number, to: number]
}

/** Finds eyes, brows and lips more exactly than the model of the whole face does, and the irises. */
export interface DetailModels {
  /** Sees the face as a map of features. */
  readonly look: Model
  readonly heads: readonly DetailHead[]
}

/** What the models take and give, by the numbers of the tensors in their file. */
const tensors = {
  look: { from: 0, to: [35] },
  lips: { from: 199, to: [697] },
  rightEye: { from: 200, to: [700, 703] },
  leftEye: { from: 201, to: [704, 707] },
} as const

// biome-ignore format: the lists read better in lines
const lips = [
  61, 146, 91, 181, 84, 17, 314, 405, 321, 375, 291, 185, 40, 39, 37, 0, 267, 269, 270, 409,
  78, 95, 88, 178, 87, 14, 317, 402, 318, 324, 308, 191, 80, 81, 82, 13, 312, 311, 310, 415,
  76, 77, 90, 180, 85, 16, 315, 404, 320, 307, 306, 184, 74, 73, 72, 11, 302, 303, 304, 408,
  62, 96, 89, 179, 86, 15, 316, 403, 319, 325, 292, 183, 42, 41, 38, 12, 268, 271, 272, 407,
]
// biome-ignore format: the lists read better in lines
const rightEye = [
  33, 7, 163, 144, 145, 153, 154, 155, 133, 246, 161, 160, 159, 158, 157, 173,
  130, 25, 110, 24, 23, 22, 26, 112, 243, 247, 30, 29, 27, 28, 56, 190,
  226, 31, 228, 229, 230, 231, 232, 233, 244, 113, 225, 224, 223, 222, 221, 189,
  35, 124, 46, 53, 52, 65, 143, 111, 117, 118, 119, 120, 121, 128, 245, 156, 70, 63, 105, 66, 107, 55, 193,
]
// biome-ignore format: the lists read better in lines
const leftEye = [
  263, 249, 390, 373, 374, 380, 381, 382, 362, 466, 388, 387, 386, 385, 384, 398,
  359, 255, 339, 254, 253, 252, 256, 341, 463, 467, 260, 259, 257, 258, 286, 414,
  446, 261, 448, 449, 450, 451, 452, 453, 464, 342, 445, 444, 443, 442, 441, 413,
  265, 353, 276, 283, 282, 295, 372, 340, 346, 347, 348, 349, 350, 357, 465, 383, 300, 293, 334, 296, 336, 285, 417,
]
/** The middle of each iris, and four places on its rim. */
export const irises = { right: [468, 469, 470, 471, 472], left: [473, 474, 475, 476, 477] } as const

export async function openDetailModels(
  part: (from: number, to: readonly number[]) => Promise<Model>,
): Promise<DetailModels> {
  const open = ({ from, to }: { from: number; to: readonly number[] }) => part(from, to)
  return {
    look: await open(tensors.look),
    heads: [
      { part: 'lips', model: await open(tensors.lips), landmarks: lips, level: [61, 291] },
      {
        part: 'right',
        model: await open(tensors.rightEye),
        landmarks: [...rightEye, ...irises.right],
        level: [33, 133],
      },
      { part: 'left', model: await open(tensors.leftEye), landmarks: [...leftEye, ...irises.left], level: [362, 263] },
    ],
  }
}

const side = 192
const map = { side: 48, depth: 32 }
/** Lips are answered so much too high, in shares of what the model sees. */
const sink = 0.022
/** What a part of a face looks like is known when the answer stays in place while the view moves, in shares of it. */
const nudge = 0.08
/** So many landmarks of each part count there: the first ones, on the lids and along the lips. */
const rim = 16
const nudges = [
  [nudge, 0],
  [-nudge, 0],
  [0, nudge],
  [0, -nudge],
] as const

interface Detailed {
  /** The details where they really are, and the irises at the end. */
  readonly landmarks: Float32Array
  readonly clear: Clearness
}

/** A closer look at a face in a region, whose landmarks are roughly known. */
export async function withDetails(
  picture: Pixels,
  region: Region,
  landmarks: Float32Array,
  { look, heads }: DetailModels,
): Promise<Detailed> {
  const [features] = await look(modelInput(picture, region, side, 0, 1), [1, side, side, 3])
  const step = region.size / map.side
  const [cos, sin] = [Math.cos(region.angle), Math.sin(region.angle)]
  const toMap = (landmark: number): Point => {
    const [x, y] = [landmarks[landmark * 3]! - region.x, landmarks[landmark * 3 + 1]! - region.y]
    return { x: (x * cos + y * sin) / step + map.side / 2, y: (y * cos - x * sin) / step + map.side / 2 }
  }
  const detailed = new Float32Array((irises.left.at(-1)! + 1) * 3)
  detailed.set(landmarks)
  const clear = { lips: 1, right: 1, left: 1 }
  for (const { part, model, landmarks: found, level } of heads) {
    const known = found.filter((landmark) => landmark * 3 < landmarks.length)
    const view = viewOf(known.map(toMap), level.map(toMap) as [Point, Point])
    const ask = async (u: number, v: number): Promise<Float32Array> => {
      const answers = await model(seenIn(features!, view, u, v), [1, cells, cells, map.depth])
      // The many points of the part come before those of the iris.
      const [first, second] = answers.sort((one, other) => other.length - one.length)
      const points = new Float32Array(found.length * 2)
      points.set(first!)
      if (second) points.set(second, first!.length)
      return points.map((value, at) => value / unit + (at % 2 ? v + (part === 'lips' ? sink : 0) : u))
    }
    const points = await ask(0, 0)
    const depth = known.reduce((sum, landmark) => sum + landmarks[landmark * 3 + 2]!, 0) / known.length
    found.forEach((landmark, index) => {
      const { x, y } = placeIn(view, points[index * 2]!, points[index * 2 + 1]!)
      const [u, v] = [(x - map.side / 2) * step, (y - map.side / 2) * step]
      detailed[landmark * 3] = region.x + u * cos - v * sin
      detailed[landmark * 3 + 1] = region.y + u * sin + v * cos
      if (landmark * 3 >= landmarks.length) detailed[landmark * 3 + 2] = depth
    })
    let drift = 0
    for (const [u, v] of nudges) {
      const moved = await ask(u, v)
      const axis = u ? 0 : 1
      let sum = 0
      for (let index = 0; index < rim; index++) sum += moved[index * 2 + axis]! - points[index * 2 + axis]!
      drift += sum / rim / (u + v) / nudges.length
    }
    clear[part] = 1 - drift
  }
  moveWithLips(detailed, landmarks)
  return { landmarks: detailed, clear }
}

/** Here the face is known well enough: its outline, and the lower edge of the nose. */
// biome-ignore format: the list reads better in lines
const steady = [
  10, 338, 297, 332, 284, 251, 389, 356, 454, 323, 361, 288, 397, 365, 379, 378, 400, 377, 152, 148, 176, 149, 150,
  136, 172, 58, 132, 93, 234, 127, 162, 21, 54, 103, 67, 109, 2, 97, 98, 129, 326, 327, 358,
]
const exact = new Set([...lips, ...rightEye, ...leftEye, ...steady])
const lipEdge = lips.slice(0, 20)
/** The landmarks of skin around the mouth, which only the model of the whole face sees. */
const skin = Array.from({ length: 468 }, (_, landmark) => landmark).filter((landmark) => !exact.has(landmark))

/** Around a laughing mouth the skin would else lie on the lips. */
function moveWithLips(detailed: Float32Array, rough: Float32Array): void {
  const squared = (one: number, other: number) =>
    (rough[one * 3]! - rough[other * 3]!) ** 2 + (rough[one * 3 + 1]! - rough[other * 3 + 1]!) ** 2 + 1e-6
  for (const landmark of skin) {
    let [sum, x, y] = [0, 0, 0]
    for (const lip of lipEdge) {
      const weight = 1 / squared(landmark, lip) ** 2
      sum += weight
      x += weight * (detailed[lip * 3]! - rough[lip * 3]!)
      y += weight * (detailed[lip * 3 + 1]! - rough[lip * 3 + 1]!)
    }
    const toLips = Math.sqrt(Math.min(...lipEdge.map((lip) => squared(landmark, lip))))
    const toSteady = Math.sqrt(Math.min(...steady.map((other) => squared(landmark, other))))
    const share = smoothStep(toSteady / (toSteady + toLips), 0.2, 0.9) / sum
    detailed[landmark * 3]! += x * share
    detailed[landmark * 3 + 1]! += y * share
  }
}

/** How many places of the map a head sees in a row, in which unit it answers, and how much room its part needs. */
const [cells, unit, room] = [16, 64, 1.5]

/** A turned rectangle of the map. */
interface View {
  readonly middle: Point
  readonly across: Point
  readonly down: Point
}

function viewOf(points: readonly Point[], [from, to]: readonly [Point, Point]): View {
  const lean = Math.atan2(to.y - from.y, to.x - from.x)
  const [cos, sin] = [Math.cos(lean), Math.sin(lean)]
  const range = (values: number[]) => [Math.min(...values), Math.max(...values)] as [number, number]
  const [left, right] = range(points.map(({ x, y }) => x * cos + y * sin))
  const [top, bottom] = range(points.map(({ x, y }) => y * cos - x * sin))
  const [u, v] = [(left + right) / 2, (top + bottom) / 2]
  const [width, height] = [(right - left) * room, (bottom - top) * room]
  return {
    middle: { x: u * cos - v * sin, y: u * sin + v * cos },
    across: { x: width * cos, y: width * sin },
    down: { x: -height * sin, y: height * cos },
  }
}

/** A place of the map, by its shares of a view. */
const placeIn = ({ middle, across, down }: View, u: number, v: number): Point => ({
  x: middle.x + (u - 0.5) * across.x + (v - 0.5) * down.x,
  y: middle.y + (u - 0.5) * across.y + (v - 0.5) * down.y,
})

function seenIn(features: Float32Array, view: View, u: number, v: number): Float32Array {
  const seen = new Float32Array(cells * cells * map.depth)
  for (let cell = 0; cell < cells * cells; cell++) {
    const { x, y } = placeIn(view, u + ((cell % cells) + 0.5) / cells, v + (Math.floor(cell / cells) + 0.5) / cells)
    readFeatures(features, x - 0.5, y - 0.5, seen.subarray(cell * map.depth, (cell + 1) * map.depth))
  }
  return seen
}

/** Adds up what the four nearest places of the map hold; beyond its edge there is nothing. */
function readFeatures(features: Float32Array, x: number, y: number, into: Float32Array): void {
  const [left, top] = [Math.floor(x), Math.floor(y)]
  for (const [column, row] of [
    [left, top],
    [left + 1, top],
    [left, top + 1],
    [left + 1, top + 1],
  ] as const) {
    if (column < 0 || row < 0 || column >= map.side || row >= map.side) continue
    const share = (1 - Math.abs(x - column)) * (1 - Math.abs(y - row))
    const from = (row * map.side + column) * map.depth
    for (let index = 0; index < map.depth; index++) into[index]! += features[from + index]! * share
  }
}
