// What a sentence puts on people or into the air, such as a crown, blue eyes or balloons, in every language.
import { newcomerIn, withNewcomer } from '@server/generator/byWords/added'
import { underFireworks, underRainbow, withBalloons, withBirds } from '@server/generator/byWords/afloat'
import type { Bench } from '@server/generator/byWords/bench'
import { withBoat } from '@server/generator/byWords/boat'
import { hatted } from '@server/generator/byWords/headwear'
import { paintedOn } from '@server/generator/faces/knownPerson'
import type { Headwear } from '@server/generator/headwear/headwear'
import { phrasesOf } from '@server/generator/illustrated/phrases'
import { nailsOn, noNails } from '@server/generator/nails/nails'
import { polished } from '@server/generator/nails/polish'
import { hex } from '@server/generator/pixels/colour'
import { type Colour, planesOf } from '@server/generator/pixels/picture'
import { withoutRedEyes } from '@server/generator/portraits/mended'
import { wornThings } from '@server/generator/portraits/style'
import { inEnglish } from '@server/generator/words/languages'
import { clausesOf } from '@server/generator/words/meaning/meant'
import { colours } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import { unknownWish } from '@server/jobs/generator'
import { withEyeColor } from '@/engine/vision/face/irisColor'

interface Extra {
  /** The person's own words that ask for it. */
  written: string
  put(bench: Bench): Promise<boolean>
}

const giving = /\b(?:put|add|give|place|set|want|wear(?:s|ing)?|get|with|make|turn|change|colou?r|dye|draw|paint)\b/
/** Asks for something else with what is there already. */
const taking =
  /\b(?:remove|delete|erase|without|no|off|away|rid|blur|hide|cut|take|replace|keep|bigger|smaller|brighter|less|too)\b/
/** "Make my hat red" and "my eyes are red" are about what the photo shows. */
const isThere =
  /\b(?:is|are|colou?r of(?!.*\b(?:eyes?|nails?)\b)|(?:the|my|his|her|our|their|this|that|these|those) (?:\w+ )?(?:hat|cap|crown|tiara|wreath|headphone|rainbow|balloon|bird|boat|ship|yacht|canoe)s?)\b/
const bringing = /\b(?:put|add|give|place|set|wear(?:s|ing)?|get)\b/
/** What a flash does to eyes; nobody else asks for less red in them. */
const redEyes =
  /\b(?:remove|fix|correct|get rid of|take away|take out|no|without|reduce)\b(?: the| my| his| her| our| their| these| those)? red eyes?\b/
/** "The woman with the crown" only says who is meant. */
const whoHas =
  /\b(?:m[ae]n|wom[ae]n|girls?|boys?|guys?|lady|ladies|person|people|child|one)(?: \w+)? (?:with|in|of|wearing) (?:\w+ ){0,3}$/

/** As eyes have them: the sky is never that pale, nor a leaf. */
const irises: Readonly<Record<string, string>> = {
  blue: '#4f7fb8',
  green: '#5d8a5c',
  brown: '#6b4226',
  grey: '#7d8a92',
  gray: '#7d8a92',
  hazel: '#8a6a3a',
}

const { sunglasses, cat, round, ...portraitHats } = wornThings
/** Glasses have a tool of their own. */
const hats: Record<Headwear, string> = {
  ...portraitHats,
  ...{ straw: 'straw-hat sun-hat panama', top: 'top-hat', cap: 'baseball-cap', felt: 'fedora felt-hat' },
}

