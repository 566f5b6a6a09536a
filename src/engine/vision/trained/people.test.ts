import { expect, test } from 'vitest'
import type { Face } from '@/engine/vision/seen'
import { peopleApart } from '@/engine/vision/trained/people'
import type { Sessions } from '@/engine/vision/trained/session'

test('people in the street behind somebody are not theirs, but an outstretched hand is', async () => {
  const side = 256
  const sitter = (x: number, y: number) => x >= 60 && x < 130 && y >= 60
  const hand = (x: number, y: number) => x >= 140 && x < 150 && y >= 100 && y < 110
  const passers = (x: number, y: number) => x >= 170 && x < 230 && y >= 40 && y < 140
  const valuesAt = (value: (x: number, y: number) => number) =>
    Array.from({ length: side * side }, (_, at) => value(at % side, Math.floor(at / side)))
  const isSeen = (x: number, y: number) => sitter(x, y) || hand(x, y) || passers(x, y)
  const data = Uint8ClampedArray.from(valuesAt((x, y) => (isSeen(x, y) ? 40 : 200)).flatMap((v) => [v, v, v, 255]))
  const answer = Float32Array.from(valuesAt((x, y) => (sitter(x, y) ? 10 : -10)))
  const sessions: Sessions = async () => async () => [answer, Float32Array.of(1)]
  const face = { box: { x: 80, y: 65, width: 30, height: 30 } } as Face

  const {
    people: [person],
    nobody,
  } = await peopleApart(
    { width: side, height: side, data },
    { width: side, height: side, features: new Float32Array() },
    [face],
    Uint8ClampedArray.from(valuesAt((x, y) => (isSeen(x, y) ? 255 : 0))),
    sessions,
  )
  const at = (x: number, y: number) => y * side + x
  expect([at(95, 150), at(145, 105), at(200, 90)].map((place) => person![place])).toEqual([255, 255, 0])
  expect(nobody[at(200, 90)]).toBe(255)
})
