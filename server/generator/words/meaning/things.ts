// Reads wishes about one thing in a photo, such as "remove the drum", in every language that has a word for the thing.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { nouns } from '@server/generator/illustrated/nouns'
import { type Phrase, phrasesOf } from '@server/generator/illustrated/phrases'
import { colourIn } from '@server/generator/words/meaning/named'
import { colours, parts } from '@server/generator/words/vocabulary'
import { readWish } from '@server/generator/words/wish'

type Deed = 'remove' | 'cut out' | 'blur' | 'paint'
export type Side = 'left' | 'middle' | 'right'

export interface ThingAsked {
  deed: Deed
  /** "The cup and the plate" are two. */
  names: readonly string[]
  /** Every one of them. */
  all: boolean
  side?: Side
  /** The new one when they are painted, else the one that tells them from others. */
  colour?: string
  /** Those behind. */
  far: boolean
}

const deeds: readonly [Deed, RegExp][] = [
  ['remove', /^(the )?(remove|removing|removed|delete|erase|away|rid|hide|disappear|vanish|lösche?|nimm)$/],
  [
    'cut out',
    /^(cut|crop|isolate|extract|schneide?t?|freistellen|découpe[rz]?|détoure[rz]?|recort\p{L}*|ritagli\p{L}*|scontorn\p{L}*|wytnij|вырежи|виріж|knip|切り抜いて|抠出)$/u,
  ],
  ['blur', /^(blur|blurred|blurry|verwisch\p{L}*|verschwimmen|sfoc\p{L}*)$/u],
  ['paint', /^(paint|color|colour|make|turn|dye|streiche?|peins|peindre|pinta\p{L}*|dipingi|colora|покрась|pomaluj)$/u],
]

/** What people wear goes only with what is under it, which no photo shows. */
const worn =
  /^(.*\b(hat|cap|helmet|tie|scarf|shoes?|boots?|sneakers?|sandals?|mask|watch|necklace|ring|wig|earrings?|crown|jeans|socks?|gloves?|veil)|sunglasses)$/
const notThings = new Set([
  // "T-shirt" is read as "t shirt".
  ...Object.entries(parts).flatMap(([part, words]) =>
    part === 'thing' ? [] : words.split(' ').flatMap((word) => [word.replaceAll('-', ' '), ...word.split('-')]),
  ),
  ...'tooth teeth skin eye eyes nail nails nose chin ear ears face arm leg hand foot'.split(' '),
])
const colourWords = new Set(Object.values(colours).flatMap((words) => words.split(' ')))
const small = /^(the|a|an|my|our|your|his|her|this|that|these|those|of|all|both|every|two|three|and|please)$/
/** Behind these stands where the thing is. */
const relations = /^(on|in|at|to|with|from|behind|before|under|over|above|below|near|beside|next|next to|by|on top of)$/
const isGrey = /black\W+(and|&)?\W*white/i
const every = /^(all|both|every|les|los|las|gli|alle|todos|todas|tous|toutes|tutti|tutte|wszystkie|все|всі|tüm|semua)$/

let known: Map<string, number[]> | undefined

/** The names of each kind that the network tells apart, one line for each. */
function kindsByName(): Map<string, number[]> {
  if (known) return known
  known = new Map()
  const lines = readFileSync(join(contentFolder(), 'assets/models/names.txt'), 'utf8').trimEnd().split('\n')
  for (const [kind, line] of lines.entries()) {
    const names = line.split('; ')
    // An acoustic guitar is a guitar.
    for (const name of new Set([...names, ...names.map((one) => one.split(' ').at(-1)!)]))
      known.set(name, [...(known.get(name) ?? []), kind])
  }
  return known
}

/** Of horses the network was only shown brown ones: it takes white ones for these. */
const alsoSeenAs: Readonly<Record<string, readonly string[]>> = { horse: ['ram', 'llama'] }

/** What a thing can be, by all that it is called; nothing for what the network was never shown. */
export function kindsOf(name: string): ReadonlySet<number> {
  const noun = nouns().words.get(name)
  const names = [name, ...(alsoSeenAs[name] ?? [])]
  if (noun) for (const [other, one] of nouns().words) if (one === noun) names.push(other)
  return new Set(names.flatMap((one) => kindsByName().get(one) ?? []))
}

const singular = (word: string): string =>
  kindsByName().has(word) ? word : word.replace(/(?<=s|x|z|ch|sh)es$|(?<=[^s])s$/, '')

