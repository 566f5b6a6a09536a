import { isDyed, isTinted, isVeiled } from '@server/generator/heads/strandColour'
import type { Colour } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const [white, warm]: [Colour, Colour] = [
  [1, 1, 1],
  [1, 0.85, 0.62],
]
const inLight = (own: Colour, lamp: Colour) => own.map((value, channel) => value * lamp[channel]!) as unknown as Colour
const skin: Colour = [0.86, 0.68, 0.58]

it.each([
  ['black hair that mirrors a window, under a warm lamp', [0.5, 0.4, 0.33], inLight(skin, warm), true],
  ['blond hair under the same lamp', inLight([0.68, 0.52, 0.34], warm), inLight(skin, warm), false],
  ['white-blond hair by day', [0.62, 0.58, 0.53], skin, false],
] as const)('tells whether dark hair only looks fair: %s', (_, hair, face, expected) => {
  expect(isVeiled(hair, face) > 0.5).toBe(expected)
})

it('knows light that colours everything from light that is only warm', () => {
  expect([white, warm, [1, 0.6, 0.3] as const].map((lamp) => isTinted(inLight(skin, lamp)) > 0.5)).toEqual([
    false,
    false,
    true,
  ])
})

it.each([
  ['turquoise', [0.3, 0.48, 0.47], true],
  ['pink', [0.8, 0.34, 0.54], true],
  ['black that mirrors a blue sky', [0.15, 0.12, 0.2], false],
  ['white-blond in the shade', [0.66, 0.69, 0.71], false],
  ['auburn', [0.5, 0.23, 0.12], false],
] as const)('tells dyed hair from colours that grow: %s', (_, hair, expected) => {
  expect(isDyed(hair) > 0.5).toBe(expected)
})
