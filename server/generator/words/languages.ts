import { folded } from '@server/generator/words/folded'
import ideas from '@server/generator/words/ideas.json'
import type { Language } from '@server/generator/words/language'
import { ar } from '@server/generator/words/languages/ar'
import { de } from '@server/generator/words/languages/de'
import { es } from '@server/generator/words/languages/es'
import { fr } from '@server/generator/words/languages/fr'
import { hi } from '@server/generator/words/languages/hi'
import { it } from '@server/generator/words/languages/it'
import { ja } from '@server/generator/words/languages/ja'
import { ko } from '@server/generator/words/languages/ko'
import { pt } from '@server/generator/words/languages/pt'
import { ru } from '@server/generator/words/languages/ru'
import { tr } from '@server/generator/words/languages/tr'
import { zh } from '@server/generator/words/languages/zh'
import * as vocabulary from '@server/generator/words/vocabulary'

interface Reader extends Omit<Language, 'words' | 'lookalikes' | 'small'> {
  english: Map<string, string>
  lookalikes?: Set<string>
  small: Set<string>
  /** Found by the longest fit, as nothing parts the words. */
  unspaced?: boolean
}

interface Found {
  token: string
  english?: string
}

const reader = ({ words, lookalikes, small, ...rules }: Language): Reader => ({
  ...rules,
  small: new Set(small?.split(/\s+/).map((word) => folded(word).replaceAll('-', ' '))),
  lookalikes: new Set(lookalikes?.split(/\s+/)),
  english: new Map(
    Object.entries(words).flatMap(([english, list]) =>
      list
        .split(' ')
        .map((word): [string, string] => [folded(word).replaceAll('-', ' '), english.replaceAll('-', ' ')]),
    ),
  ),
})

const latin = [de, es, fr, it, pt, tr].map(reader)
const scripts: [RegExp, Reader][] = [
  // Kanji alone could be either language, and their words hardly contradict each other.
  [
    /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u,
    {
      english: new Map([...reader(ja).english, ...reader(zh).english]),
      lookalikes: new Set([...reader(ja).lookalikes!, ...reader(zh).lookalikes!]),
      small: new Set([...reader(ja).small, ...reader(zh).small]),
      unspaced: true,
    },
  ],
  [/\p{Script=Hangul}/u, reader(ko)],
  [/\p{Script=Cyrillic}/u, reader(ru)],
  [/\p{Script=Arabic}/u, reader(ar)],
  [/\p{Script=Devanagari}/u, reader(hi)],
]

/** The ideas that the app offers, from all languages: whoever takes one gets the very picture that it shows. */
const englishIdeas = new Map(
  Object.entries(ideas).flatMap(([english, others]) => others.split('|').map((idea) => [idea, english])),
)

export function ideaInEnglish(prompt: string): string | undefined {
  const [start = '', ...style] = prompt.split(',')
  const idea = englishIdeas.get(start.trim())
  return idea && [idea, ...style].join()
}

/**
 * A prompt with its sentences in other languages put into the painter's English words. English sentences stay as they
 * are, to the letter: the same words have to give the same picture for ever.
 */
export function inEnglish(prompt: string): string {
  const idea = ideaInEnglish(prompt)
  if (idea) return idea
  return prompt
    .split(/(?<=[.:;!?\n。।؟！？：；])/)
    .map((sentence) => {
      const language = languageOf(sentence)
      if (language) return ` ${translated(sentence, language)}. `
      return isUnread(sentence) ? wordsOf(sentence).map(named).join(' ') : sentence
    })
    .join('')
}

/** Letters that no list is for: whatever is asked for there has to count as a word that was not understood. */
const isUnread = (sentence: string): boolean => /\p{L}/u.test(sentence) && !/\p{Script=Latin}/u.test(sentence)

function languageOf(sentence: string): Reader | undefined {
  const script = scripts.find(([letters]) => letters.test(sentence))
  // "Kanji 愛 on a wall" is English, but "雪の森, as an oil painting" only goes on with the name of a style.
  if (script) {
    const own = sentence.split(',').filter((phrase) => script[0].test(phrase))
    return /\b(an?|on|in|at|is|the|of|with|and|by|for|from|without)\b/i.test(own.join()) ? undefined : script[1]
  }
  // Asked before accents are taken away: "thé" is no article. "Black-and-white" is the name of a style, too.
  if (/(?<![\p{L}-])(the|of|with|and|by|for|from|without)(?![\p{L}-])/iu.test(sentence.normalize())) return undefined
  const phrases = sentence.split(',')
  const [best] = latin
    .filter((language) => phrases.some((phrase) => isIn(phrase, language)))
    .map((language) => ({ language, known: found(sentence, language).filter(({ english }) => english).length }))
    .sort((one, other) => other.known - one.known)
  return best?.language
}

/** Whether words that only this language has outweigh those that only English has. */
function isIn(phrase: string, language: Reader): boolean {
  const words = found(phrase, language)
  const own = words.filter(({ token, english }) => english && !isAlsoEnglish(token)).length
  // "Mach es schöner" names nothing, but there is no doubt about its language either.
  const meant = words.every(({ english }) => english) || words.some(({ english }) => english && !fillers.has(english))
  return meant && own > 0 && own >= words.filter(({ token, english }) => !english && painterWords.has(token)).length
}

const isAlsoEnglish = (token: string): boolean =>
  [token, token.replace(/s$/, '')].some((word) => painterWords.has(word) || alsoEnglish.has(word))

function translated(sentence: string, language: Reader): string {
  const words: string[] = []
  for (const { token, english } of found(sentence, language)) {
    const before = words.at(-1)
    const swaps = language.coloursFollow && english && colourWords.has(english) && before && !fillers.has(before)
    if (swaps) words.splice(-1, 0, english)
    else words.push(english ?? named(token))
  }
  return words.join(' ')
}

