/*
 * Checks that `loadFor` asks for the same fonts, in the same order, as `fontFamilies` lists.
 */
import { expect, test } from 'vitest'
import { Fonts, fontFamilies } from '@/engine/text/fonts'

test.each([
  ['Hello', 'Anton'],
  ['ليلة سعيدة 2027', 'Anton'],
  ['हमारी first', 'Lexend'],
  ['新年快乐', 'Lobster'],
  ['🎉', null],
])('all fonts that %s asks for are tried first, each once, and again the next time', async (text, family) => {
  const tried: string[] = []
  // Every read fails, so the empty font set is never added to.
  const read = () => Promise.reject(new Error('offline'))
  const fonts = new Fonts({} as FontFaceSet, read, (name) => tried.push(`"${name}"`))
  await Promise.all([fonts.loadFor(text, family), fonts.loadFor(text, family)])
  expect([...tried, 'sans-serif'].join(', ')).toBe(fontFamilies(text, family))
  // A failed load is forgotten, so each font is tried a second time.
  await fonts.loadFor(text, family)
  expect(tried).toHaveLength(2 * new Set(tried).size)
})
