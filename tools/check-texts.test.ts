/*
 * Holds the shipped translations against the English catalogue, then tries the checks themselves
 * on small made-up texts. The first two tests read the real files through `checkTexts`, so they
 * fail when a translation is changed wrongly. The others pass objects to `leftInEnglish` and
 * `faultsOf` and need no translation files.
 */
import { expect, test } from 'vitest'
import { supportedLanguageCodes } from '../src/l10n/languages'
import { checkTexts, faultsOf, leftInEnglish } from './check-texts'
import { completeLanguages } from './languages'

test('every translation keeps what its English text carries and what is fixed', () => {
  expect(checkTexts().faults).toEqual([])
})

test('every language is offered, has every text, and none of them is still English', () => {
  const { absent, english } = checkTexts()
  // The folder may hold more languages than the app offers, but not fewer.
  expect(completeLanguages('src/l10n/texts')).toEqual(expect.arrayContaining([...supportedLanguageCodes]))
  expect(Object.entries(absent).filter(([, count]) => count > 0)).toEqual([])
  expect(english).toEqual([])
})

test('tells a forgotten text from a name that everybody leaves as it is', () => {
  const texts = { en: 'Face swap', de: 'Face swap', ru: 'Face swap', uk: 'Заміна обличчя', ja: '顔交換' }
  // German writes in Latin letters and is not looked at. Of ru, uk and ja only one repeats the
  // English, which is no majority, so it was forgotten.
  expect(leftInEnglish(texts)).toEqual(['ru'])
  // All three repeat it, more than half, so it passes as a name.
  expect(leftInEnglish({ en: 'Bebas Neue', ru: 'Bebas Neue', uk: 'Bebas Neue', ja: 'Bebas Neue' })).toEqual([])
  // Greek may keep a single word; with a space in the text it would be reported.
  expect(leftInEnglish({ en: 'Glam', el: 'Glam', ru: 'Глэм', ja: 'グラム' })).toEqual([])
})

test.each([
  ['an unknown key', { common: { nobodyAsksForThis: 'x' } }, 'is not in en.ts'],
  ['a lost value', { common: { photoCount: 'Fotos' } }, 'common.photoCount needs "<count>"'],
  ['a filled marker', { io: { timeLeft: 'Noch 5 Minuten' } }, 'io.timeLeft needs "{time}"'],
  ['a lost emoji', { io: { timeToHaveFun: 'Viel Spaß' } }, 'io.timeToHaveFun needs'],
  ['a stray bracket', { common: { save: 'Sichern >' } }, 'common.save needs "" and has ">"'],
  ['another text than the fixed one', { common: { save: 'Sichern' } }, 'has to read "Speichern"'],
])('finds %s', (_, own, fault) => {
  // Rows without the fixed `common.save` get a fault for that as well, so the expected one is
  // looked for among all that are found.
  expect(faultsOf('de', own, { common: { save: 'Speichern' } }).join()).toContain(fault)
})

test('finds a Simplified Chinese text that only repeats the Chinese one', () => {
  const texts = { common: { save: '保存' } }
  // The same texts serve as the ones below, from which the language would take them anyway.
  expect(faultsOf('zh_Hans', texts, {}, texts).join()).toContain('repeats')
})
