import { expect, test } from 'vitest'
import type { Box, Face } from '@/engine/vision/seen'
import { headsOf } from '@/engine/vision/trained/heads'

const side = 256
const isIn = ({ x, y, width, height }: Box, at: number) =>
  at % side >= x && at % side < x + width && Math.floor(at / side) >= y && Math.floor(at / side) < y + height
const maskOf = (...boxes: Box[]) =>
  Float32Array.from({ length: side * side }, (_, at) => (boxes.some((box) => isIn(box, at)) ? 1 : 0))

const face = { box: { x: 40, y: 50, width: 30, height: 30 } } as Face
const ownHair = { x: 36, y: 34, width: 38, height: 18 }
const strand = { x: 60, y: 100, width: 6, height: 50 }
const behind = { x: 150, y: 40, width: 34, height: 40 }

test.each([
  ['somebody from behind has a head, but a strand of hair is none', [ownHair, strand, behind], [face.box, behind]],
  ['one person alone stays alone', [ownHair, strand], [face.box]],
])('%s', async (_name, hair, expected) => {
  const picture = { width: side, height: side, data: new Uint8ClampedArray(side * side * 4) }
  const everywhere = new Float32Array(side * side).fill(1)
  const findBodies = async () => ({
    width: side,
    height: side,
    data: everywhere,
    hair: maskOf(...hair),
    things: everywhere,
  })
  const person = new Uint8ClampedArray(side * side).fill(255)
  const heads = await headsOf(picture, [face], person, { findBodies })
  expect(heads.map(({ box }) => box)).toEqual(expected)
})

test.each([
  ['a child on a lap is somebody', 1, 2],
  ['folds of a blouse that look like a face are nobody', 0.5, 1],
])('%s', async (_name, shown, count) => {
  const picture = { width: side, height: side, data: new Uint8ClampedArray(side * side * 4) }
  const small = { box: { x: 50, y: 130, width: 20, height: 20 } } as Face
  const none = new Float32Array(side * side)
  const findBodies = async () => ({ width: side, height: side, data: none.map(() => shown), hair: none, things: none })
  const person = new Uint8ClampedArray(side * side).fill(255)
  expect(await headsOf(picture, [face, small], person, { findBodies })).toHaveLength(count)
})
