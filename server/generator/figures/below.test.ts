/*
 * Runs `belowIn` on photos of people and checks what it reads about clothes, and that it gives
 * null where legs are missing.
 */
import { belowIn } from '@server/generator/figures/below'
import { openPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

/**
 * Even the weakest channel must be bright; null stays null, which lets a row expect bare feet.
 */
const isPale = (colour: readonly number[] | null) => colour && Math.min(...colour) > 0.55

// A row names just what it checks: `toMatchObject` ignores the shoes left out in the second.
it.each([
  ['jeans and white shoes', 'leyla/outdoors', { isShort: false, isPale: false, shoes: true, hasLongSleeves: false }],
  ['pale trousers below a jacket', 'nora/outdoors', { isShort: false, isPale: true, hasLongSleeves: true }],
  [
    'white shorts above bare feet',
    'ella/outdoors',
    { isShort: true, isPale: true, shoes: null, hasLongSleeves: false },
  ],
])('sees %s', async (_, photo, expected) => {
  const below = (await belowIn(await openPicture(`tools/content/people/${photo}.jpg`), [0.66, 0.5, 0.4]))!
  const { trousers, shoes, ...rest } = below
  expect({ ...rest, isPale: isPale(trousers), shoes: isPale(shoes) }).toMatchObject(expected)
})

it('guesses nothing about legs that a selfie leaves out', async () => {
  expect(await belowIn(await openPicture('tools/content/people/leyla/selfie.jpg'), [0.66, 0.5, 0.4])).toBeNull()
})
