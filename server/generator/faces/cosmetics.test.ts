/*
 * Checks that words for make-up touch only the areas they name, first in the parsed wish and then
 * in the pixels of a real photo.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { editedByWords } from '@server/generator/edits'
import { makeUpIn } from '@server/generator/faces/cosmetics'
import { mainFace, studied } from '@server/generator/faces/study'
import { flows } from '@server/generator/flows'
import { openPicture, within } from '@server/generator/pixels/picture'
import { readWish } from '@server/generator/words/wish'
import { expect, it, test } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

it.each([
  ['red lipstick', ['lips']],
  ['pink blush and red lipstick', ['blush', 'lips']],
  ['blue eyeshadow', ['eyeShadow']],
  ['evening makeup', ['sets']],
  ['a red dress', []],
])('%s asks for nothing else', (words, areas) => {
  // A wish that is no make-up gives null, which counts here as an empty list; sorting makes the
  // order of the words irrelevant.
  expect(Object.keys(makeUpIn(readWish(words)) ?? {}).sort()).toEqual(areas)
})

test('red lipstick leaves cheeks and lids alone, and open eyes need no retake', async () => {
  const picture = await within(await openPicture(join(photos, 'sample3.jpg')), 700)
  const face = mainFace(await studied(picture))!
  const shop = { seed: 1, others: [] }
  const { picture: made } = await editedByWords(picture, 'red lipstick', shop)
  // How much green a landmark's pixel lost: red colour on the lips lowers it, so a positive value
  // means that the lipstick arrived.
  const greener = (index: number) => {
    const { x, y } = face.at(index)
    const at = Math.round(y) * picture.width + Math.round(x)
    return picture.green[at]! - made.green[at]!
  }
  expect(greener(16)).toBeGreaterThan(0.05)
  // The allowance of 0.004 is just over one step of 1/255, so a change of two steps fails.
  for (const index of [50, 280, 159, 386]) expect(Math.abs(greener(index))).toBeLessThan(0.004)
  await expect(flows.retake({ picture, words: '', prompt: '', ...shop })).rejects.toMatchObject({
    errorCode: 'nothing_to_retake',
  })
})
