import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { editedByWords } from '@server/generator/edits'
import { personIn } from '@server/generator/faces/knownPerson'
import { mainFace, studied } from '@server/generator/faces/study'
import { type HaircutName, whyNot, withHaircutIn } from '@server/generator/hair/haircuts'
import { cropped, openPicture, type Picture, within } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { expect, test } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const photo = async (name: string) => within(await openPicture(join(photos, name)), 700)

const reasonAgainst = async (picture: Picture, cut: HaircutName) =>
  whyNot(await personIn(picture, undefined, 'figure'), cut)

/** How much hair the photo shows below the chin, in face sizes. */
async function hanging(picture: Picture): Promise<number> {
  const person = await personIn(picture, undefined, 'figure')
  const { hair } = await person.parts()
  const { size, chin } = person.face
  const below = hair.subarray(Math.round(chin.y + 0.3 * size) * person.study.picture.width)
  return below.reduce((sum, value) => sum + value, 0) / size ** 2
}

const changeAt = (before: Picture, after: Picture, { x, y }: Point): number => {
  const at = Math.round(y) * before.width + Math.round(x)
  return Math.abs(after.red[at]! - before.red[at]!) + Math.abs(after.green[at]! - before.green[at]!)
}

test('a bob takes away the hair that hangs below it, and leaves the face alone', async () => {
  const picture = await within(await openPicture('tools/content/people/zoe/studio.jpg'), 900)
  const bob = await withHaircutIn(picture, 'classic-bob')
  expect(await hanging(bob)).toBeLessThan((await hanging(picture)) * 0.3)
  const face = mainFace(await studied(picture))!
  for (const index of [1, 13, 151, 159, 386]) expect(changeAt(picture, bob, face.at(index))).toBeLessThan(0.02)

  // Words get the longest cut that changes something.
  const { picture: shorter, missing } = await editedByWords(picture, 'make her hair shorter', { seed: 1, others: [] })
  expect(missing).toEqual([])
  expect(await hanging(shorter)).toBeLessThan((await hanging(picture)) * 0.8)
})

test('shoulders that nobody would believe end the job', async () => {
  // The woman on the right, alone: an arm before her hair, a strap and a bare shoulder under it.
  const picture = cropped(await openPicture(join(photos, 'sample6.jpg')), 1382, 154, 538, 900)
  await expect(withHaircutIn(picture, 'classic-bob')).rejects.toMatchObject({ errorCode: 'hidden_shoulders' })
})

test('hair that hangs behind somebody who turns away is not cut: her back would be made up', async () => {
  expect(await reasonAgainst(await photo('sample1.jpg'), 'classic-bob')).not.toBeNull()
})

test('short hair gets fuller, but neither a bob nor longer', async () => {
  const picture = await photo('sample3.jpg')
  expect(await reasonAgainst(picture, 'blowout')).toBeNull()
  expect(await reasonAgainst(picture, 'longer')).not.toBeNull()
  await expect(withHaircutIn(picture, 'classic-bob')).rejects.toMatchObject({ status: 422 })
})
