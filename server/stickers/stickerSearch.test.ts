/*
 * Searches the sticker files under `public` itself, so the names and labels expected here must
 * match those assets.
 */
import { ownStickers } from '@server/stickers/stickerSearch'
import { expect, it } from 'vitest'

const search = ownStickers('public')

it.each([
  ['pizza', 'en', 'pizza'],
  ['Hund', 'de', 'dog'],
  ['corazon', 'es', 'red_heart'],
  ['кошка', 'ru', 'cat'],
  ['犬', 'ja', 'dog'],
  ['قلب', 'ar', 'red_heart'],
  // English words are known everywhere, and so is the beginning of a word.
  ['rocket', 'fr', 'rocket'],
  ['aerop', 'it', 'airplane'],
  ['愛心', 'zh_Hant', 'red_heart'],
])('finds "%s" in "%s"', async (word, language, name) => {
  const found = await search(word, language)
  // Cuts the folder and the ending off, so `…/dog.webp` is compared as `dog`.
  expect(found.map(({ path }) => path.replace(/^.*\/|\.webp$/g, ''))).toContain(name)
  expect(found[0]).toMatchObject({ label: expect.stringMatching(/./), ratio: expect.any(Number) })
})

it('puts whole words first, needs all of them, and finds nothing for nonsense', async () => {
  const names = async (word: string) => (await search(word, 'en')).map(({ label }) => label)
  expect((await names('cat')).slice(0, 3).every((label) => /cat/i.test(label))).toBe(true)
  // One missing word makes the fit 0, which drops all other cats.
  expect(await names('cat heart')).toEqual(['Smiling cat with heart-eyes'])
  // Blanks leave no words to look for, so the answer is empty before any card is scored.
  expect([await names('qwxz'), await names('  ')]).toEqual([[], []])
})
