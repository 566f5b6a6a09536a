import { expect, test } from 'vitest'
import type { Face } from '@/engine/vision/seen'
import { peopleApart } from '@/engine/vision/trained/people'
import type { Sessions } from '@/engine/vision/trained/session'

const side = 256
type Place = readonly [left: number, top: number, right: number, bottom: number]
const isIn = ([left, top, right, bottom]: Place, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom
const values = (inside: number, outside: number, ...places: Place[]) =>
  Float32Array.from({ length: side * side }, (_, at) =>
    places.some((place) => isIn(place, at % side, Math.floor(at / side))) ? inside : outside,
  )
/** Dark on light, so that the picture's own edges are where the places end. */
const pictureOf = (...places: Place[]) => {
  const data = Uint8ClampedArray.from(values(40, 200, ...places)).reduce<number[]>((all, value) => {
    all.push(value, value, value, 255)
    return all
  }, [])
  return { width: side, height: side, data: Uint8ClampedArray.from(data) }
}
const seenPicture = { width: side, height: side, features: new Float32Array() }
const personIn = (...places: Place[]) => Uint8ClampedArray.from(values(255, 0, ...places))
const bodiesIn = (...places: Place[]) => ({
  findBodies: async (_: unknown, box: { x: number; y: number; width: number; height: number }) => {
    const data = new Float32Array(side * side)
    for (let at = 0; at < data.length; at++) {
      const [x, y] = [box.x + ((at % side) * box.width) / side, box.y + (Math.floor(at / side) * box.height) / side]
      data[at] = places.some((place) => isIn(place, x, y)) ? 1 : 0
    }
    return { width: side, height: side, data, hair: data, things: data }
  },
})
const covers = (mask: Uint8ClampedArray, [left, top, right, bottom]: Place) =>
  mask[Math.floor((top + bottom) / 2) * side + Math.floor((left + right) / 2)]! > 127

test('people in the street behind somebody are not theirs, but an outstretched hand is', async () => {
  const [sitter, hand, passers]: Place[] = [
    [60, 60, 130, 256],
    [140, 100, 150, 110],
    [170, 40, 230, 140],
  ]
  const all = [sitter!, hand!, passers!]
  const sessions: Sessions = async () => async () => [values(10, -10, sitter!), Float32Array.of(1)]
  const face = { box: { x: 80, y: 65, width: 30, height: 30 } } as Face
  const found = await peopleApart(pictureOf(...all), seenPicture, [face], personIn(...all), sessions, bodiesIn())
  expect(all.map((place) => covers(found.people[0]!, place))).toEqual([true, true, false])
  expect(covers(found.nobody, passers!)).toBe(true)
})

test('in a group everybody keeps their legs, and nobody gets the table or somebody whose face is not seen', async () => {
  const chests: Place[] = [
    [40, 20, 70, 90],
    [150, 20, 180, 90],
  ]
  const legs: Place[] = [
    [40, 90, 70, 200],
    [150, 90, 180, 200],
  ]
  const table: Place = [70, 130, 130, 150]
  const stranger: Place = [200, 20, 235, 200]
  const bag: Place = [136, 160, 149, 185]
  // The segmenter sees no legs. The first person claims the table and the bag that the second one carries, who claims the
  // stranger beside them.
  const claims = [values(6, -8, chests[0]!, table, bag), values(6, -8, chests[1]!, stranger)]
  const whole = [...chests.keys()].map((index) => values(8, -8, chests[index]!, legs[index]!))
  const things = [...whole, values(8, -8, table), values(8, -8, stranger), values(8, -8, bag)]
  const sessions: Sessions = async () => async (inputs) => {
    const { point_coords: points, point_labels: labels } = inputs
    const [x, y] = [points!.data[0]! / 4, points!.data[1]! / 4]
    const asked = Array.from(labels!.data)
    const place = Math.floor(y) * side + Math.floor(x)
    const tapped = things.find((thing) => thing[place]! > 0) ?? values(8, -8)
    const claim = claims[asked.indexOf(1) >> 1]!
    // One point and no box is a tap; the other questions are about a person, or about all.
    const answer = asked.length === 2 ? tapped : asked.includes(2) ? claim : values(6, -8, ...chests)
    const four = new Float32Array(answer.length * 4)
    for (let index = 0; index < 4; index++) four.set(answer, index * answer.length)
    return [four, Float32Array.of(1, 1, 1, 1)]
  }
  const faces = chests.map(([x, y]) => ({ box: { x: x + 7, y: y + 4, width: 16, height: 16 } }) as Face)
  const { people } = await peopleApart(
    pictureOf(...chests, ...legs, table, stranger, bag),
    seenPicture,
    faces,
    personIn(...chests, stranger),
    sessions,
    bodiesIn(...chests, ...legs, stranger, bag),
  )
  const parts = [...chests, ...legs, table, stranger, bag]
  expect(people.map((mask) => parts.map((part) => covers(mask, part)))).toEqual([
    [true, false, true, false, false, false, false],
    [false, true, false, true, false, false, true],
  ])
})

test('people side by side get their own legs, although those lie below the neighbour', async () => {
  const chests = [60, 110, 160].map((x): Place => [x, 20, x + 30, 90])
  const legs = [20, 70, 120].map((x): Place => [x, 92, x + 36, 180])
  const things = [...chests, ...legs].map((place) => values(8, -8, place))
  const sessions: Sessions = async () => async (inputs) => {
    const { point_coords: points, point_labels: labels } = inputs
    const asked = Array.from(labels!.data)
    const place = Math.floor(points!.data[1]! / 4) * side + Math.floor(points!.data[0]! / 4)
    const tapped = things.find((thing) => thing[place]! > 0) ?? values(8, -8)
    const answer =
      asked.length === 2 ? tapped : asked.includes(2) ? things[asked.indexOf(1) >> 1]! : values(6, -8, ...chests)
    const four = new Float32Array(answer.length * 4)
    for (let index = 0; index < 4; index++) four.set(answer, index * answer.length)
    return [four, Float32Array.of(1, 1, 1, 1)]
  }
  const faces = chests.map(([x, y]) => ({ box: { x: x + 7, y: y + 4, width: 16, height: 16 } }) as Face)
  const all = [...chests, ...legs]
  const { people } = await peopleApart(
    pictureOf(...all),
    seenPicture,
    faces,
    personIn(...all),
    sessions,
    bodiesIn(...all),
  )
  expect(people.map((mask) => legs.map((part) => covers(mask, part)))).toEqual([
    [true, false, false],
    [false, true, false],
    [false, false, true],
  ])
})
