export const lineHeight = 1.1

/** Japanese particles and endings belong to the word before them. */
const bound = /^\p{Script=Hiragana}{1,2}$/u
const opening = /[\p{Ps}\p{Pi}]$/u
const closing = /^[\p{Pe}\p{Pf}\p{Po}ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ]/u

/** The parts of a paragraph that a line cannot break, each with the spaces that follow it. */
export function unbreakable(paragraph: string): string[] {
  const words = [...new Intl.Segmenter(undefined, { granularity: 'word' }).segment(paragraph)]
  const parts: string[] = []
  for (const { segment: word } of words) {
    const before = parts.at(-1)
    const breaks =
      before !== undefined &&
      !/^\s/.test(word) &&
      (/[\s-]$/.test(before) ||
        (!closing.test(word) &&
          !(bound.test(word) && /\p{L}$/u.test(before)) &&
          !opening.test(before) &&
          [before, word].some((part) => endless.test(part))))
    if (before === undefined || breaks) parts.push(word)
    else parts[parts.length - 1] = before + word
  }
  return parts.flatMap(inPieces)
}

/** A longer word would make the whole text too small to read. */
const longestWord = 28

function inPieces(part: string): string[] {
  const letters = [...new Intl.Segmenter().segment(part)].map(({ segment }) => segment)
  const count = Math.ceil(part.trimEnd().length / longestWord)
  if (count < 2) return [part]
  const each = Math.ceil(letters.length / count)
  return Array.from({ length: count }, (_, at) => letters.slice(at * each, (at + 1) * each).join(''))
}

/** Scripts that write no spaces between words. */
const endless = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}]/u

export interface FittedText {
  readonly size: number
  readonly lines: readonly string[]
}

/**
 * The largest size at which a text fits a box without breaking a word of usual length, and its lines there. `widthOf` measures at size 1.
 * What is drawn is a little smaller than what fits, so that slanted letters stay inside.
 */
export function fitText(text: string, widthOf: (text: string) => number, width: number, height: number): FittedText {
  const paragraphs = text.split('\n').map(unbreakable)
  const widest = Math.max(...paragraphs.flat().map((part) => widthOf(part.trimEnd())))
  const linesAt = (size: number) => paragraphs.flatMap((parts) => broken(parts, widthOf, width / size))
  const fits = (size: number) => widest * size <= width && linesAt(size).length * lineHeight * size <= height
  let [low, high] = [height / 1000, height]
  for (let turn = 0; turn < 14; turn++) {
    const middle = (low + high) / 2
    if (fits(middle)) low = middle
    else high = middle
  }
  const size = low * 0.95
  return { size, lines: linesAt(size) }
}

/** Lines that are no wider than `most`. */
export function broken(parts: readonly string[], widthOf: (text: string) => number, most: number): string[] {
  const lines = ['']
  for (const part of parts) {
    const longer = lines.at(-1)! + part
    if (lines.at(-1) && widthOf(longer.trimEnd()) > most) lines.push(part)
    else lines[lines.length - 1] = longer
  }
  return lines.map((line) => line.trimEnd())
}
