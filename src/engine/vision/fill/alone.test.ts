/*
 * Draws a small grey scene and checks which pieces thingsAlone returns: a lamp comes back whole
 * with its pole, while a gap between houses, a hill and a lamp at the hole give nothing. All cases
 * share the same grain, so they differ only in what is drawn and where the hole lies.
 */
import { expect, test } from 'vitest'
import { thingsAlone } from '@/engine/vision/fill/alone'
import { randomIntegers } from '@/engine/vision/randomIntegers'

const [width, height] = [240, 160]
type Light = (x: number, y: number) => number
const random = randomIntegers()
const grains = Float32Array.from({ length: width * height }, () => random(60))

/** A sky above rough ground with something in it, and a hole. */
function sceneWith(lightAt: Light, isHole: (x: number) => boolean = () => false) {
  const places = Array.from(grains.keys(), (at) => [at % width, Math.floor(at / width)] as const)
  // A light of 0 means nothing is drawn there, so sky or rough ground shows instead.
  const light = places.map(([x, y], at) => lightAt(x, y) || (y < 90 ? 200 : 110 + grains[at]!))
  const wanted = Uint8Array.from(places, ([x]) => (isHole(x) ? 1 : 0))
  const colours = Float32Array.from({ length: light.length * 3 }, (_, at) => light[Math.floor(at / 3)]!)
  return { width, height, colours, wanted, known: wanted.map((value) => 1 - value) }
}

const lamp: Light = (x, y) => ((Math.abs(x - 60) < 7 && y > 20 && y < 34) || (x === 60 && y > 20 && y < 140) ? 20 : 0)

test('a lamp before the sky is one thing with all of its pole, also before the ground', () => {
  const things = thingsAlone(sceneWith(lamp))
  expect(things.length).toBe(1)
  const thing = new Set(things[0])
  expect([25, 60, 100, 135].map((y) => thing.has(y * width + 60))).toEqual([true, true, true, true])
  expect(thing.has(60 * width + 70)).toBe(false)
})

// The strip of sky fails because its two sides differ by 70, above the limit of 2 * 28. In the
// last case the hole starts at column 62, two from the pole, and one place near it drops the whole
// thing.
test.each([
  ['the sky between a dark house and a red one', (x: number) => (x < 100 ? 20 : x > 112 ? 90 : 0), undefined],
  ['a hill', (x: number, y: number) => (y > 60 && y < 90 && x > 20 && x < 200 ? 120 : 0), undefined],
  ['a pole that goes on in the hole', lamp, (x: number) => x > 61 && x < 90],
])('%s does not stand alone', (_, lightAt, isHole) => {
  expect(thingsAlone(sceneWith(lightAt, isHole))).toEqual([])
})
