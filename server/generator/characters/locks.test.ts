import { clearer } from '@server/generator/characters/locks'
import { expect, it } from 'vitest'

it.each([
  ['brown in yellow light', [0.174, 0.1, 0.03], { redder: 2, bluer: 0.3 }],
  ['dark brown in yellow light', [0.09, 0.055, 0.014], { redder: 2, bluer: 0.3 }],
])('makes no mustard of %s', (_, seen, { redder, bluer }) => {
  const [red, green, blue] = clearer([seen as [number, number, number]])[0]!
  expect(red / green).toBeGreaterThan(redder)
  expect(blue / green).toBeGreaterThan(bluer)
})
