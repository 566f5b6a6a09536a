// What is to be read in a picture, and the signs that it stands on.
import { darker, type Sprite } from '@server/generator/illustrated/figures'
import type { Letters } from '@server/generator/logos/lettering'

/** What leads to the words in many languages; quotation marks around them are not needed. */
const leading = [
  'that says|which says|who says|saying|that reads|(?<=(?:sign|poster|banner|board|card|cake|flag) )(?:says|reads|reading)',
  'with the (?:words?|text|writing|inscription|message|lettering)',
  'mit der aufschrift|mit dem (?:text|schriftzug|wort)|mit den worten',
  'que (?:diga|dice|diz|ponga|pone)|con (?:el texto|la frase|las palabras|la palabra)|com (?:o texto|a frase|a palavra)',
  "qui dit|où (?:il est|c'est) écrit|sur lequel est écrit|avec (?:le texte|l'inscription|les mots|le mot|écrit)",
  'che dice|con (?:la scritta|il testo|scritto|su scritto)',
  'met de (?:tekst|woorden)|waarop staat|z napisem|с надписью|з написом|med texten|med teksten|där det står|hvor der står|der det står',
].join('|')
const said = new RegExp(`[,\\s]+(?:${leading})[:\\s]+(?:["'“”„«»‘]+([^"“”„«»]+?)["'“”«»’]+|(.+))`, 'iu')
const enclosed = /[「『“"]([^」』”"]{1,40})[」』”"](?:と(?:書|言)[\p{L}]*|的)/u
/** Where the words end and the picture goes on. */
const goingOn =
  /,|\s(?:on|in|at|under|beside|next to|auf|im|in|dans|sur|en|no|na|em|su|op)\s(?=(?:an?|the|my|our|einem|einer|der|dem|une?|le|la|un|una|el|um|uma|een|het)\s)/iu

export interface Said {
  words: string
  /** The sentence without them. */
  rest: string
}

/** "A sign that says OPEN": the words to be read, and what they stand on. */
export function writtenIn(text: string): Said | undefined {
  const found = said.exec(text) ?? enclosed.exec(text)
  const [all = '', quoted, open = ''] = found ?? []
  const words = (quoted ?? open.split(goingOn)[0]!).replace(/[\s.,;:]+$/u, '').trim()
  if (!found || !words || words.length > 40) return undefined
  const tail = quoted ? '' : open.slice(open.indexOf(words) + words.length)
  return { words, rest: `${text.slice(0, found.index)} ${tail}${text.slice(found.index + all.length)}`.trim() }
}

const board = (words: string, colour: string, letters?: Letters): string =>
  `<rect x="-92" y="-50" width="184" height="100" rx="12" fill="${darker(colour, 0.72)}"/><rect x="-86" y="-45" width="172" height="88" rx="9" fill="${colour}"/><rect x="-79" y="-38" width="158" height="74" rx="6" fill="none" stroke="#fff6df" stroke-width="2.500" opacity=".8"/><g fill="#fff6df">${letters?.block(words, { x: 0, y: -1, width: 140, size: 46 }) ?? ''}</g>`

/** On two posts, as wide as a grown person is tall. */
export const signBoard = (words: string, colour = '#2f7a6b', letters?: Letters): Sprite => ({
  svg: `<path d="M-62 -60V0M62 -60V0" stroke="#8a5a3c" stroke-width="10" stroke-linecap="round"/><g transform="translate(0 -96)">${board(words, colour, letters)}</g>`,
  ...{ width: 184, height: 146 },
})

/** Small enough for two hands; `half` is half its width. */
export const heldBoard = (words: string, half: number, colour = '#2f7a6b', letters?: Letters): string =>
  `<g transform="scale(${half / 92})">${board(words, colour, letters)}</g>`
