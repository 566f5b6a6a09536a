/*
 * Tries the boat on a rendered sea and on a studio portrait, then checks which sentences ask for
 * one. The first two tests send a picture through the whole of withBoat on a Bench of its own, so
 * the content folder must be set before they run. The last reads only words and needs no picture.
 */
import { Bench } from '@server/generator/byWords/bench'
import { withBoat } from '@server/generator/byWords/boat'
import { extrasIn } from '@server/generator/byWords/extras'
import { setContentFolder } from '@server/generator/contentFolder'
import { studied } from '@server/generator/faces/study'
import { openPicture, type Picture } from '@server/generator/pixels/picture'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

setContentFolder('public')
const benchOf = async (picture: Picture) => new Bench(await studied(picture), { seed: 1, others: [] }, 1)

it('sails on open water, and leaves the rest alone', async () => {
  const plan = planScene(readWish('the open sea at noon'))
  const picture = await stageOf({ ...plan, subjects: [] }).frame(600, 400, 0)
  const bench = await benchOf(picture)
  expect(await withBoat(bench)).toBe(true)
  // A pixel counts as changed when its red moved by more than 0.03.
  const changed = bench.study.picture.red.map((value, at) => (Math.abs(value - picture.red[at]!) > 0.03 ? 1 : 0))
  const share = changed.reduce((sum, value) => sum + value, 0) / changed.length
  // Of 240,000 pixels, between 480 and 19,200 may change: enough for a boat with its mirror image,
  // too few for a repainted sea.
  expect(share).toBeGreaterThan(0.002)
  expect(share).toBeLessThan(0.08)
})

it('finds no water in a room', async () => {
  const bench = await benchOf(await openPicture('tools/content/people/leyla/studio.jpg'))
  await expect(withBoat(bench)).rejects.toMatchObject({ errorCode: 'nothing_found' })
})

it.each([
  ['ajoute un bateau sur le lac', 1],
  ['add a sailboat', 1],
  ['put me on a boat', 0],
  ['make the boat red', 0],
  ['remove the ship', 0],
])('"%s" adds %i boats', (sentence, count) => {
  expect(extrasIn(sentence)).toHaveLength(count)
})
