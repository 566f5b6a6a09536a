/*
 * Runs `findPerson` on a plain grey picture with two made-up models whose answers depend only on
 * the place, and checks which of them wins there. The picture is split into three by three places
 * of 86 pixels, the last ones 84, and `looks` holds the answers for five of them.
 */
import { expect, test } from 'vitest'
import { findPerson } from '@/engine/vision/person'
import type { Model } from '@/engine/vision/runtime'

const side = 256
const looks: { at: [x: number, y: number]; who: string; person: number; background: number; stays: boolean }[] = [
  { at: [1, 1], who: 'somebody', person: 1, background: -4, stays: true },
  { at: [1, 0], who: 'their hat, which only one model knows', person: 1, background: 3, stays: true },
  { at: [0, 1], who: 'a light beside them, of which one is not sure', person: 0.9, background: 3, stays: false },
  { at: [2, 1], who: 'a wall, of which the other one is sure', person: 1, background: 4, stays: false },
  { at: [2, 2], who: 'their hand, which only the other one knows', person: 0.2, background: -4, stays: true },
]

test('where two models disagree on what belongs to a person, the surer one decides', async () => {
  const lookAt = (at: number) => {
    // Column first, then row: pixel 25,700 is column 100 of row 100 and so belongs to place [1,
    // 1].
    const place = [Math.floor((at % side) / 86), Math.floor(at / side / 86)]
    return looks.find((look) => look.at.every((value, axis) => value === place[axis]))
  }
  const segmenter: Model = async () => [Float32Array.from({ length: side * side }, (_, at) => lookAt(at)?.person ?? 0)]
  const bodies: Model = async () => [
    Float32Array.from({ length: side * side * 6 }, (_, at) =>
      at % 6 ? 0 : (lookAt(Math.floor(at / 6))?.background ?? 4),
    ),
  ]
  const picture = { width: side, height: side, data: new Uint8ClampedArray(side * side * 4).fill(128) }
  // Without faces there is one look, at the whole picture, and what is found must fill 3 percent
  // of it. A single place is about 11 percent.
  const mask = await findPerson(picture, [], segmenter, bodies, async () => {})
  for (const { at, who, stays } of looks)
    expect(mask[(at[1] * 86 + 43) * side + at[0] * 86 + 43], who).toBe(stays ? 255 : 0)
})
