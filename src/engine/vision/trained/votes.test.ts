/*
 * Puts a shirt under one head while the claims give it to the other, and checks that the votes
 * turn this round. The made-up session answers a tap on the shirt with the whole shirt, and any
 * other tap with nothing above zero, which counts for nobody.
 */
import { expect, test } from 'vitest'
import type { Sessions } from '@/engine/vision/trained/session'
import { leadOf, voted } from '@/engine/vision/trained/votes'

const side = 256
const values = (inside: number, outside: number, [left, top, right, bottom]: readonly number[]) =>
  Float32Array.from({ length: side * side }, (_, at) => {
    const [x, y] = [at % side, Math.floor(at / side)]
    return x >= left! && x < right! && y >= top! && y < bottom! ? inside : outside
  })

test('the shirt on a chest is of whoever wears it, though somebody behind claims it', async () => {
  const shirt = [70, 90, 130, 170]
  // The first head's chest rows lie at 102 to 138, 13.5 to each side of 100: all on the shirt. The
  // second's, around 160, miss it.
  const heads = [
    { x: 100, y: 60, size: 30 },
    { x: 160, y: 50, size: 30 },
  ]
  const sessions: Sessions = async () => async (inputs) => {
    const [x, y] = Array.from(inputs.point_coords!.data, (value) => value / 4) as [number, number]
    const isOn = x >= shirt[0]! && x < shirt[2]! && y >= shirt[1]! && y < shirt[3]!
    const reading = isOn ? values(8, -8, shirt) : values(-8, -8, shirt)
    const four = new Float32Array(reading.length * 4)
    for (let index = 0; index < 4; index++) four.set(reading, index * reading.length)
    return [four, Float32Array.of(1, 1, 1, 1)]
  }
  // On the shirt the second claim leads by 4 - (-2) = 6, less than `undisputed`, so taps there
  // still vote.
  const claims = [values(-2, -6, shirt), values(4, -6, shirt)].map((claim) => ({
    values: claim,
    width: side,
    height: side,
    quality: 1,
  }))
  const against = values(-5, 5, shirt)
  const seenPicture = { width: side, height: side, features: new Float32Array() }
  const result = await voted(claims, against, values(1, 0, shirt), seenPicture, heads, sessions)
  const middle = 130 * side + 100
  expect([0, 1].map((index) => leadOf(result, index, against)[middle]! > 0)).toEqual([true, false])
})
