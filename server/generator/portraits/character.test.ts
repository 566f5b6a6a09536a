/*
 * Draws the same person twice with the same size and seed, once as a plain character and once as a
 * king, and compares how far red exceeds green at two places. Only the words differ, so a change
 * in colour comes from the role.
 */
import { personIn } from '@server/generator/faces/knownPerson'
import { charactersOf } from '@server/generator/portraits/character'
import { portraitStyle } from '@server/generator/portraits/style'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

it('somebody in a role wears its clothes, and keeps their face', async () => {
  const person = await personIn('tools/content/people/finn/selfie.jpg')
  const size = { width: 180, height: 240 }
  /** How red the picture is at a place, beside green. */
  const redAt = async (words: string) => {
    const { red, green } = await charactersOf([person], portraitStyle(readWish(words)), size, 1)
    return (x: number, y: number) => red[y * size.width + x]! - green[y * size.width + x]!
  }
  const [own, king] = [await redAt('as a character, plain grey studio'), await redAt('as a king, plain grey studio')]
  const [chest, cheek] = [
    [50, 232],
    [74, 105],
  ] as const
  expect(own(...chest)).toBeLessThan(0.1)
  expect(king(...chest)).toBeGreaterThan(0.3)
  // The cheek is held against the other picture and not against a fixed colour, so the test
  // doesn't depend on the skin tone.
  expect(Math.abs(king(...cheek) - own(...cheek))).toBeLessThan(0.1)
})
