/*
 * Runs thingsNamed on a painted picture, two red rectangles and a blue one on grey, with colour
 * rules in place of the networks. The fake encoder turns the picture into a plane of colour codes,
 * and the fake decoder reads that plane back as its embeddings to compare it with the code under
 * the tap. Any other model name gets scores by how much red and blue each view holds.
 */
import { expect, test } from 'vitest'
import { thingsNamed } from '@/engine/vision/trained/namedThings'
import type { Numbers, Sessions } from '@/engine/vision/trained/session'
import { seen } from '@/engine/vision/trained/tapModel'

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
/**
 * Serves as subject and as people: nothing stands out and nobody is there, so no shape is dropped
 * as somebody.
 */
const nowhere = new Float32Array(side * side)

/** The tap model takes all that has the colour under the tap for one thing. */
const sessions: Sessions = async (name) => async (inputs: Record<string, Numbers>) => {
  if (name === 'sam-encoder') {
    const { data } = inputs.input!
    const colourAt = (at: number) => {
      // The input is four times as wide and holds one colour plane after another: answer place
      // 257, column 1 of row 1, reads 4096 + 4 = 4100.
      const place = Math.floor(at / side) * 4 * 4 * side + (at % side) * 4
      const [red, blue] = [data[place]!, data[place + 2 * (4 * side) ** 2]!]
      return red > 1.5 && blue < 0 ? 1 : blue > 1.5 && red < 0 ? 2 : 0
    }
    return [Float32Array.from({ length: side * side }, (_, at) => colourAt(at))]
  }
  if (name === 'sam-decoder') {
    const colours = inputs.image_embeddings!.data
    const [x, y] = Array.from(inputs.point_coords!.data, (value) => Math.floor(value / 4)) as [number, number]
    const colour = colours[y * side + x]
    // Grey has code 0 and gives an empty mask. A tap on red marks both red rectangles at once, yet
    // the first test expects them apart.
    const mask = colours.map((one) => (colour && one === colour ? 10 : -10))
    return [Float32Array.from([...mask, ...mask]), Float32Array.of(1, colour ? 1 : 0)]
  }
  const [count = 0] = inputs.picture!.shape
  const each = inputs.picture!.data.length / count
  const answers = Array.from({ length: count }, (_, index) => {
    const view = inputs.picture!.data.subarray(index * each, (index + 1) * each)
    const brightest = (channel: number) =>
      view.subarray((channel * each) / 3, ((channel + 1) * each) / 3).filter((value) => value > 0.5).length
    const [red, blue] = [brightest(0), brightest(2)]
    // The constant 5 wins where neither colour fills more than 500 values, so plain grey is
    // neither kind 0 nor kind 1.
    return [red > 500 ? 9 : 0, blue > 500 ? 9 : 0, 5]
  })
  return [Float32Array.from(answers.flat())]
}

test('every thing of a kind is found, and no other thing', async () => {
  const found = await thingsNamed(picture, await seen(picture, sessions), nowhere, nowhere, new Set([0]), sessions)
  const covers = (place: Place) =>
    found.filter(({ inside }) => inside[((place[1] + place[3]) >> 1) * side + ((place[0] + place[2]) >> 1)]).length
  expect([found.length, covers(cup!), covers(plate!), covers(other!)]).toEqual([2, 1, 0, 1])
})

test('what stands out counts for the thing only when it is nothing else', async () => {
  // As the subject, the blue rectangle becomes a candidate without any tap.
  const standing = Float32Array.from({ length: side * side }, (_, at) =>
    isIn(plate!, at % side, Math.floor(at / side)) ? 1 : 0,
  )
  expect(await thingsNamed(picture, await seen(picture, sessions), standing, nowhere, new Set([7]), sessions)).toEqual(
    [],
  )
})
