/*
 * Checks three corrections of what was found in a picture: adding what a closer look shows, adding
 * what stands out on plain ground, and dropping faces where no body is found. Shapes are functions
 * over shares of the side from 0 to 1, which become masks of 0 and 1 or grey pixels. Fake models
 * give fixed answers, so the outcome hangs on geometry and thresholds.
 */
import { expect, test } from 'vitest'
import { seenCloser } from '@/engine/vision/subject/closer'
import { withAllOnPlainGround } from '@/engine/vision/subject/plainGround'
import { realFaces } from '@/engine/vision/subject/realFaces'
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

test('a closer look adds the leg of a chair, but neither a post beside it nor the gap in its back', async () => {
  const gap = box(0.4, 0.3, 0.46, 0.36)
  const chair = box(0.25, 0.25, 0.75, 0.7)
  const [leg, post] = [box(0.3, 0.68, 0.34, 0.8), box(0.82, 0.2, 0.86, 0.8)]
  // The leg starts at 0.68, above the chair's lower end at 0.7, and so is joined to it. The post
  // is seen as surely but touches nothing of the chair. The gap is filled here, as only the first
  // shape knows it.
  const whole: Shape = (x, y) => chair(x, y) || leg(x, y) || post(x, y)
  // The closer look takes in the chair and a quarter of its size around it.
  const seen = planeOf((x, y) => whole(0.125 + 0.75 * x, 0.125 + 0.75 * y))
  const sessions: Sessions = async (name) => async () => {
    if (name === 'sam-encoder') return [new Float32Array()]
    const values = new Float32Array(4 * side ** 2)
    for (let index = 0; index < 4; index++)
      values.set(
        seen.map((value) => (value ? 8 : -8)),
        index * side ** 2,
      )
    return [values, Float32Array.of(1, 1, 1, 1)]
  }
  const shape = { width: side, height: side, data: planeOf((x, y) => chair(x, y) && !gap(x, y)) }
  const picture = pictureOf(() => 128)
  const { width, height, data } = await seenCloser(picture, shape, sessions)
  // The result is finer than the shape: a part about 192 wide is brought to 420, so 256 becomes
  // about 560. Places are therefore read in shares.
  const at = (x: number, y: number) => data[Math.round(y * height) * width + Math.round(x * width)]! > 0.5
  expect([at(0.6, 0.5), at(0.32, 0.75), at(0.84, 0.5), at(0.43, 0.33)]).toEqual([true, true, false, false])
})

test.each([
  ['plain ground goes with the thing', 0, [true, false, false]],
  ['other ground stays as it is', 90, [false, false, false]],
])('a cord on %s', (_name, stripes, expected) => {
  // The cord begins at 0.38, inside the thing that ends at 0.4; the last piece has the same shade
  // but no contact.
  const [thing, cord, apart] = [box(0.1, 0.3, 0.4, 0.7), box(0.38, 0.5, 0.8, 0.515), box(0.1, 0.9, 0.2, 0.93)]
  const picture = pictureOf((x, y) => {
    if (thing(x, y) || cord(x, y) || apart(x, y)) return 20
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
    // Bodies are sure in a part that begins left of 100 and doubtful elsewhere, which leaves only
    // the face at 20.
    findBodies: async (_: unknown, { x }: { x: number }) => {
      const data = new Float32Array(100).fill(x < 100 ? 0.9 : 0.1)
      return { width: 10, height: 10, data, hair: data, things: data }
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
