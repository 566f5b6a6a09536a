import { expect, test } from 'vitest'
import { thingsNamed } from '@/engine/vision/trained/namedThings'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'

const side = 256
type Place = readonly [left: number, top: number, right: number, bottom: number]
const isIn = ([left, top, right, bottom]: Place, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom
/** Red things are of kind 0, blue ones of kind 1. */
const [cup, plate, other]: Place[] = [
  [20, 40, 80, 100],
  [110, 40, 170, 100],
  [180, 150, 240, 220],
] as const

const data = new Uint8ClampedArray(side * side * 4).fill(127)
for (let at = 0; at < side * side; at++) {
  const [x, y] = [at % side, Math.floor(at / side)]
  if ([cup!, other!].some((place) => isIn(place, x, y))) data.set([255, 0, 0], at * 4)
  else if (isIn(plate!, x, y)) data.set([0, 0, 255], at * 4)
}
const picture = { width: side, height: side, data }
const nowhere = new Float32Array(side * side)
const seen = { width: side, height: side, features: new Float32Array() }

const sessions: Sessions = async (name) => async (inputs: Record<string, Numbers>) => {
  if (name === 'sam-decoder') {
    const [x, y] = Array.from(inputs.point_coords!.data, (value) => value / 4) as [number, number]
    const place = [cup!, plate!, other!].find((one) => isIn(one, x, y))
    const mask = Float32Array.from({ length: side * side }, (_, at) =>
      place && isIn(place, at % side, Math.floor(at / side)) ? 10 : -10,
    )
    return [Float32Array.from([...mask, ...mask]), Float32Array.of(1, place ? 1 : 0)]
  }
  const [count = 0] = inputs.picture!.shape
  const each = inputs.picture!.data.length / count
  const answers = Array.from({ length: count }, (_, index) => {
    const view = inputs.picture!.data.subarray(index * each, (index + 1) * each)
    const brightest = (channel: number) =>
      view.subarray((channel * each) / 3, ((channel + 1) * each) / 3).filter((value) => value > 0.5).length
    const [red, blue] = [brightest(0), brightest(2)]
    return [red > 500 ? 9 : 0, blue > 500 ? 9 : 0, 5]
  })
  return [Float32Array.from(answers.flat())]
}

test('every thing of a kind is found, and no other thing', async () => {
  const found = await thingsNamed(picture, seen, nowhere, nowhere, new Set([0]), sessions)
  const covers = (place: Place) =>
    found.filter(({ inside }) => inside[((place[1] + place[3]) >> 1) * side + ((place[0] + place[2]) >> 1)]).length
  expect([found.length, covers(cup!), covers(plate!), covers(other!)]).toEqual([2, 1, 0, 1])
})

test('what stands out counts for the thing only when it is nothing else', async () => {
  const standing = Float32Array.from({ length: side * side }, (_, at) =>
    isIn(plate!, at % side, Math.floor(at / side)) ? 1 : 0,
  )
  expect(await thingsNamed(picture, seen, standing, nowhere, new Set([7]), sessions)).toEqual([])
})
