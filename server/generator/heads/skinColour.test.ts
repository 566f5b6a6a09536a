import { asShown } from '@server/generator/heads/skinColour'
import { brightness, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const fair: Colour = [0.93, 0.76, 0.65]
const brown: Colour = [0.52, 0.35, 0.26]

it.each([
  ['dark under a hat, where it was taken for fair', fair, brown, brown, false, [0.3, 0.5]],
  ['fair beside blond hair in the shade', fair, scaled(fair, 0.6), scaled(fair, 0.5), true, [0.66, 0.85]],
  [
    'light brown in the open, where it was taken for fair',
    fair,
    scaled(brown, 1.3),
    [0.1, 0.09, 0.08],
    true,
    [0.46, 0.58],
  ],
  ['brown below black hair in bright light', brown, scaled(brown, 1.5), [0.08, 0.07, 0.06], true, [0.36, 0.52]],
] as const)('leaves skin %s', (_, guessed, skinColour, hairColour, hasHair, [least, most]) => {
  const light = new Float32Array(900).fill(brightness(skinColour))
  const skin = new Float32Array(900).fill(1)
  const tone = brightness(asShown(guessed, { light }, { skin, skinColour, hairColour }, hasHair))
  expect(tone).toBeGreaterThan(least)
  expect(tone).toBeLessThan(most)
})
