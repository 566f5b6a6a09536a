import * as vocabulary from '@server/generator/words/vocabulary'

const { fillers, orders, removing, ...meanings } = vocabulary
const spelled = new Set([
  ...fillers,
  ...removing,
  ...Object.values(orders).flat(),
  ...Object.values(meanings).flatMap((words) => Object.values(words).flatMap((list) => list.split(/[ -]/))),
])
/** Real words that only look like a slip in one of the painter's. */
const realWords = new Set(
  'bread dessert trial wining planing stare cast from form diary angel sacred tank tanks gong story'.split(' '),
)

/**
 * Whether a word was meant and typed in a hurry: two neighbours changed places, or a letter inside is missing or too
 * many. Another letter could make another word, a house of a mouse.
 */
export function isMisspelt(token: string, word: string): boolean {
  if (word.length < 4 || token.length < 4 || Math.abs(token.length - word.length) > 1) return false
  if (token[0] !== word[0] || token.at(-1) !== word.at(-1) || spelled.has(token) || realWords.has(token)) return false
  if (spelled.has(token.replace(/s$/, ''))) return false
  let at = 0
  while (token[at] === word[at] && at < word.length) at++
  if (token.length === word.length)
    return token[at] === word[at + 1] && token[at + 1] === word[at] && token.slice(at + 2) === word.slice(at + 2)
  const [longer, shorter] = token.length > word.length ? [token, word] : [word, token]
  return shorter.length > 3 && longer.length > 4 && longer.slice(at + 1) === shorter.slice(at)
}

/** Only words of English sentences can be misspelt English. */
export const isEnglish = (words: readonly string[]): boolean =>
  words.filter((word) => spelled.has(word)).length * 3 >= words.length
