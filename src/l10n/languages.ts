import codes from 'virtual:complete-languages'
import { ValueNotifier } from '@/platform/notifier'
import { en } from './en'
import { type Module, makeTextSet, type TextSet, type Texts } from './textSet'

// biome-ignore format: one look at the whole list
/** The languages of the app. Traditional and Simplified Chinese have text sets of their own beside "zh". */
export const supportedLanguageCodes = [
  'ar', 'ca', 'cs', 'da', 'de', 'el', 'en', 'es', 'fi', 'fr', 'he', 'hi', 'hr', 'hu', 'id', 'it',
  'ja', 'ko', 'ms', 'nl', 'no', 'pl', 'pt', 'ro', 'ru', 'sk', 'sv', 'th', 'tr', 'uk', 'vi', 'zh',
] as const

export type LanguageCode = (typeof supportedLanguageCodes)[number] | 'zh_Hans' | 'zh_Hant'

/** The languages that people are offered: the build counts whose texts are there. A choice made earlier stays. */
export const completeLanguages: readonly string[] = codes

/** The language in force. Its texts are loaded; `changeLanguage` sets it. */
export const activeLanguage = new ValueNotifier<LanguageCode>('en')

// Some devices still report these codes.
const replacedCodes: Record<string, string> = { in: 'id', iw: 'he', ji: 'yi', jw: 'jv', mo: 'ro' }

/** The language part of a locale such as "pt-BR" or "zh_Hans", with its current code. */
export function languageOf(locale: string): string {
  const language = (locale.split(/[-_]/)[0] ?? '').toLowerCase()
  return replacedCodes[language] ?? language
}

const isSupported = (language: string): language is (typeof supportedLanguageCodes)[number] =>
  supportedLanguageCodes.some((code) => code === language)

export const supportsLocale = (locale: string): boolean => isSupported(languageOf(locale))

/** The language whose texts a chosen locale shows, or null. Only a script tells the Chinese texts apart here. */
export function languageCodeFor(locale: string): LanguageCode | null {
  const language = languageOf(locale)
  if (language === 'zh') {
    const script = locale.split(/[-_]/)[1]?.toLowerCase()
    if (script === 'hans') return 'zh_Hans'
    if (script === 'hant') return 'zh_Hant'
  }
  return isSupported(language) ? language : null
}

/** Browsers seldom name the script that is written in Taiwan, Hong Kong and Macao. */
const traditionalChinese = /^zh[-_](hant|tw|hk|mo)\b/i

/** What the device's languages, the preferred one first, make of those on offer: English when there is none of them. */
export function deviceLanguage(locales: readonly string[], offered = completeLanguages): LanguageCode {
  for (const locale of locales) {
    if (traditionalChinese.test(locale) && offered.includes('zh_Hant')) return 'zh_Hant'
    const language = languageOf(locale)
    const code = language === 'nb' || language === 'nn' ? 'no' : language
    if (isSupported(code) && offered.includes(code)) return code
  }
  return 'en'
}

const files = import.meta.glob<Texts>('./texts/*.json', { import: 'default' })
const loaded = new Map<LanguageCode, Texts>([['en', en]])
const textSets = new Map<string, TextSet<Module>>()

/** The languages whose texts make up a text set; a later one wins. */
const layersOf = (code: LanguageCode): LanguageCode[] => (code === 'zh_Hans' ? ['en', 'zh', code] : ['en', code])

/** Fetches a language's texts, after which `textSetFor` gives them at once. Fails when they cannot be fetched. */
export async function loadLanguage(code: LanguageCode): Promise<void> {
  const absent = layersOf(code).filter((layer) => !loaded.has(layer))
  await Promise.all(
    absent.map(async (layer) => {
      const load = files[`./texts/${layer}.json`]
      if (!load) throw new Error(`There is no file of texts for "${layer}": add src/l10n/texts/${layer}.json`)
      loaded.set(layer, await load())
    }),
  )
}

let lastChange = 0

/**
 * Shows the whole app in another language, every text in the same frame. When its texts cannot be fetched, this fails
 * and the old language stays. Of overlapping changes the last one holds.
 */
export async function changeLanguage(code: LanguageCode): Promise<void> {
  const change = ++lastChange
  await loadLanguage(code)
  if (change === lastChange) activeLanguage.value = code
}

/** A module's texts in a loaded language. */
export function textSetFor<M extends Module>(module: M, locale: string): TextSet<M> {
  const code = languageCodeFor(locale)
  if (!code) throw new Error(`The module "${module}" has no texts for the locale "${locale}": ask supportsLocale first`)
  const name = `${module} ${code}`
  let set = textSets.get(name)
  if (!set) {
    const layers = layersOf(code).map((layer) => loaded.get(layer))
    if (!layers.every((layer) => layer !== undefined)) {
      throw new Error(`The texts of "${code}" are not loaded yet: await loadLanguage first`)
    }
    set = makeTextSet(module, layers)
    textSets.set(name, set)
  }
  return set as TextSet<M>
}

/** `lang` and `dir` of the root element. */
export const languageAttributes = (code: LanguageCode): { lang: string; dir: 'ltr' | 'rtl' } => ({
  lang: code.replace('_', '-'),
  dir: code === 'ar' || code === 'he' ? 'rtl' : 'ltr',
})
