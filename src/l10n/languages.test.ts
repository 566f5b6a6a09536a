/*
 * Pins down how locale names become text languages, how texts are layered and filled in, and how
 * the active language changes. The active language and the texts already loaded are module state
 * that the tests share, so a language loaded in one test stays loaded for the next. Texts are read
 * through `textsOf`, which follows the active language, or through `textSetFor`, which needs its
 * language loaded first.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  activeLanguage,
  changeLanguage,
  deviceLanguage,
  type LanguageCode,
  languageCodeFor,
  loadLanguage,
  supportedLanguageCodes,
  supportsLocale,
  textSetFor,
} from './languages'
import { textsOf } from './useTexts'

// English is loaded from the start, so this reset fetches nothing; without it a test would begin
// in the language that the one before it left.
beforeEach(() => changeLanguage('en'))

// Only a script subtag right after "zh" selects a Chinese variant: "zh-TW" has a region there and
// "zh-Latn" another script, so both give plain "zh". "nb" gives null because just `deviceLanguage`
// maps it to "no".
test.each([
  ['pt-BR', 'pt'],
  ['iw', 'he'],
  ['in-ID', 'id'],
  ['mo', 'ro'],
  ['zh', 'zh'],
  ['zh-TW', 'zh'],
  ['zh_Hans', 'zh_Hans'],
  ['zh-Hant-HK', 'zh_Hant'],
  ['zh-Latn', 'zh'],
  ['nb', null],
  ['fa', null],
])('the locale %s shows the texts of %s', (locale, code) => {
  expect(languageCodeFor(locale)).toBe(code)
  expect(supportsLocale(locale)).toBe(code !== null)
})

// Without a second argument the offer is the build's list of complete languages, so these
// expectations also need "fr", "zh" and "zh_Hant" to be on it.
test('the device decides by its first language that the app knows', () => {
  expect(deviceLanguage(['nb-NO', 'en'], ['en', 'no'])).toBe('no')
  expect(deviceLanguage(['sw', 'fr-CA', 'en'])).toBe('fr')
  // What would be half English is not offered.
  expect(deviceLanguage(['da', 'de'], ['de', 'en'])).toBe('de')
  expect(deviceLanguage(['sw'])).toBe('en')
  // Chinese comes in the characters that are read where the device is from.
  expect(['zh-TW', 'zh-Hant-HK', 'zh-CN', 'zh-Hans-HK'].map((locale) => deviceLanguage([locale]))).toEqual([
    'zh_Hant',
    'zh_Hant',
    'zh',
    'zh',
  ])
})

test('values take their place in each language, whatever they contain', async () => {
  expect(textsOf('common').providerSignInFailed({ provider: 'Google' })).toBe(
    ' Google sign in failed. Please try again.',
  )
  // The inserted name is neither expanded as a replacement pattern nor searched again for roles,
  // so its own "<name>" survives.
  expect(textsOf('common').welcomeBackName({ name: '$& <name>' })).toBe('Welcome back, $& <name>!')
  expect(textsOf('common').photoCount({ count: 1000000 })).toBe('1000000 photos')
  // Braces are no role, so this text stays a constant string rather than a function.
  expect(textsOf('io').timeLeft).toBe('{time} left')
  await changeLanguage('ja')
  expect(textsOf('common').signInLinkSent({ email: 'a@b.jp' })).toMatch(/^a@b\.jp にサインイン用リンク/)
})

test('a count takes the one form for exactly 1', async () => {
  // Asks for the texts anew on each call, so the same helper follows the changes of language
  // below.
  const sentence = (count: number) => textsOf('app').youreAlsoRewarded({ count })
  expect(sentence(1)).toBe("You're also rewarded 1 free AI Photo generation to get started.")
  expect(sentence(0)).toBe("You're also rewarded 0 free AI Photo generations to get started.")
  await changeLanguage('ru')
  expect(sentence(21)).toContain(' 21 бесплатных генераций AI Photo ')
  await changeLanguage('ja')
  expect(sentence(1)).toBe('さらに、はじめるための無料のAI Photo生成1回をプレゼントします。')
})

test('every language loads, and what it lacks shows in the one below it', async () => {
  for (const code of [...supportedLanguageCodes, 'zh_Hant'] as const) {
    await loadLanguage(code)
    // The arrays are compared in order. English is the lowest layer and sets the order, so a key
    // that only a translation has would be appended and fail here.
    expect(Object.keys(textSetFor('common', code))).toEqual(Object.keys(textSetFor('common', 'en')))
  }
  await loadLanguage('zh_Hans')
  expect(textSetFor('common', 'zh_Hans').ok).toBe('好的')
  expect(textSetFor('common', 'zh_Hans').website).toBe(textSetFor('common', 'zh').website)
  expect(() => textSetFor('app', 'fa')).toThrow('"app" has no texts for the locale "fa"')
})

test('a change that fails leaves the old language, and of two changes the last one holds', async () => {
  // "xx" has no file of texts, so loading throws before the active language is assigned.
  await expect(changeLanguage('xx' as LanguageCode)).rejects.toThrow('xx')
  expect(activeLanguage.value).toBe('en')
  // Both calls take their number before either finishes loading. When "sv" is ready, its number is
  // no longer the last, so it assigns nothing.
  await Promise.all([changeLanguage('sv'), changeLanguage('en')])
  expect(activeLanguage.value).toBe('en')
})

test('a missing value and an unknown key do not compile', () => {
  const texts = textsOf('common')
  // @ts-expect-error the name is missing
  expect(texts.welcomeBackName({})).toContain('undefined')
  // @ts-expect-error there is no such key
  expect(texts.welcomeBackNobody).toBeUndefined()
})
