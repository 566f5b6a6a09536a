/*
 * Checks which text is picked from a map of languages, and how loose data is turned into such a
 * map.
 */
import { expect, test } from 'vitest'
import { parseLocalizedText, resolveLanguageCode } from './localizedText'

// The order tried is the exact code, its language part, "en", "english", then the first entry. An
// empty text still counts as present, so German shows "" and not the English "b".
test.each([
  [{ 'zh-Hans': 'a', en: 'b' }, 'zh_Hans', 'a'],
  [{ zh: 'a', en: 'b' }, 'zh_Hans', 'a'],
  [{ de: 'a', en: 'b' }, 'pt', 'b'],
  [{ english: 'a' }, 'pt', 'a'],
  [{ fr: 'a', de: 'b' }, 'pt', 'a'],
  [{ de: '', en: 'b' }, 'de', ''],
  [{}, 'pt', ''],
])('of %j, %s shows "%s"', (texts, language, shown) => {
  expect(resolveLanguageCode(texts, language)).toBe(shown)
})

test.each([
  ['Hi', { en: 'Hi' }],
  [
    { de: 5, fr: 'a' },
    { de: '5', fr: 'a' },
  ],
  [undefined, {}],
])('%j is read as %j', (value, texts) => {
  expect(parseLocalizedText(value)).toEqual(texts)
})
