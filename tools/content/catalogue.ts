import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import ideas from '@server/generator/words/ideas.json'
import { withFurther } from './furtherTitles'
import titles from './titles.json'

const languages = ['en', 'de', 'fr', 'es', 'it', 'pt', 'ar', 'hi', 'ja', 'ko', 'ru', 'tr', 'zh', 'zh-Hant'] as const
const translations: Record<string, string> = { ...titles, ...ideas }

/**
 * One text in all complete languages: `English|Deutsch|français|español|italiano|português`, or only its English.
 * `titles.json` has the other languages by the English text. "Black (beard)" shows as "Black": the brackets tell apart
 * what is one word in English only.
 */
export function texts(all: string): Record<string, string> {
  const [name = '', ...own] = all.split('|')
  const others = translations[name]?.split('|') ?? []
  const parts = [name.replace(/ \(.*\)$/, ''), ...own, ...others]
  if (parts.length !== languages.length)
    throw new Error(`titles.json must have "${name}" in ${languages.length - 1 - own.length} languages`)
  return withFurther(Object.fromEntries(parts.map((part, index) => [languages[index]!, part])))
}

export interface Section {
  title: string
  subtitle?: string
  /** Settings of each card by its file. */
  cards: Record<string, object>
}

export const sectionOf = ({ title, subtitle, cards }: Section) => ({
  metadata: { title: texts(title), ...(subtitle ? { subtitle: texts(subtitle) } : {}) },
  data: cards,
})

export const sectionsOf = (sections: Record<string, Section>) =>
  Object.fromEntries(Object.entries(sections).map(([name, section]) => [name, sectionOf(section)]))

/** The catalogue's date is written by hand, so that the same content gives the same file. */
export const updatedAt = '2025-01-15T00:00:00.000Z'

export function writeJson(path: string, content: object): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, `${JSON.stringify(content, null, 1)}\n`)
}

/** What the generator is asked to do with one or two photos. */
export const pictureStep = (prompt: string, photos = 1, ratio = '3:4') => [
  {
    engine: 'gemini',
    inputs: Array.from({ length: photos }, (_, index) => ({
      source: index ? `user:image${index + 1}` : 'user:image',
      role: 'image',
    })),
    prompt,
    outputs: [{ ratio }],
  },
]

/** The same for films. `second` says what a second photo is to the first. */
export const filmStep = (prompt: string, second: 'person' | null = null) => [
  {
    engine: 'veo',
    inputs: [
      { source: 'user:image', role: 'firstFrame' },
      ...(second ? [{ source: 'user:image2', role: second }] : []),
    ],
    prompt,
    outputs: [{}],
  },
]

/** The catalogue of a feature's styles, whose pictures bear the styles' keys. */
export const writeStyles = (path: string, styles: Record<string, { name: string; prompt: string }>): void =>
  writeJson(path, {
    updatedAt,
    styles: sectionOf({
      title: 'Styles|Stile|Styles|Estilos|Stili|Estilos',
      cards: Object.fromEntries(
        Object.entries(styles).map(([key, { name, prompt }]) => [
          `${key}.webp`,
          { name: texts(name), prompt: { en: prompt } },
        ]),
      ),
    }),
  })
