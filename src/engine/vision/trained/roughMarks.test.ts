/*
 * Checks when a rough brush mark grows to a whole person or thing and when it stays as painted.
 * One rectangle plays both parts: with a head box it is somebody, without one only the stubbed
 * model knows its outline. A single pixel below the marks then tells which happened.
 */
import { expect, test } from 'vitest'
import { meantBy } from '@/engine/vision/trained/roughMarks'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'

const side = 256
const maskOf = (left: number, top: number, right: number, bottom: number) =>
  Uint8ClampedArray.from({ length: side * side }, (_, at) => {
    const [x, y] = [at % side, Math.floor(at / side)]
    return x >= left && x < right && y >= top && y < bottom ? 255 : 0
  })

// The head box holds 36 by 30, so 1080 pixels. The first mark covers them all, above the nine
// tenths needed; the second covers 100, so the person is not added.
test.each([
  ['whoever has their whole head marked goes with it', true, maskOf(56, 38, 104, 74), 255],
  ['a spot on a face leaves the rest of them', true, maskOf(70, 50, 80, 60), 0],
  ['a lamp goes with the foot that the brush left out', false, maskOf(50, 30, 110, 160), 255],
  ['a lamp that the brush grazed stays', false, maskOf(20, 30, 110, 60), 0],
])('%s', async (_name, isSomebody, marked, expected) => {
  const person = maskOf(60, 40, 100, 220)
  const data = Uint8ClampedArray.from({ length: side * side * 4 }, (_, at) => (person[at >> 2] ? 40 : 200))
  const seen = { width: side, height: side, data: new Float32Array(side * side) }
  const all = {
    picture: { width: side, height: side, data },
    seenPicture: { width: side, height: side, features: new Float32Array() },
    heads: isSomebody ? [{ box: { x: 62, y: 42, width: 36, height: 30 } }] : [],
    people: { people: isSomebody ? [person] : [], nobody: person.map((value) => 255 - value) },
    models: { findBodies: async () => seen },
  } as unknown as Studied
  const answer = Float32Array.from(person, (value) => (value ? 10 : -10))
  const four = Float32Array.from({ length: 4 * answer.length }, (_, at) => answer[at % answer.length]!)
  // Whatever model or tap is asked for, the answer is the same rectangle four times, equally sure.
  const sessions: Sessions = async () => async () => [four, new Float32Array(4).fill(1)]
  const { mask } = await meantBy(marked, all, sessions)
  // Column 80, row 180 lies in the rectangle, but no mark reaches row 160, so 255 cannot come from
  // the brush itself.
  expect(mask[180 * side + 80]).toBe(expected)
})
