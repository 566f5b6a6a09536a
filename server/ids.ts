import { createHash, randomInt } from 'node:crypto'

/** What ids are made of. */
export const idLetters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

export function randomId(length = 20, alphabet = idLetters): string {
  return Array.from({ length }, () => alphabet[randomInt(alphabet.length)]).join('')
}

/** For secrets that are random already: what is stored does not let anybody in. */
export function hashOf(secret: string): string {
  return createHash('sha256').update(secret).digest('hex')
}
