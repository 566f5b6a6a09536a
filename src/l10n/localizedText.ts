import { activeLanguage } from './languages'

/** One text in several languages, as content and remote data bring it: language code to text. */
export type LocalizedText = { readonly [language: string]: string }

/** Reads a text, or a map of texts, out of data. What is absent has no text in any language. */
export function parseLocalizedText(value: unknown): LocalizedText {
  if (value === null || value === undefined) return {}
  if (typeof value !== 'object' || Array.isArray(value)) return { en: String(value) }
  const texts = Object.entries(value).filter(([, text]) => text !== null)
  return Object.fromEntries(texts.map(([language, text]) => [language, String(text)]))
}

/** The text to show of one that comes in several languages: in the given language, else in English, else any. */
export function resolveLanguageCode(texts: LocalizedText, language: string = activeLanguage.value): string {
  const code = language.replace(/^zh_/, 'zh-')
  const own = [code, code.split('-')[0] ?? code, 'en', 'english'].find((key) => Object.hasOwn(texts, key))
  return own === undefined ? (Object.values(texts)[0] ?? '') : (texts[own] ?? '')
}
