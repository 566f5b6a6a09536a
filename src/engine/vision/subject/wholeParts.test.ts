/*
 * Checks three steps that decide what belongs to a subject, on drawn squares of 256 pixels: parts
 * completed by taps, plain ground taken along with a thing, and faces kept only where a body is
 * found. Shapes are predicates over shares of the side, turned into masks or pictures as a test
 * needs them.
 */
import { expect, test } from 'vitest'
import { withAllOnPlainGround } from '@/engine/vision/subject/plainGround'
import { realFaces } from '@/engine/vision/subject/realFaces'
import { withWholeParts } from '@/engine/vision/subject/wholeParts'
import type { Sessions } from '@/engine/vision/trained/session'

type Shape = (x: number, y: number) => boolean
const box =
  (left: number, top: number, right: number, bottom: number): Shape =>
  (x, y) =>
    x >= left && x < right && y >= top && y < bottom

const side = 256
const planeOf = (shape: Shape) =>
  Float32Array.from({ length: side ** 2 }, (_, at) => Number(shape((at % side) / side, Math.floor(at / side) / side)))
const pictureOf = (shade: (x: number, y: number) => number) => ({
  width: side,
  height: side,
  data: Uint8ClampedArray.from({ length: side ** 2 * 4 }, (_, at) => {
    const place = at >> 2
    return at % 4 === 3 ? 255 : shade((place % side) / side, Math.floor(place / side) / side)
  }),
})

/** The network that answers taps, which tells one part surely wherever it is asked. */
const tapped =
  (part: Shape): Sessions =>
  async (name) =>
  async () => {
    // The encoder's answer can be empty because the answer to a tap below never looks at it.
    if (name === 'sam-encoder') return [new Float32Array()]
    // A claim of 8 outweighs the strongest doubts in missingOf, about -4.6 from belief and -2 from
    // colour, so whether a part is added hangs on belongs.
    const plane = planeOf(part).map((value) => (value ? 8 : -8))
    return [
      Float32Array.from({ length: 4 * side ** 2 }, (_, at) => plane[at % side ** 2]!),
      Float32Array.of(1, 1, 1, 1),
    ]
  }

// The limits in belongs decide these cases. The hazy part covers 0.128 of the picture with belief
// 0.068, a share of 0.53 and over 0.42. Reaching up to the top it covers 0.248, the share falls to
// 0.27 and nearly half is empty, so it is refused. With bodies alone the shape owns only 0.06 of
// the part, but about 0.72 of its outline touches the frame, over the 0.35 needed.
test.each([
  ['a dark seat of which the network saw a haze is there from edge to edge', 0.5, 0, box(0.3, 0.3, 0.7, 0.62), true],
  ['what goes on far beyond the haze is the floor', 0.5, 0, box(0.3, 0, 0.7, 0.62), false],
  ['a dark top between arms that only the finder of people saw is theirs', 0, 1, box(0.3, 0.3, 0.7, 0.62), true],
  ['what nobody saw is the room behind', 0, 0, box(0.3, 0.3, 0.7, 0.62), false],
])('%s', async (_name, haze, somebody, part, expected) => {
  // A frame that reaches to all borders, so that the look takes in the whole picture, open to the seat.
  const [seat, frame] = [box(0.3, 0.3, 0.7, 0.6), (x: number, y: number) => y >= 0.6 || x < 0.3 || x >= 0.7]
  const [hazy, firm] = [planeOf(seat), planeOf(frame)]
  const shape = { width: side, height: side, data: firm.map((value, at) => value + haze * hazy[at]!) }
  const bodies = somebody ? firm.map((value, at) => Math.max(value, hazy[at]!)) : null
  const {
    shape: { data },
  } = await withWholeParts(
    pictureOf(() => 128),
    shape,
    tapped(part),
    { bodies },
  )
  expect(data[Math.round(0.45 * side) * side + side / 2]! > 0.9).toBe(expected)
  // This place above the seat is inside the part of the second case, so it would fill if that part
  // were accepted.
  expect(data[Math.round(0.1 * side) * side + side / 2]! > 0.9).toBe(false)
})

test.each([
  ['plain ground goes with the thing', 0, [true, false, false]],
  ['other ground stays as it is', 90, [false, false, false]],
])('a cord on %s', (_name, stripes, expected) => {
  // The cord is four rows thick and overlaps the thing between 0.38 and 0.4, while the last box
  // has the same shade but touches neither.
  const [thing, cord, apart] = [box(0.1, 0.3, 0.4, 0.7), box(0.38, 0.5, 0.8, 0.515), box(0.1, 0.9, 0.2, 0.93)]
  const picture = pictureOf((x, y) => {
    if (thing(x, y) || cord(x, y) || apart(x, y)) return 20
    // Eight upright bands: with stripes at 0 they are all 240, with 90 they alternate between 150
    // and 240.
    return Math.floor(x * 8) % 2 ? 240 : 240 - stripes
  })
  const mask = withAllOnPlainGround(
    picture,
    Uint8ClampedArray.from(planeOf(thing), (value) => value * 255),
  )
  const at = (x: number, y: number) => mask[Math.round(y * side) * side + Math.round(x * side)]! > 127
  expect([at(0.7, 0.507), at(0.15, 0.915), at(0.6, 0.2)]).toEqual(expected)
})

test('a face in the folds of an armchair is nobody', async () => {
  const face = (x: number) => ({ box: { x, y: 100, width: 30, height: 30 }, score: 0.8 }) as never
  const models = {
    findBodies: async (_: unknown, { x }: { x: number }) => {
      // Both faces have the same score, so only the body answer tells them apart: 0.9 for a look
      // that starts left of 100, 0.1 for the other.
      const data = new Float32Array(100).fill(x < 100 ? 0.9 : 0.1)
      return {
        width: 10,
        height: 10,
        data,
        hair: data,

        things: data,
      }
    },
  }
  const faces = [face(20), face(200)]
  expect(
    await realFaces(
      pictureOf(() => 0),
      faces,
      models,
    ),
  ).toEqual([faces[0]])
})