/** What a phrase calls a thing; nothing for people, clothes and what belongs to a face. */
function nameIn({ english, written, noun, owns }: Phrase): string | undefined {
  const name = singular(english)
  const named = noun ?? nouns().words.get(name)
  if (owns || named?.kind === 'person' || notThings.has(english) || notThings.has(name) || worn.test(name))
    return undefined
  if (!named && !kindsByName().has(name)) return undefined
  // Danish "baggrunden" only begins like a thing.
  const listed = noun ? readWish(written).all(parts) : []
  return listed.length && !listed.includes('thing') ? undefined : name
}

/** The things that a sentence is about: what follows the verb, or stands last before it where verbs end a sentence. */
function thingsIn(phrases: readonly Phrase[], verb: number): Phrase[] {
  const found: Phrase[] = []
  for (const [at, phrase] of phrases.entries()) {
    if (at <= verb) continue
    const { english } = phrase
    const isPerson = notThings.has(singular(english)) || phrase.noun?.kind === 'person'
    // A glass of juice goes with the juice.
    if (found.length && phrases[at - 1]!.english === 'of') return found
    if (nameIn(phrase)) {
      // A cocktail glass is a glass.
      if (found.length && found.at(-1) === phrases[at - 1] && !phrases[at - 1]!.ends) found.pop()
      found.push(phrase)
    }
    // "The man with the guitar" is about the man.
    else if (isPerson || relations.test(english) || (found.length && !small.test(english))) return found
  }
  const last = phrases.slice(0, verb).findLast(nameIn)
  return found.length || !last ? found : [last]
}

/** "The picture on the wall" is no photo but hangs in one. */
const hangs = /^(picture|photo|photograph|image|print|frame)$/
const hungUp = (phrases: readonly Phrase[]): Phrase[] =>
  phrases.map((phrase, at) => {
    const isOnWall =
      hangs.test(phrase.english) && phrases.slice(at + 1, at + 4).some(({ english }) => english === 'wall')
    return isOnWall || phrase.english === 'poster' ? { ...phrase, english: 'painting' } : phrase
  })

/** "Can you take it away" is not about a can. */
const asking = /\bcan (?=(you|we|i|somebody|someone)\b)/gi
const takenOff = /\btake\b(?=.*\b(?:off|down)\b)/i

export function thingAsked(sentence: string): ThingAsked | undefined {
  const phrases = hungUp(phrasesOf(sentence.replace(asking, '').replace(takenOff, 'remove')))
  const painted = colourIn(sentence)
  const colour = phrases.find(({ english }) => colourWords.has(english))?.english
  const says = (...some: string[]) => phrases.some(({ english }) => some.includes(english))
  for (const [deed, words] of deeds) {
    const verb = phrases.findIndex(({ english }) => words.test(english))
    // "Turn the photo of my dog black and white" is about the photo.
    const isAboutAll = says('photo', 'picture', 'image', 'everything') || isGrey.test(sentence)
    // "Make me hold a red rose" paints none.
    const isOther = isAboutAll || says('hold', 'holds', 'holding')
    if (verb < 0 || (deed === 'paint' && (!painted || isOther))) continue
    // "Everything but the dog" keeps the dog alone.
    const but = deed === 'remove' ? phrases.findIndex(({ english }) => /^(but|except)$/.test(english)) : -1
    const things = thingsIn(phrases, Math.max(verb, but))
    if (!things.length) continue
    const side = (['left', 'right', 'middle'] as const).find((one) => says(one))
    return {
      ...{ deed: but > verb ? 'cut out' : deed, names: things.map((thing) => nameIn(thing)!) },
      ...{ colour: deed === 'paint' ? painted : colour },
      ...{ side: side ?? (says('center', 'centre') ? 'middle' : undefined) },
      all:
        !side &&
        (things.some(({ plural }) => plural) || phrases.some(({ written }) => every.test(written.toLowerCase()))),
      far: says('background', 'behind', 'distance'),
    }
  }
  return undefined
}

/** The same in the painter's English. */
export function toldInEnglish({ deed, names, all, side, far, colour = '' }: ThingAsked): string {
  const things = names.map((name) => `${all ? 'all' : 'the'} ${deed === 'paint' ? '' : `${colour} `}${name}`)
  const which = [side && `on the ${side}`, far && 'in the background', deed === 'paint' && colour]
  return [deed, things.join(' and '), ...which].filter(Boolean).join(' ').replace(/ {2,}/g, ' ')
}
