import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Bench } from '@server/generator/byWords/bench'
import { manOrWomanMeant, peopleMeant, peopleNamed } from '@server/generator/byWords/whoIsMeant'
import { editedByWords } from '@server/generator/edits'
import { studied } from '@server/generator/faces/study'
import { natureIn } from '@server/generator/looks/nature'
import type { Somebody } from '@server/generator/models/people'
import { emptyPicture, openPicture, planesOf, within } from '@server/generator/pixels/picture'
import { readWish } from '@server/generator/words/wish'
import type { Workshop } from '@server/generator/workshop'
import { expect, test } from 'vitest'

const somebody = (height: number, faceless = false): Somebody => ({
  mask: new Float32Array(),
  head: { x: 0, y: 0, width: height, height },
  faceless,
})
// Hair covers more than a face: the one seen from behind only looks larger than the one whom the photo is of.
const [fromBehind, main, child] = [somebody(70, true), somebody(60), somebody(30)]

test.each([
  ['remove everybody else', [fromBehind, child]],
  ['remove the people in the background', [fromBehind, child]],
  ['remove all people', [fromBehind, main, child]],
  ['remove the people', [fromBehind, main, child]],
  ['remove the woman on the left', [fromBehind]],
  ['remove the man in the middle', [main]],
  ['remove the child', [child]],
])('%s', (words, meant) => {
  expect(peopleMeant([fromBehind, main, child], readWish(words))).toEqual(meant)
})

test('whom somebody has an arm around is not in the background', () => {
  const companion = somebody(55)
  expect(peopleMeant([companion, main, child], readWish('remove the people in the background'))).toEqual([child])
  expect(peopleMeant([companion, main, child], readWish('remove everybody else'))).toEqual([companion, child])
})

const [father, son] = [
  { male: 0.9, age: 40 },
  { male: 0.8, age: 8 },
]
test.each([
  ['remove the man', [main]],
  ['remove the woman', [fromBehind]],
  ['remove the boy', [child]],
  ['remove the men', [main, child]],
  ['remove the woman on the left', [fromBehind]],
])('%s of a father, his son and somebody from behind', (words, meant) => {
  expect(manOrWomanMeant([fromBehind, main, child], [undefined, father, son], readWish(words))).toEqual(meant)
})

test.each([
  ['remove the woman', [main]],
  ['remove the man', [fromBehind]],
  ['remove the girl', [child]],
  ['remove the man in the middle', [main]],
])('%s where every face looks like a man', (words, meant) => {
  const looks = [
    { male: 0.9, age: 31 },
    { male: 0.7, age: 24 },
    { male: 0.6, age: 9 },
  ]
  expect(manOrWomanMeant([fromBehind, main, child], looks, readWish(words))).toEqual(meant)
})

