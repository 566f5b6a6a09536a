/*
 * Checks the reading of a caption apart from the drawing of it. Sentences in several languages go
 * through captionIn alone, with those that name no words to write expected to give nothing. One
 * ready caption is then drawn on a blank picture, without any sentence.
 */
import { captioned, captionIn } from '@server/generator/byWords/caption'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it.each([
  ['write happy birthday mum on it', 'Happy birthday mum', false, ''],
  ['add the text SALE 50% at the top and make the car blue', 'SALE 50%', true, 'make the car blue'],
  ['put "best summer ever" on the photo', 'Best summer ever', false, ''],
  ['schreib Alles Gute Oma drauf', 'Alles Gute Oma', false, ''],
  ['écris bonne fête maman en haut', 'Bonne fête maman', true, ''],
  ['напиши с днем рождения на фото', 'С днем рождения', false, ''],
  ['write I am on vacation', 'I am on vacation', false, ''],
])('%s', (prompt, words, isAbove, rest) => {
  const caption = captionIn(prompt)
  // The rest is joined with blanks even where its parts are empty, so it is trimmed before
  // comparing.
  expect({ ...caption, rest: caption?.rest.trim() }).toEqual({ words, isAbove, rest })
})

it.each(['write my name', 'remove the text', 'put sunglasses on me', 'make me look like a writer'])(
  '%s: nothing to be read',
  (prompt) => expect(captionIn(prompt)).toBeUndefined(),
)

it('stands at the edge that was named, and can be read before white', async () => {
  const [width, height] = [300, 200]
  const { red } = await captioned(emptyPicture(width, height, [1, 1, 1]), { words: 'Hello', isAbove: true, rest: '' })
  // On pure white the letters themselves cannot be seen: what is measured is their shade, as the
  // lowest red in a band of rows.
  const darkest = (from: number, to: number) => Math.min(...red.subarray(from * width, to * width))
  expect(darkest(0, height / 2)).toBeLessThan(0.7)
  expect(darkest(height / 2, height)).toBeCloseTo(1)
})
