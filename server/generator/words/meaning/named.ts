// Finds colours and ages in a sentence of any language.
import { folded } from '@server/generator/words/folded'
import { colourNames, colourOrder, numberNames, numberOrder, shades } from '@server/generator/words/meaning/names'

interface Found {
  name: string
  /** The sentence without the word. */
  rest: string
}
type Finder = (sentence: string) => Found | undefined

const unspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]/u
const shade = `(?:(?<dark>${shades.dark})|(?<light>${shades.light}))?`

function patternOf(word: string): RegExp {
  // "Gra" is grey in Danish, but no grandmother.
  const ending = `[\\p{L}\\p{M}]{0,${word.length < 4 ? 2 : 5}}(?![\\p{L}\\p{M}])`
  return new RegExp(unspaced.test(word) ? word : `(?<![\\p{L}\\p{M}])${shade}${word}${ending}`, 'u')
}

/** The longest beginning that fits decides, whichever language it is from. */
function finderOf(lists: readonly string[], order: readonly string[]): Finder {
  const beginnings = lists
    .flatMap((list) =>
      list.split('|').flatMap((words, at) => words.split('/').map((word) => ({ word, name: order[at]! }))),
    )
    .map(({ word, name }) => ({ word: folded(word).replaceAll('-', ' '), name }))
    .sort((one, other) => other.word.length - one.word.length)
  return (sentence) => {
    const text = folded(sentence).replace(/['’-]/g, ' ')
    for (const { name, word } of beginnings) {
      // Patterns for thousands of words take long to build, and hardly any of them is in the sentence.
      if (!text.includes(word)) continue
      const pattern = patternOf(word)
      const match = pattern.exec(text)
      const { dark, light } = match?.groups ?? {}
      if (match) return { name: `${dark ? 'dark ' : light ? 'light ' : ''}${name}`, rest: text.replace(pattern, ' ') }
    }
    return undefined
  }
}

const isEnglish = (sentence: string): boolean => /\b(the|my|make|with|want|give|put|turn|of|please)\b/i.test(sentence)
function among(names: Readonly<Record<string, string>>, order: readonly string[]): Finder {
  const english = finderOf([names.en!], order)
  const any = finderOf(Object.values(names), order)
  return (sentence) => (isEnglish(sentence) ? english(sentence) : any(sentence))
}

const colourFound = among(colourNames, colourOrder)
const numberFound = among(numberNames, numberOrder)

export const colourIn = (sentence: string): string | undefined => colourFound(sentence)?.name

/**
 * Blue hair and blue eyes have nothing in common. But black and white together are a photo without colours, and blonde
 * is called light in many languages.
 */
export function withoutColour(sentence: string): string {
  const { name = '', rest = sentence } = colourFound(sentence) ?? {}
  return /black|white|grey|blonde/.test(name) ? sentence : rest
}

/** A number of years, in the digits of any script or in words. */
export function yearsIn(sentence: string): number | undefined {
  const digits = sentence
    .normalize('NFKC')
    .replace(/\p{Nd}/gu, (digit) => String(digitOf(digit)))
    .match(/(?<!\d)\d{1,3}(?!\d)/)
  return Number(digits?.[0] ?? numberFound(sentence)?.name) || undefined
}

/** The ten digits of a script stand in a row. */
function digitOf(digit: string): number {
  let zero = digit.codePointAt(0)!
  while (/\p{Nd}/u.test(String.fromCodePoint(zero - 1)) && digit.codePointAt(0)! - zero < 9) zero--
  return digit.codePointAt(0)! - zero
}