/** Drawings of what the wardrobe has, whatever a language calls it. */
const drawn: Readonly<Record<string, string>> = {
  crown: 'crown',
  'santa-hat': 'santa hat',
  'witch-hat': 'wizard hat',
  'graduation-cap': 'graduation cap',
  headphone: 'headphones',
  'cowboy-hat': 'cowboy hat',
  'womans-hat': 'straw hat',
  'billed-cap': 'cap',
  'party-hat': 'party hat',
  bird: 'bird',
}
const tiara = /^(?:tiar|diad|тиар|тіар|диад|діад|τιάρ|טיאר|ティアラ|티아라|टियार|เทียร)/i
/** A Mütze is a cap with a peak only in dictionaries, and "chapeau" any hat. */
const woolly = /^(?:mütz|шапк|gorro|bonnet|czapk|muts|mössa|luen?$|huen?$|pipo|sapka|čepic|čiapk)/i
const tall = /top|cylind|zylind|cilind|цилиндр|copa|haut/i
/** A kind that nobody has drawn is no hat like any other. */
const anyHat = /(?<!\b(?:bowler|chef|police|sailor|captain|hard|swimming|shower|bath|snow) )\b(hat|cap)s?\b/

/** A clause in English, with things as the wardrobe calls them. */
function inOurWords(clause: string): string {
  const words = phrasesOf(clause).map(({ english, noun, written, plural }) => {
    if (tiara.test(written)) return 'tiara'
    if (noun?.name === 'top-hat') return tall.test(written) ? 'top hat' : plural ? 'hats' : 'hat'
    if (woolly.test(written)) return 'beanie'
    const word = (noun && drawn[noun.name]) ?? english
    return plural && !word.endsWith('s') ? `${word}s` : word
  })
  return words.join(' ').toLowerCase()
}

/** What of a sentence is put on as it is, beside all that changes what is there. */
export function extrasIn(prompt: string): Extra[] {
  const found = extrasOf(clausesOf(prompt), prompt)
  // "En" is "and" in Dutch, but "in" in Spanish.
  return found.length ? found : extrasOf([prompt], prompt)
}

function extrasOf(clauses: readonly string[], prompt: string): Extra[] {
  const found: Extra[] = []
  let isGiven = false
  for (const clause of clauses) {
    const english = inOurWords(clause)
    const isForeign = inEnglish(clause) !== clause
    if (redEyes.test(english)) {
      found.push({ written: clause, put: (bench) => withoutFlash(bench, clause) })
      continue
    }
    // In "a crown and blue eyes" the verb before them gives both, and nobody needs one to ask for a crown.
    const isWish = giving.test(english) || isForeign || clause === prompt
    const isAboutOwn = isThere.test(english) && !bringing.test(english)
    isGiven = !taking.test(english) && !isAboutOwn && (isGiven || isWish)
    if (isGiven) found.push(...askedIn(english, clause).map((put) => ({ written: clause, put })))
  }
  return found
}

const headwear =
  /\b(?:hat|cap|crown|tiara|diadem|wreath|garland|headphone|headset|earphone|beanie|mortarboard|stetson|fedora|panama)/
/** Who wants to be a king gets his crown. */
const role =
  /\b(?:like|as|into|in|me|him|her|us)(?: an?)? (king|queen|princess|prince|wizard|witch|santa(?: claus)?|graduate|dj|cowboy|cowgirl|pirate)\b(?!.*\b(?:next|beside|behind|with|to)\b)/
const hatOf: Readonly<Record<string, Headwear>> = {
  ...{ king: 'crown', queen: 'crown', prince: 'crown', princess: 'tiara', wizard: 'wizard', witch: 'wizard' },
  ...{ santa: 'santa', 'santa claus': 'santa', graduate: 'graduate', dj: 'headphones' },
  ...{ cowboy: 'cowboy', cowgirl: 'cowboy', pirate: 'pirate' },
}
/** In the sky, and neither light nor a colour of hair. */
const rainbow =
  /(?<!\b(?:light|colou?r)(?: of)?(?: an?| the)? )\brainbow\b(?! (?:light|hair|colou?r|neon|flag|dress|shirt))/

/** Nobody is put on a boat that floats far away. */
const boat =
  /(?<!\b(?:on|in|onto|into) (?:(?:an?|the|my) )?(?:\w+ )?)\b(?:(?:sail|row)?boat|sailing boat|yacht|ship|canoe)\b/

