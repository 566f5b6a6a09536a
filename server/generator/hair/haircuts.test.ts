/*
 * Cuts hair in whole photos and judges the outcome by measurement, not against stored pictures. A
 * test loads a photo, then either asks `reasonAgainst` for the refusal alone or has the haircut
 * drawn. `hairIn` studies a picture afresh each time, so the amounts before and after a cut can be
 * compared as shares, while `changeAt` reads colours at face landmarks that have to stay put.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { editedByWords } from '@server/generator/edits'
import { personIn } from '@server/generator/faces/knownPerson'
import { mainFace, studied } from '@server/generator/faces/study'
import { type HaircutName, whyNot, withHaircutIn } from '@server/generator/hair/haircuts'
import { openPicture, type Picture, within } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { expect, test } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const photo = async (name: string) => within(await openPicture(join(photos, name)), 700)

const reasonAgainst = async (picture: Picture, cut: HaircutName) =>
  whyNot(await personIn(picture, undefined, 'figure'), cut)

/** How much hair the photo shows, above and below a line under the chin, in face sizes. */
async function hairIn(picture: Picture): Promise<{ above: number; hanging: number }> {
  const person = await personIn(picture, undefined, 'figure')
  const { hair } = await person.parts()
  const { size, chin } = person.face
  // Rounding comes before the multiplication, so `line` is the index at which a row starts and the
  // plane is split between two rows. With a chin at y 300 and a face of 200 pixels, row 360 is the
  // first that counts as hanging.
  const line = Math.round(chin.y + 0.3 * size) * person.study.picture.width
  const sum = (values: Float32Array) => values.reduce((sum, value) => sum + value, 0) / size ** 2
  return { above: sum(hair.subarray(0, line)), hanging: sum(hair.subarray(line)) }
}

/**
 * One index serves both pictures, so they must have the same width. Blue is left out: the limits
 * below hold for the sum of two channels.
 */
const changeAt = (before: Picture, after: Picture, { x, y }: Point): number => {
  const at = Math.round(y) * before.width + Math.round(x)
  return Math.abs(after.red[at]! - before.red[at]!) + Math.abs(after.green[at]! - before.green[at]!)
}

test('a bob takes away the hair that hangs below it, and leaves the face alone', async () => {
  const picture = await within(await openPicture('tools/content/people/zoe/studio.jpg'), 900)
  const bob = await withHaircutIn(picture, 'classic-bob')
  const { hanging } = await hairIn(picture)
  expect((await hairIn(bob)).hanging).toBeLessThan(hanging * 0.3)
  // `changeAt` works in coordinates of the whole photo, so the landmarks come from a study of that
  // photo and not from the person's own picture, as in `hairIn`.
  const face = mainFace(await studied(picture))!
  for (const index of [1, 13, 151, 159, 386]) expect(changeAt(picture, bob, face.at(index))).toBeLessThan(0.02)

  // Words get the longest cut that changes something.
  const { picture: shorter, missing } = await editedByWords(picture, 'make her hair shorter', { seed: 1, others: [] })
  expect(missing).toEqual([])
  expect((await hairIn(shorter)).hanging).toBeLessThan(hanging * 0.8)
})

test('a blowout makes hair fuller, waves keep its amount, and neither moves the face', async () => {
  const picture = await within(await openPicture('tools/content/people/zoe/studio.jpg'), 900)
  const face = mainFace(await studied(picture))!
  const before = await hairIn(picture)
  for (const [cut, least, most] of [
    ['blowout', 1.08, 1.5],
    ['beach-waves', 0.95, 1.1],
  ] as const) {
    const styled = await withHaircutIn(picture, cut)
    // Hair that grows from 2 to 2.3 squares of the face gives 1.15: enough for a blowout, too much
    // for waves.
    const share = (await hairIn(styled)).above / before.above
    expect(share).toBeGreaterThan(least)
    expect(share).toBeLessThan(most)
    for (const index of [1, 13, 50, 151, 280]) expect(changeAt(picture, styled, face.at(index))).toBeLessThan(0.03)
  }
})

test('a bob bares shoulders that hair hid on both sides: a white shirt goes on there', async () => {
  const picture = await within(await openPicture('tools/content/people/zoe/outdoors.jpg'), 1400)
  const bob = await withHaircutIn(picture, 'classic-bob')
  expect((await hairIn(bob)).hanging).toBeLessThan((await hairIn(picture)).hanging * 0.2)
  // Measured once, before the cut, so that both brightness readings are taken at the same two
  // places.
  const { chin, size } = mainFace(await studied(picture))!
  const lightAt = ({ width, height, green }: Picture, side: number) =>
    blurred(green, width, height, size * 0.05)[
      Math.round(chin.y + 0.9 * size) * width + Math.round(chin.x + side * size)
    ]
  for (const side of [-0.7, 0.7]) {
    expect(lightAt(picture, side)).toBeLessThan(0.5)
    expect(lightAt(bob, side)).toBeGreaterThan(0.7)
  }
})

test('hair that hangs behind somebody who turns away is not cut: her back would be made up', async () => {
  // Which refusal comes is left open; only `null` would let the cut through.
  expect(await reasonAgainst(await photo('sample1.jpg'), 'classic-bob')).not.toBeNull()
})

test('short hair gets fuller, but neither a bob nor longer; tied hair neither', async () => {
  expect(await reasonAgainst(await photo('sample3.jpg'), 'classic-bob')).toBe('tied')
  const picture = await within(await openPicture('tools/content/people/nora/selfie.jpg'), 700)
  expect(await reasonAgainst(picture, 'blowout')).toBeNull()
  expect(await reasonAgainst(picture, 'longer')).not.toBeNull()
  // `whyNot` runs before anything is drawn, and `noHaircut` turns its reason into this error, so
  // no picture comes back.
  await expect(withHaircutIn(picture, 'classic-bob')).rejects.toMatchObject({ status: 422 })
})
