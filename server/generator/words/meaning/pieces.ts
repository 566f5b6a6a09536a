// Tells what a sentence is about by the pieces of its words, so that endings and unknown forms do no harm.
import { folded } from '@server/generator/words/folded'
import { withoutColour } from '@server/generator/words/meaning/named'

/** Each piece has a weight for every ability; a weight is a byte, so many of them to the unit. */
export const fineness = 8
const longestPiece = 6

export interface Learned {
  abilities: readonly string[]
  /** What speaks for each ability before anything is said. */
  starts: readonly number[]
  pieces: ReadonlyMap<string, { row: number; rare: number }>
  weights: Int8Array
  /** All words of English sentences that ask for what can be done. */
  english: ReadonlySet<string>
}

/** "Red" is made of " r", "re", " red " and so on; the ends of a word belong to it. */
export function piecesOf(sentence: string): Map<string, number> {
  const pieces = new Map<string, number>()
  for (const word of folded(withoutColour(sentence)).match(/[\p{L}\p{M}\p{N}]+/gu) ?? []) {
    const letters = [' ', ...word, ' ']
    for (let from = 0; from < letters.length; from++)
      for (let to = from + 1; to <= Math.min(letters.length, from + longestPiece); to++) {
        const piece = letters.slice(from, to).join('')
        if (piece.trim().length > 1 || !/[a-z]/.test(piece)) pieces.set(piece, (pieces.get(piece) ?? 0) + 1)
      }
  }
  return pieces
}

/** The known pieces of a sentence with what each counts; a long sentence counts no more than a short one. */
export function weighed(
  sentence: string,
  known: ReadonlyMap<string, { row: number; rare: number }>,
): { row: number; value: number }[] {
  const found = [...piecesOf(sentence)].flatMap(([piece, times]) => {
    const { row, rare = 0 } = known.get(piece) ?? {}
    return row === undefined ? [] : [{ row, value: (1 + Math.log(times)) * rare }]
  })
  const length = Math.hypot(...found.map(({ value }) => value)) || 1
  return found.map(({ row, value }) => ({ row, value: value / length }))
}

/** Shares that add up to 1. */
export function asShares(sums: readonly number[]): number[] {
  const most = Math.max(...sums)
  const powers = sums.map((sum) => Math.exp(sum - most))
  const total = powers.reduce((sum, power) => sum + power, 0)
  return powers.map((power) => power / total)
}

/** How likely a sentence asks for each ability. */
export function sharesOf({ abilities, starts, pieces, weights }: Learned, sentence: string): Map<string, number> {
  const sums = [...starts]
  for (const { row, value } of weighed(sentence, pieces))
    for (let at = 0; at < sums.length; at++) sums[at]! += (value * weights[row * sums.length + at]!) / fineness
  return new Map(asShares(sums).map((share, at) => [abilities[at]!, share]))
}