/** The wardrobe fits nobody but people. */
export const onAnimal =
  /\b(?:on|to|for|give) (?:the|my|our|his|her|this) (?:\w+ )?(?:dog|puppy|cat|kitten|horse|pony|rabbit|bunny)s?\b/

/** What one clause asks for; `english` has the words of the wardrobe. */
function askedIn(english: string, written: string): Extra['put'][] {
  if (onAnimal.test(english)) return []
  const wish = readWish(english)
  const isNew = (thing: RegExp) => {
    const at = english.search(thing)
    return at >= 0 && !whoHas.test(english.slice(0, at))
  }
  const puts: Extra['put'][] = []
  const [, somebody] = role.exec(english) ?? []
  const plain = anyHat.exec(english)?.[1]
  // Flowers in somebody's hair are a wreath.
  const isWreath = /\b(?:flowers?|tulips?|roses?|daisies)\b.*\b(?:in|into|on) (?:\w+ )?(?:hair|head)\b/.test(english)
  // At Christmas everybody has one.
  const isFeast = /\b(?:make|turn|look|feel)\b.*\b(?:christmas|xmas|christmassy|festive)$/.test(english.trim())
  const worn = isFeast
    ? 'santa'
    : isWreath
      ? 'wreath'
      : (wish.find(hats) ?? (somebody ? hatOf[somebody] : plain === 'cap' ? 'cap' : plain && 'felt'))
  // "Santa hats" are for everybody.
  const people =
    isFeast || /\b(?:hats|caps|crowns|tiaras|wreaths|beanies)\b/.test(english) ? readWish(`${english} everybody`) : wish
  if (worn && (isFeast || isWreath || somebody || isNew(headwear)))
    puts.push((bench) => hatted(bench, people, worn, wish.find(colours)))
  const tone = /\b(?:blue|green|brown|gr[ae]y|hazel)(?=r?\b|er\b)/.exec(english)?.[0]
  const colour = tone ? hex(irises[tone]!) : wish.colours[0]
  if (colour && isNew(/\beyes?\b(?! ?(?:shadow|liner|lash|brow|make.?up|bag))/))
    puts.push((bench) => withEyes(bench, wish, colour))
  const [varnish] = wish.colours
  if (varnish && isNew(/\b(?:finger)?nails?\b/)) puts.push((bench) => withNails(bench, varnish))
  if (isNew(rainbow)) puts.push(underRainbow)
  if (isNew(/\bfireworks?\b/)) puts.push(underFireworks)
  if (isNew(/(?<!air )\bballoons?\b/)) puts.push(withBalloons)
  if (isNew(boat)) puts.push(withBoat)
  const newcomer = newcomerIn(english, written)
  if (newcomer) puts.push((bench) => withNewcomer(bench, newcomer))
  if (isNew(/\bbirds?\b(?!.*\b(?:shoulder|hand|head|arm)\b)/)) puts.push(withBirds)
  return puts
}

const withEyes = (bench: Bench, wish: Wish, colour: Colour): Promise<boolean> =>
  bench.each(wish, async (face) => {
    const { picture } = bench.study
    const result = await paintedOn(picture, bench.shareOf(face), async (part, measured) =>
      withEyeColor(part, measured, colour.map((value) => value * 255) as unknown as Colour, 1),
    )
    // Of closed eyes there is no colour to be seen.
    return planesOf(result).some((plane, index) =>
      plane.some((value, at) => Math.abs(value - planesOf(picture)[index]![at]!) > 0.04),
    )
      ? result
      : null
  })

async function withoutFlash(bench: Bench, written: string): Promise<boolean> {
  const { picture, faces } = bench.study
  const result = faces.reduce(withoutRedEyes, picture)
  if (!result.red.some((value, at) => value !== picture.red[at])) throw unknownWish([written.trim()])
  return bench.put(result)
}

async function withNails(bench: Bench, colour: Colour): Promise<boolean> {
  const { picture } = bench.study
  const nails = await nailsOn(picture)
  if (!nails.length) throw noNails()
  return bench.put(await polished(picture, nails, { colour }))
}
