/*
 * Dyes the hair of one demo photo and compares single pixels and a mean over the hair with the
 * undyed picture. The first half calls `withHair` directly and checks places inside and outside
 * the hair. The second half sends sentences through `editedByWords`, and takes the direct way with
 * the same colour as its measure.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { editedByWords } from '@server/generator/edits'
import { withHair } from '@server/generator/faces/hair'
import { personOf } from '@server/generator/faces/knownPerson'
import { place } from '@server/generator/faces/landmarks'
import { mainFace, studied } from '@server/generator/faces/study'
import { openPicture, type Picture, within } from '@server/generator/pixels/picture'
import { readWish } from '@server/generator/words/wish'
import { expect, test } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

test('dye reaches the hair alone: skin, brows, clothes and the room keep their colour', async () => {
  const picture = await within(await openPicture(join(photos, 'sample1.jpg')), 600)
  const study = await studied(picture)
  const face = mainFace(study)!
  const person = personOf(study, face)
  const { hair } = await person.looseParts()
  const dyed = await withHair(person, [0.1, 0.2, 0.9])
  // Blue minus red, less what it was before: from blue 0.2 and red 0.4 to blue 0.5 and red 0.3 the
  // change is 0.2 + 0.2 = 0.4. Light added equally to both channels cancels out.
  const change = (one: Picture, { x, y }: { x: number; y: number }) => {
    const at = Math.round(y) * picture.width + Math.round(x)
    return one.blue[at]! - one.red[at]! - (picture.blue[at]! - picture.red[at]!)
  }
  // A negative last share goes up along the head, from the top landmark into the hair; the 0.15
  // below goes down from the chin.
  expect(change(dyed, face.from(place.top, 0, -0.24))).toBeGreaterThan(0.15)
  const others = [place.noseTip, place.leftCheek, place.rightCheek, place.chin, 105, 334].map((index) => face.at(index))
  for (const point of [...others, face.from(place.chin, 0, 0.15), { x: 3, y: 3 }])
    expect(Math.abs(change(dyed, point))).toBeLessThan(0.03)

  // A sentence dyes once, and a cut that cannot be made is named.
  const shop = { seed: 1, others: [] }
  const once = await withHair(person, readWish('blonde hair').colours[0]!)
  const { picture: blonde } = await editedByWords(picture, 'make her hair blonde', shop)
  // Weighted by the hair mask and divided by its sum, so the limit holds for a mean hair pixel,
  // however much hair there is.
  const away = blonde.red.reduce((sum, value, at) => sum + Math.abs(value - once.red[at]!) * hair[at]!, 0)
  expect(away / hair.reduce((sum, value) => sum + value, 0)).toBeLessThan(0.01)
  expect((await editedByWords(picture, 'give her a pixie haircut', shop)).missing).toEqual(['pixie haircut'])
})
