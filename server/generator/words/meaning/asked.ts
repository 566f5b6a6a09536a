// Puts both readers together: the lists of words, which also know shades, patterns and whom it is about, and the one
// that learned from sentences, which tells in every language what it is about.
import { inEnglish } from '@server/generator/words/languages'
import { isFamiliar, type Meant, meantBy } from '@server/generator/words/meaning/meant'
import { thingAsked, toldInEnglish } from '@server/generator/words/meaning/things'
import { isEnglish } from '@server/generator/words/spelling'
import * as vocabulary from '@server/generator/words/vocabulary'
import { partsOfWish, readWish, withItsMoon, withWhomItMeans } from '@server/generator/words/wish'

interface Part {
  /** What is to be done, in the words that the painter knows. */
  english: string
  /** The person's own ones. */
  written: string
}

export interface Asked {
  parts: readonly Part[]
  /** The person's own words for what can't be done. */
  missing: readonly string[]
}

/** Below this it is better to ask back, or to do what the lists know. */
const sureEnough = 0.44
/** Where the lists know a part of the same: "quítame la barba" is about a beard, for both. */
const sureTogether = 0.3
/** Known words alone may still be misread: this sure the other reader has to be to say so. */
const sureAgainstLists = 0.75

export function askedFor(prompt: string): Asked {
  const parts: Part[] = []
  const missing: string[] = []
  for (const wish of meantBy(withWhomItMeans(withItsMoon(prompt)))) {
    const found = partsOf(wish)
    if (found) parts.push(...found)
    else missing.push(wish.written)
  }
  return { parts, missing }
}

const thingWords = new Set(
  Object.entries(vocabulary.subjects).flatMap(([subject, words]) => (subject === 'person' ? [] : words.split(' '))),
)
const placeWords = new Set(Object.values(vocabulary.places).flatMap((words) => words.split(' ')))

/** "Put a dog on the beach" wants a dog there, and takes nobody to a beach. */
function isBrought(english: string): boolean {
  const [, thing = '', where = ''] =
    /^\W*(?:please )?(?:put|add|place|set) (?!the |my |our |this )(?:an? |another |two |three )?(?:\w+ )?(\w+) (?:on|in|at|to)\b(.*)/i.exec(
      english,
    ) ?? []
  return thingWords.has(thing.toLowerCase()) && where.split(/\W+/).some((word) => placeWords.has(word.toLowerCase()))
}

const colourWords = new Set(Object.values(vocabulary.colours).flatMap((words) => words.split(' ')))

/** Other languages order "replace the dog with a black cat" in their own ways, but the old one is always named first. */
function exchangeIn(english: string): string | undefined {
  const words: readonly string[] = english.toLowerCase().match(/\w+/g) ?? []
  const [old, fresh, ...more] = words.filter((word) => thingWords.has(word))
  if (!words.some((word) => /^(replace|exchange|swap|change)$/.test(word)) || !fresh || more.length) return undefined
  const colour = words.slice(words.indexOf(old!)).find((word) => colourWords.has(word))
  return `replace the ${old} with a ${[colour, fresh].filter(Boolean).join(' ')}`
}

