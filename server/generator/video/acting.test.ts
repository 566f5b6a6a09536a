/*
 * Samples each act over a full round to see that neighbouring moments stay close, and checks which
 * act a sentence asks for, in English and German.
 */
import { type ActName, actIn, actNames, poseOf } from '@server/generator/video/acting'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

/**
 * Values are compared by their index, so an act has to list the same moods in the same order at
 * every moment.
 */
const numbersOf = (act: ActName, share: number): number[] => {
  const { moods, ...pose } = poseOf(act, share)
  return [...Object.values(pose), ...Object.values(moods)]
}

it.each(actNames)('%s leads back to its start and never jumps, so that the film can run on and on', (act) => {
  const steps = 240
  for (let step = 0; step < steps; step++) {
    // The last step, 239, is compared with step 0, which tests the seam of the loop.
    const [now, next] = [numbersOf(act, step / steps), numbersOf(act, ((step + 1) % steps) / steps)]
    // Eyes close within a few frames; nothing is faster.
    for (const [index, value] of now.entries()) expect(Math.abs(next[index]! - value)).toBeLessThan(0.45)
  }
})

it.each([
  ['The person smiles', 'smile'],
  ['Grandpa laughs about a joke', 'laugh'],
  ['She looks around', 'look'],
  ['The person is surprised', 'surprise'],
  ['Die Frau lächelt', 'smile'],
  ['A red boat', undefined],
])('"%s" asks for the act %s', (sentence, act) => {
  expect(actIn(readWish(sentence))).toBe(act)
})
