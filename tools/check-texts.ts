// Holds the translations against the English catalogue: `node tools/run.mjs tools/check-texts.ts`, and with the tests.
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { en } from '../src/l10n/en'
import type { PluralText, Texts } from '../src/l10n/textSet'

type Entries = Map<string, string | PluralText>

const entriesOf = (texts: Texts): Entries =>
  new Map(
    Object.entries(texts).flatMap(([module, set]) =>
      Object.entries(set).map(([key, text]) => [`${module}.${key}`, text]),
    ),
  )

/** What every language has to keep of a text: its inserted values, markers, emoji and paragraphs. */
function marksOf(text: string | PluralText): string {
  if (typeof text !== 'string') return [text.one, text.other, text.text].map(marksOf).join(' / ')
  const value = /<\w+>/g
  const values = new Set(text.match(value))
  const rest = text.replace(value, '').match(/[<>]|\{\w+\}|%\w+%|\p{Extended_Pictographic}|\n\n/gu) ?? []
  return [...values, ...rest].sort().join(' ')
}

const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/** What is wrong with the texts of one language. Absent ones are no fault: they show in English. */
export function faultsOf(code: string, own: Texts, fixed: Texts, below: Texts = {}): string[] {
  const english = entriesOf(en)
  const under = entriesOf(below)
  const texts = entriesOf(own)
  const faults: string[] = []
  for (const [name, text] of texts) {
    const source = english.get(name)
    if (source === undefined) faults.push(`${code}: ${name} is not in en.ts`)
    else if (marksOf(text) !== marksOf(source)) {
      faults.push(`${code}: ${name} needs "${marksOf(source)}" and has "${marksOf(text)}"`)
    }
    if (same(text, under.get(name))) faults.push(`${code}: ${name} repeats the text that it would take anyway`)
  }
  for (const [name, text] of entriesOf(fixed)) {
    if (!same(texts.get(name) ?? under.get(name), text))
      faults.push(`${code}: ${name} has to read ${JSON.stringify(text)}`)
  }
  return faults
}

/** The languages that write in other letters. */
const otherLetters = ['ar', 'el', 'he', 'hi', 'ja', 'ko', 'ru', 'th', 'uk', 'zh', 'zh-Hant']

/**
 * Of one text in all languages: those of other letters that repeat the English. What most of them leave as it is, is a
 * name, and Greek takes single words over as they stand.
 */
export function leftInEnglish(texts: Readonly<Record<string, string>>): string[] {
  const english = texts.en!
  if (!/[a-z]{2}/.test(english.replace(/<\w+>/g, ''))) return []
  const there = otherLetters.filter((code) => texts[code])
  const same = there.filter((code) => texts[code] === english)
  if (same.length * 2 > there.length) return []
  return same.filter((code) => code !== 'el' || /\s/.test(english))
}

interface Check {
  readonly faults: string[]
  /** How many texts each language still takes from English. */
  readonly absent: Record<string, number>
  /** Texts that were forgotten in a language. */
  readonly english: string[]
}

/** What is wrong with the texts of all languages. */
export function checkTexts(folder = 'src/l10n'): Check {
  const read = (path: string) => JSON.parse(readFileSync(resolve(folder, path), 'utf8'))
  const fixed: Record<string, Texts> = read('fixed.json')
  const faults: string[] = []
  const absent: Record<string, number> = {}
  const all = new Map<string, Record<string, string>>()
  for (const [name, text] of entriesOf(en)) if (typeof text === 'string') all.set(name, { en: text })
  for (const code of Object.keys(fixed)) {
    const own: Texts = read(`texts/${code}.json`)
    const below: Texts = code === 'zh_Hans' ? read('texts/zh.json') : {}
    faults.push(...faultsOf(code, own, fixed[code] ?? {}, below))
    if (code === 'zh_Hans') continue
    absent[code] = entriesOf(en).size - entriesOf(own).size
    const given = entriesOf(fixed[code] ?? {})
    for (const [name, text] of entriesOf(own)) {
      const texts = all.get(name)
      if (texts && typeof text === 'string' && !given.has(name)) texts[code.replace('_', '-')] = text
    }
  }
  const english = [...all].flatMap(([name, texts]) => leftInEnglish(texts).map((code) => `${code}: ${name}`))
  return { faults, absent, english }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { faults, absent, english } = checkTexts()
  console.log('Texts that still show in English:', absent, english)
  if (faults.length) {
    console.error(faults.join('\n'))
    process.exit(1)
  }
}