/** One wish in the painter's English; undefined when it can't be done. */
function partsOf({ written, english, sure, ability }: Meant): readonly Part[] | undefined {
  const translated = inEnglish(written)
  if (isBrought(translated)) return undefined
  const exchange = translated === written ? undefined : exchangeIn(translated)
  if (exchange) return [{ english: exchange, written }]
  const thing = translated === written ? undefined : thingAsked(written)
  // "Tak" is a roof in Swedish, but "thanks" in Danish, where the lists know what else was named.
  const about = readWish(translated).all(vocabulary.parts)
  if (thing && (thing.far || !about.length || about.includes('thing'))) {
    // "And make it brighter" is a wish of its own.
    const wishes = partsOfWish(written)
    const others = wishes.length > 1 ? wishes.filter((part) => !readWish(part).has(...removing, thing.deed)) : []
    return [toldInEnglish(thing), ...others].map((english) => ({ english, written }))
  }
  // Where the house has a word for the thing, no guess is needed.
  const parts = partsOfWish(written).map((part): Part => {
    const thing = thingAsked(part)
    return { english: thing ? toldInEnglish(thing) : part, written }
  })
  if (parts.some(({ english }) => thingAsked(english))) return parts
  const listed = parts.map((part) => readByLists(part.english, written))
  const named = listed.flatMap(({ meanings }) => meanings)
  const isKnown = named.some((one) => !aside.test(one)) && listed.every(({ unknown }) => !unknown.length)
  const deeds = english === undefined ? [] : readByLists(english).meanings
  // Only the lists tell which thing is to stand in whose place, on which side somebody is, and what is a complaint.
  if (isKnown && /\b(replace|left|right|too (dark|bright))\b/.test(inEnglish(written))) return parts
  // English is what the lists were written for; and without a word for it nobody is taken out of a photo.
  const isOurs = inEnglish(written) === written && isEnglishText(written)
  const isTakenOut = deeds.includes('removing') && !named.includes('removing') && !goingWords.test(written)
  // "Remove the wires" sounds like "remove the noise".
  const isNoise = deeds.includes('parts noise') && !named.includes('parts noise')
  if (isOurs && (isKnown || isTakenOut || (isNoise && named.includes('removing')))) return parts
  // "Put me by the sea at sunset" is more than a sunset.
  const isAway = taken.test(translated) && named.some(isPlace) && !deeds.some(isPlace)
  if (isAway) return parts
  // They know more colours than the other reader, too.
  const isColoured = named.some(isColour)
  const shared = deeds.filter((one) => named.includes(one) || (isColoured && isColour(one)))
  // Half understood is better than not at all, and what is missing is told.
  if (sure < (shared.length ? sureTogether : sureEnough)) return parts
  // Small talk around a wish is nothing that could be missing, but the lists also tell a pattern or whom it is about.
  const more = named.filter((one) => !deeds.includes(one))
  const strange = listed
    .flatMap(({ unknown }) => unknown.flatMap((words) => words.split(' ')))
    .filter((word) => !isFamiliar(word))
  const tellMore =
    isKnown || (isOurs && strange.length > 0) || more.some((one) => sure < sureAgainstLists || details.test(one))
  // A forest is also a light, for those who ask for one.
  const isLight = (meaning: string) => meaning.startsWith('lights ')
  const told = deeds.every(isLight) ? deeds : deeds.filter((one) => !isLight(one))
  const agree = english !== undefined && told.every((one) => shared.includes(one))
  if ((agree && tellMore) || (isKnown && sure < sureAgainstLists)) return parts
  if (english === undefined) return undefined
  // The other reader tells what is asked for, but not for whom.
  const whom = onPeople.test(ability) ? readWish(translated).all(whomWords) : []
  return [{ english: [english, ...whom].join(' '), written }]
}

const onPeople = /^(face|age|years|hair|beard|glasses|lips|makeup|skin|clothes) /
const whomWords = { everybody: 'everybody everyone all', left: 'left', right: 'right' }

const { fillers: _, removing, orders, ...tables } = vocabulary
/** Says whom or how, but not what. */
const aside = /^(removing|colours|orders (left|right|middle|everybody|others))/
const goingWords = /\b(out|away|gone|nobody|only|just|alone|shaven?|transparent|disappear|vanish)\b/i
const isEnglishText = (text: string): boolean => isEnglish(text.toLowerCase().match(/[\p{L}\p{M}]+/gu) ?? [])
const taken = /\b(?:put|add|take|place|set|bring|send|want) (?:me|us|him|her|them)\b/
const isPlace = (meaning: string): boolean => /^places (?!clouds)/.test(meaning)
const isColour = (meaning: string): boolean => meaning.startsWith('colours ')
const details = /^(colours|patterns|fabrics|frames|beards|orders (left|right|middle|everybody))/

/** What the lists find in a sentence, and the words that they don't know. */
function readByLists(part: string, written = part): { meanings: string[]; unknown: string[] } {
  const wish = readWish(part, written)
  const meanings = Object.entries(tables).flatMap(([table, words]) =>
    wish.all<string>(words).map((meaning) => `${table} ${meaning}`),
  )
  // "Add" and "put" are said of everything.
  const { together, ...telling } = orders
  for (const [order, words] of Object.entries(telling)) if (wish.has(...words)) meanings.push(`orders ${order}`)
  wish.has(...together)
  if (wish.has(...removing)) meanings.push('removing')
  const years = /\b\w+ years? (old|older|younger)\b/.exec(wish.text)
  return { meanings: years ? [...meanings, years[0]] : meanings, unknown: wish.missing() }
}
