import type { CaptionOverlayRef, CaptionWord } from '@/engine/film/film'
import { spoken } from '@/engine/film/texts/layout'

type Words = readonly CaptionWord[]

/** The words of a text, each with the space behind it. */
function partsOf(text: string): string[] {
  const starts = spoken(text).map(({ index }) => index)
  return starts.map((start, at) => text.slice(at ? start : 0, starts[at + 1]))
}

/** Long words take long to say: that is all that is known of these. */
function spread(parts: readonly string[], from: number, to: number): CaptionWord[] {
  const letter = (to - from) / parts.reduce((sum, { length }) => sum + length, 0)
  let startSec = from
  return parts.map((text) => {
    const word = { text, startSec, endSec: startSec + text.length * letter }
    startSec = word.endSec
    return word
  })
}

export const textOf = (words: readonly Pick<CaptionWord, 'text'>[]): string => words.map(({ text }) => text).join('')

/** The words of a line with their times, as good as they are known. */
export function wordsOf({ text, words, offsetStartSec, offsetEndSec }: CaptionOverlayRef): Words {
  return words && textOf(words) === text ? words : spread(partsOf(text), 0, offsetEndSec - offsetStartSec)
}

/** The words once the person has written others: those that are still there keep their times. */
export function rewritten(words: Words, text: string): Words {
  const parts = partsOf(text)
  const most = Math.min(parts.length, words.length)
  const isKept = (at: number) => parts.at(at)!.trim() === words.at(at)!.text.trim()
  let [first, last] = [0, 0]
  while (first < most && isKept(first)) first++
  while (last < most - first && isKept(-1 - last)) last++
  // What was only added is said with the word beside it.
  if (first + last === words.length && parts.length > words.length) first ? first-- : last--
  const timed = (part: string, at: number) => ({ ...words.at(at)!, text: part })
  const [from, to] = [words[first]?.startSec ?? 0, words.at(-1 - last)?.endSec ?? 0]
  return [
    ...parts.slice(0, first).map(timed),
    ...spread(parts.slice(first, parts.length - last), from, to),
    ...parts.slice(parts.length - last).map((part, at) => timed(part, at - last)),
  ]
}