test.each([
  ['remove the woman in the grey dress', 1],
  ['remove the man in the orange sweater', 0],
])('%s, who shows no face', async (words, meant) => {
  const picture = emptyPicture(120, 100, [0.2, 0.2, 0.25])
  const people = [10, 70].map((left) => ({
    mask: picture.red.map((_, at) => (at % 120 >= left && at % 120 < left + 40 && at > 10 * 120 ? 1 : 0)),
    head: { x: left, y: 10, width: 40, height: 20 },
    faceless: true,
  }))
  for (const [index, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) {
      const isHair = at < 30 * 120
      if (people[1]!.mask[at]) plane[at] = isHair ? 0.9 : 0.3
      if (people[0]!.mask[at]) plane[at] = isHair ? 0.1 : [0.9, 0.45, 0.1][index]!
    }
  const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
  expect(await peopleNamed(bench, people, readWish(words))).toEqual([people[meant]])
})

test.each(['black and white, but keep the red', 'make it black and white except the red'])('%s', async (words) => {
  const picture = emptyPicture(120, 80, [0.1, 0.3, 0.7])
  for (let at = 0; at < picture.red.length; at++)
    if (at % 120 < 60) for (const [index, plane] of planesOf(picture).entries()) plane[at] = [0.8, 0.1, 0.1][index]!
  const { picture: result, missing } = await editedByWords(picture, words, { seed: 1, others: [] })
  const [left, right] = [20, 100].map((x) => planesOf(result).map((plane) => plane[40 * 120 + x]!)) as [
    number[],
    number[],
  ]
  expect(left[0]! - left[1]!).toBeGreaterThan(0.6)
  expect(Math.max(...right) - Math.min(...right)).toBeLessThan(0.01)
  expect(missing).toEqual([])
})

test.each(['as a miniature toy world', 'make it a toy'])('%s: the place stays', async (words) => {
  const picture = emptyPicture(120, 80, [0.1, 0.3, 0.7])
  const { picture: result, missing } = await editedByWords(picture, words, { seed: 1, others: [] })
  expect(result.blue[0]! - result.red[0]!).toBeGreaterThan(0.5)
  expect(missing).toEqual([])
})

test.each([
  ['make the grass greener', 'grass'],
  ['make the water blue, please', 'water'],
  ['make the trees orange', 'plants'],
  ['make the lake look nicer', undefined],
  ['make the car green', undefined],
])('"%s" colours %s', (words, kind) => expect(natureIn(words)?.kind).toBe(kind))

test.each(['make the room brighter', 'lighten up the room'])('%s: the room that is there', async (words) => {
  const room = emptyPicture(120, 80)
  for (const plane of planesOf(room))
    for (let at = 0; at < plane.length; at++) plane[at] = 0.1 + ((at % 120) / 120) * 0.6
  const { picture } = await editedByWords(room, words, { seed: 1, others: [] })
  const row = Array.from(picture.red.subarray(0, 120))
  expect(row.every((value, x) => value > room.red[x]! && (x === 0 || value >= row[x - 1]!))).toBe(true)
})

const samples = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const shop: Workshop = { others: [], seed: 1 }

test('whitens teeth in any language, and nothing but them', async () => {
  const before = await within(await openPicture(join(samples, 'sample1.jpg')), 700)
  const { picture, missing } = await editedByWords(before, 'mach meine Zähne weißer', shop)
  const changed = picture.red.reduce((sum, value, at) => sum + Number(Math.abs(value - before.red[at]!) > 0.01), 0)
  expect(missing).toEqual([])
  expect(changed).toBeGreaterThan(20)
  expect(changed).toBeLessThan(before.red.length * 0.01)
})

test('no winter comes where there is neither ground nor sky', async () => {
  await expect(editedByWords(emptyPicture(160, 120, [0.5, 0.45, 0.4]), 'make it winter', shop)).rejects.toMatchObject({
    errorCode: 'no_sky',
  })
})

test('takes off glasses and leaves the face behind them, but no hat, and no glasses that nobody wears', async () => {
  const bare = await within(await openPicture(join(samples, 'sample3.jpg')), 900)
  const worn = await editedByWords(bare, 'add black square glasses', shop)
  const { picture, missing } = await editedByWords(worn.picture, 'take off the glasses', shop)
  const away = (one: typeof bare) => one.green.reduce((sum, value, at) => sum + Math.abs(value - bare.green[at]!), 0)
  expect(missing).toEqual([])
  expect(away(picture)).toBeLessThan(0.6 * away(worn.picture))
  await expect(editedByWords(bare, 'take off the glasses', shop)).rejects.toMatchObject({ errorCode: 'nothing_found' })
  await expect(editedByWords(bare, 'take off the hat', shop)).rejects.toMatchObject({ errorCode: 'hidden_hair' })
})

test('somebody is known by what they wear, and by their hair', async () => {
  const friends = await within(await openPicture(join(samples, 'sample3.jpg')), 900)
  const { picture } = await editedByWords(friends, 'add sunglasses to the woman in the middle', shop)
  const bench = new Bench(await studied(picture), shop, 1)
  const people = await bench.people()
  const meant = async (words: string) =>
    (await peopleNamed(bench, people, readWish(`remove ${words}`))).map((one) => people.indexOf(one))
  expect(await meant('the woman with the sunglasses')).toEqual([1])
  expect(await meant('the woman without glasses on the right')).toEqual([2])
  expect(await meant('the woman with black hair')).toEqual([2])
  expect(await meant('the woman with the hat')).toEqual([])
})
