/*
 * Checks the contrast helpers and the lookup of role names against fixed colours.
 */
import { expect, it } from 'vitest'
import { contrastingInk, ensureContrast, luminance } from '@/gui_widgets/theme/color'
import { palettes, roleColor } from '@/gui_widgets/theme/palette'

const contrast = (one: number, other: number) => {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

it('makes texts readable on their ground and leaves readable ones alone', () => {
  expect(contrastingInk(0xff4caf50)).toBe(0xff000000)
  expect(contrastingInk(0xff004bb0)).toBe(0xffffffff)
  expect(ensureContrast(0xff111540, 0xffffffff)).toBe(0xff111540)
  // Each pair starts below 4.5: the first colour has to get lighter, the other two darker. The
  // grey passes only at step 19 of 20.
  for (const [color, ground] of [
    [0xff3b6bff, 0xff000d34],
    [0xffffd035, 0xfff7f7f7],
    [0xff808080, 0xff777777],
  ] as const)
    expect(contrast(ensureContrast(color, ground), ground)).toBeGreaterThanOrEqual(4.5)
})

it('keeps the hue of a colour that it changes', () => {
  // Blue on black stops at 0xff6666ff: red and green rise together, blue stays full.
  const lighter = ensureContrast(0xff0000ff, 0xff000000)
  expect(lighter & 0xff).toBe(0xff)
  expect((lighter >> 16) & 0xff).toBe((lighter >> 8) & 0xff)
})

it('answers the colour names of remote layouts, and nothing for others', () => {
  expect(roleColor(palettes.light, 'surfaceContainerLow')).toBe(0xffededed)
  expect(roleColor(palettes.dark, 'onSurface')).toBe(palettes.dark.ink)
  // Plain objects inherit `toString`; as it is no own key of the role table, it names no colour.
  expect(roleColor(palettes.dark, 'toString')).toBeUndefined()
})
