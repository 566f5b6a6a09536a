// Reads a wish by its meaning, in any language of the app.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { contentFolder } from '@server/generator/contentFolder'
import { nouns } from '@server/generator/illustrated/nouns'
import { isAnimal } from '@server/generator/illustrated/reading'
import { folded } from '@server/generator/words/folded'
import { deeds } from '@server/generator/words/meaning/deeds'
import { colourIn, yearsIn } from '@server/generator/words/meaning/named'
import { type Learned, sharesOf } from '@server/generator/words/meaning/pieces'

export interface Meant {
  ability: string
  /** What the painter is told, in English; missing where it has no such ability. */
  english?: string
  /** As the person wrote it. */
  written: string
  /** From 0 to 1. */
  sure: number
}

/** Each part of a sentence says less than the whole. */
const sureOfPart = 0.5

let loaded: Learned | null = null

/** One line names abilities and pieces, the weights follow. */
function learned(): Learned {
  if (loaded) return loaded
  const file = brotliDecompressSync(readFileSync(join(contentFolder(), 'assets/models/wishes.br')))
  const end = file.indexOf(10) + 1
  const head = JSON.parse(file.toString('utf8', 0, end)) as {
    abilities: string[]
    english: string[]
    starts: number[]
    pieces: [string, number][]
  }
  loaded = {
    ...head,
    english: new Set(head.english),
    pieces: new Map(head.pieces.map(([piece, rare], row) => [piece, { row, rare }])),
    weights: new Int8Array(file.buffer, file.byteOffset + end, file.length - end),
  }
  return loaded
}

/** An English word that people use when they ask for something; an animal is always what they ask for. */
export const isFamiliar = (word: string): boolean =>
  learned().english.has(folded(word)) && !isAnimal(nouns().words.get(folded(word))?.name ?? '')

const dyed = ['hair', 'clothes', 'lips', 'background', 'thing']

function likeliest(written: string): Meant {
  const shares = sharesOf(learned(), written)
  const [colour, years] = [colourIn(written), yearsIn(written)]
  const give = (from: string, to?: string) => {
    if (to) shares.set(to, (shares.get(to) ?? 0) + (shares.get(from) ?? 0))
    shares.delete(from)
  }
  for (const part of dyed) {
    const toColour = `${part} {colour}`
    if (!colour) give(toColour)
    // Whatever else is told of hair, a colour beside it is the wish. A background is also taken away or blurred.
    else
      for (const other of [...shares.keys()])
        if (other.startsWith(`${part} `) && other !== toColour && !/ (none|blur)$/.test(other)) give(other, toColour)
  }
  for (const way of ['younger', 'older'])
    if (years) give(`age ${way}`, `years ${way}`)
    else give(`years ${way}`, `age ${way}`)
  if (!years) give('age number')
  const [found, sure] = [...shares].reduce((best, next) => (next[1] > best[1] ? next : best))
  // Nobody asks to be 70 years older.
  const ability = found.startsWith('years ') && years! > 60 ? 'age number' : found
  const english = deeds[ability]?.replace('{colour}', colour ?? '').replace('{number}', String(years))
  return { ability, english, written: written.trim(), sure }
}

const unspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u
const and =
  'and then und dann et puis y luego e poi i potem og och en daarna ja sitten és és-aztán dan lalu kemudian şi și apoi ve sonra и потом затем і та potom poté và rồi और फिर ثم και'
const between = new RegExp(
  `[,.;:!?،、，。！？；\\n]+|\\s(?:${and.replaceAll(' ', '|').replaceAll('-', ' ')})\\s|然后|然後|并且|並且|그리고|แล้วก็|และ|\\sו(?=\\p{L}{3})|\\sو(?=\\p{L}{3})`,
  'iu',
)

/** What commas, full stops and the word for "and" part in any language. */
export const clausesOf = (sentence: string): string[] =>
  sentence.split(between).filter((part) => part.trim().length > 1)

/** "I" is "and" in Polish and "the" in Italian: a single word that asks for nothing is no wish. */
const isWhole = ({ sure, english, written }: Meant): boolean =>
  sure >= sureOfPart && (english !== undefined || written.includes(' ') || unspaced.test(written))

/**
 * What a sentence most likely asks for. "Blonde hair and no beard" are two wishes, but "black and white" is one: a
 * sentence is parted only where each part is sure.
 */
export function meantBy(sentence: string): Meant[] {
  const whole = likeliest(sentence)
  const parts = clausesOf(sentence)
  if (parts.length > 1 && parts.length < 5 && whole.ability !== 'tone grey') {
    const wishes = parts.map(likeliest)
    const told = new Set(wishes.map(({ ability }) => ability))
    // "I" is "and" in Polish and "in" in Danish: the people in the background are one wish.
    const isOnePlace = told.has('people others') && told.has('background none')
    if (told.size > 1 && !isOnePlace && wishes.every(isWhole)) return wishes
  }
  return [whole]
}