/**
 * What stays unknown gets a name of its own, so that it still counts as a word that was not understood. Only English
 * words keep theirs: "selfie" is one everywhere, but Spanish "hazme" has nothing to do with haze.
 */
const named = (token: string): string =>
  /^[\d&]+$/.test(token) || painterWords.has(token)
    ? token
    : `x${[...token].map((letter) => letter.codePointAt(0)!.toString(36).padStart(4, '0')).join('')}`

/** A word of the English text as it stood in the prompt. */
export function asWritten(word: string, prompt: string): string {
  const written = wordsOf(prompt.normalize()).find((one) => folded(one) === word || named(folded(one)) === word)
  if (written) return written
  // A part of a text without spaces.
  const letters = word.match(/^x((?:\w{4})+)$/)?.[1]?.match(/\w{4}/g)
  const part = letters?.map((letter) => String.fromCodePoint(Math.min(0x10ffff, Number.parseInt(letter, 36)))).join('')
  return part && prompt.toLowerCase().includes(part) ? part : word
}

/** Invisible joiners belong to the words of some scripts. */
const wordsOf = (text: string): string[] => text.match(/[\p{L}\p{M}\p{N}&\u200c\u200d]+/gu) ?? []

function found(text: string, language: Reader): Found[] {
  const tokens = wordsOf(text.toLowerCase().normalize())
  if (language.unspaced) return tokens.flatMap((token) => longestFits(folded(token), language))
  const words: Found[] = []
  for (let at = 0; at < tokens.length; ) {
    let size = Math.min(4, tokens.length - at)
    let english = meaning(tokens.slice(at, at + size).join(' '), language)
    while (!english && size > 1) english = meaning(tokens.slice(at, at + --size).join(' '), language)
    words.push({ token: folded(tokens.slice(at, at + size).join(' ')), english })
    at += size
  }
  return words
}

/** Stands for all small words. */
const politeWord = 'please'

function meaning(written: string, { english, endings, beginnings, lookalikes, small }: Reader): string | undefined {
  if (lookalikes?.has(written)) return undefined
  const word = folded(written)
  if (small.has(word) && !english.has(word)) return politeWord
  const bare = beginnings ? word.replace(beginnings, '') : word
  for (const form of [word, bare]) {
    for (let length = form.length; length > 0; length--) {
      const known = english.get(form.slice(0, length))
      if (known && (length === form.length || endings?.test(form.slice(length)))) return known
    }
  }
  return undefined
}

function longestFits(text: string, { english, lookalikes, small }: Reader): Found[] {
  const words: Found[] = []
  let unknown = ''
  const closeUnknown = () => {
    if (unknown) words.push({ token: unknown })
    unknown = ''
  }
  for (let at = 0; at < text.length; ) {
    let size = Math.min(8, text.length - at)
    const isKnown = (word: string) => english.has(word) || lookalikes?.has(word) || small.has(word)
    while (size && !isKnown(text.slice(at, at + size))) size--
    if (size) {
      closeUnknown()
      const token = text.slice(at, at + size)
      words.push({ token, english: english.get(token) ?? (small.has(token) ? politeWord : undefined) })
    } else unknown += text[at]
    at += size || 1
  }
  closeUnknown()
  return words
}

const { colours, fillers, orders, removing: _, ...meanings } = vocabulary
const colourWords = new Set(Object.values(colours).flatMap((list) => list.split(' ')))
const painterWords = new Set([
  ...fillers,
  ...colourWords,
  ...Object.values(orders).flat(),
  ...Object.values(meanings).flatMap((words) => Object.values(words).flatMap((list) => list.split(/[ -]/))),
])

/** Words of other languages that English has too, or that its names of places and feasts are made of. */
const alsoEnglish = new Set(
  `a ada ai alba ales all alt alter am amen an as astronaut at ate aurora auto automobile ax aye azul bar bare
    barer barn barter beau bella belle berg bianca blanc blanca blanches blitz blitzes blond blonde blonder bonito
    boot bosco bouquet braun bunt burg burger caballero cabana cafe camera cane casa cascade case cay champ changer
    chapeau chat chateau chateaux chemise chevalier cola collar comes con cones costa costume cote couple court
    cuisine d da das dauphin de del dell den deniz der deride derriere desert di dia die do does dos doses drago
    dragon du due e eclair el em ems en ens es estate et eve faro fleur fond fur fusee garcon gateau gateaux gens
    glace gold golden goldener gran grand grandees grigio gross grosser grosses gul gulden gun haus hazes held
    heroes hexes hinter hombre hut i ilea image in inn ins insane isla jersey jung jungle kale kar kara karate kent
    kind kinder klein koch kuchen kurt l la lac lace lang lapin largo las lax lee les lo long los loses ls luna
    manana manner mar mare matins mayor me medico mere mes mi mire mite miter moi monte mor more moustache natal
    nave negro nero nevada no noel noes noir noses o ocean oleo orange ours paras pasta pastel per personas petite
    photo piccolo pirate planet playa pones pour prairie press prince princesses pueblo pull pullover quarto re
    remover rends rey rio robe robot rosa rose rot rote rouge roux rue sac salon san santa sari schwarz see seen
    sin sines sis sob sol sole soleil sombre sombrero sous souse stanza stella stern sterner strand superheroes
    sure surprise tag tee teen tepee terra thee torte tour turquoise um under universe uno vague vaquero vein vela
    velar verde village viola violet wale weiss winter wolf y yap yes persona canape gonna dame mon rock color claro`.split(
    /\s+/,
  ),
)
