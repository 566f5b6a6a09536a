import { hex, mixed } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { folded } from '@server/generator/words/folded'
import { asWritten, inEnglish } from '@server/generator/words/languages'
import { isEnglish, isMisspelt } from '@server/generator/words/spelling'
import { colours, fillers, parts, patterns, removing, subjects } from '@server/generator/words/vocabulary'

/** What a prompt asks for, as far as the painter understands it. */
export interface Wish {
  text: string
  /** The first meaning that one of the words names. */
  find<Meaning extends string>(words: Record<Meaning, string>): Meaning | undefined
  all<Meaning extends string>(words: Record<Meaning, string>): Meaning[]
  has(...words: string[]): boolean
  /** The first meaning, whose words then stand for nothing else: a floral dress asks for no garden. */
  spend<Meaning extends string>(words: Record<Meaning, string>): Meaning | undefined
  /** These words were understood, but only something near could be done. */
  unmet(...words: string[]): void
  readonly colours: Colour[]
  /** Tells apart what belongs to the named things ("a red fox", "a girl with red hair") and what colours the rest. */
  coloursOf<Meaning extends string>(words: Record<Meaning, string>): { own: (Colour | undefined)[]; free: Colour[] }
  /** The person's own words that none of the questions asked so far was about; neighbours stay together. */
  missing(): string[]
  /** All of the person's own words that carry a meaning. */
  meant(): string[]
}

/** `written` is what the person wrote, when the prompt is only a part of it. */
export function readWish(prompt: string, written = prompt): Wish {
  const text = plain(prompt)
  const tokens = text.split(' ').filter(Boolean)
  const isSlip = isEnglish(tokens) ? isMisspelt : () => false
  const known = new Set<string>()
  const spent = new Set<string>()
  const undone = new Set<string>()
  const matches = (word: string): number => {
    const parts = word.split('-')
    for (let at = 0; at + parts.length <= tokens.length; at++) {
      const fits = (part: string, index: number) => {
        const token = tokens[at + index]!
        return !spent.has(token) && (sameWord(token, part) || isSlip(token, part))
      }
      if (parts.every(fits)) {
        for (let index = 0; index < parts.length; index++) known.add(tokens[at + index]!)
        return at
      }
    }
    return -1
  }
  const placed = <Meaning extends string>(words: Record<Meaning, string>) =>
    (Object.entries(words) as [Meaning, string][])
      .map(([meaning, list]) => ({
        meaning,
        at: Math.min(
          ...list
            .split(' ')
            .map((word) => matches(word))
            .map((at) => (at < 0 ? 1e9 : at)),
        ),
      }))
      .filter(({ at }) => at < 1e9)
      .sort((one, other) => one.at - other.at)
  const isFiller = (token: string) => fillers.has(token) || [...fillers].some((filler) => isSlip(token, filler))
  const all = <Meaning extends string>(words: Record<Meaning, string>): Meaning[] =>
    placed(words).map(({ meaning }) => meaning)
  const phrases = (isLeftOut: (token: string) => boolean): string[] => {
    const groups: string[][] = [[]]
    for (const token of tokens) {
      const carries = undone.has(token) || !(isLeftOut(token) || isFiller(token) || /^\d+$/.test(token))
      if (!carries) groups.push([])
      else if (token.length > 2) groups.at(-1)!.push(asWritten(token, written))
    }
    return [...new Set(groups.map((words) => words.join(' ')).filter(Boolean))]
  }
  return {
    text,
    all,
    find: (words) => all(words)[0],
    has: (...words) => words.map((word) => matches(word) >= 0).includes(true),
    spend: (words) => {
      const found = all(words)[0]
      if (found)
        for (const token of tokens)
          if (words[found].split(/[ -]/).some((word) => sameWord(token, word) || isSlip(token, word))) spent.add(token)
      return found
    },
    unmet: (...words) => {
      for (const word of words) {
        const at = matches(word)
        if (at >= 0) for (const token of tokens.slice(at, at + word.split('-').length)) undone.add(token)
      }
    },
    get colours() {
      const named = placed(colours)
      return (
        named
          // "Navy blue" is one colour.
          .filter(({ at }) => !named.some((before) => before.at === at - 1))
          .map(({ meaning, at }) => {
            const shade = shades[tokens[at - 1] ?? '']
            // "The light blue" may be about a lamp.
            if (!shade || tokens[at - 2] === 'the') return hex(meaning)
            known.add(tokens[at - 1]!)
            spent.add(tokens[at - 1]!)
            return mixed(hex(meaning), shade, 0.45)
          })
      )
    },
    coloursOf: (words) => {
      const free = placed(colours)
      const own = placed(words).map(({ at: thing }) => {
        const index = free.findIndex(
          ({ at }) => (at <= thing && thing - at <= 2) || (at > thing && worn.test(tokens[at + 1] ?? '')),
        )
        return index < 0 ? undefined : hex(free.splice(index, 1)[0]!.meaning)
      })
      return { own, free: free.map(({ meaning }) => hex(meaning)) }
    },
    missing: () => phrases((token) => known.has(token)),
    meant: () => phrases(() => false),
  }
}

const [deep, pale]: Colour[] = [
  [0.03, 0.03, 0.04],
  [0.97, 0.97, 0.97],
]
const shades: Record<string, Colour | undefined> = {
  dark: deep,
  darker: deep,
  deep,
  light: pale,
  lighter: pale,
  pale,
  pastel: pale,
  baby: pale,
}

/** What is to stay as it is: "without changing my face". */
const leftAlone =
  /\b(?:without|do not|don't|dont|never|not) (?:changing|change|touching|touch|altering|alter|editing|edit)\b[^.,;!?\n]*/gi

/** Between sentences, and where "and" goes on with something else to do. */
const beforeDeed =
  /[.;:!?\n]+|(?:,|\band\b|\bthen\b|\bbut\b)+(?=\s*(?:(?:and|then|also|please) )*(?:make|turn|change|remove|delete|erase|add|put|give|replace|move|blur|brighten|darken|sharpen|colou?r|paint|place|set|light|enhance|restore|let|dress|swap|take|keep)\b)/gi

const moons: readonly (readonly [RegExp, string])[] = [
  // A night has its moon already.
  [
    /(\b(?:night|stars?|starry)\b[^.!?\n]*?),? (?:and|with|&) (?:an?|the) (?:(?:full|big|bright|huge|giant|large) )*moon\b/gi,
    '$1',
  ],
  // Nobody is taken there who only wants to see it.
  [
    /\b(?:add|put|draw|want|with) (?:an?|the) (?:(?:full|big|bright|huge|giant|large) )*moon(?: (?:in|into|on|to) (?:the|my) sky)?\b/gi,
    'make the sky moonlit',
  ],
]

/** The moon belongs to the night that is wished for, and is no wish of its own. */
export const withItsMoon = (prompt: string): string =>
  moons.reduce((text, [saying, wish]) => text.replace(saying, wish), prompt)

/** What somebody complains about is not what they want, and some wishes are sayings. */
const sayings: readonly (readonly [RegExp, string])[] = [
  [
    /\b(?:(?:(?:photo|picture|image|face|everything|it) (?:is|looks|came out)|it'?s)(?: \w+)?|too) dark\b/gi,
    'brighter',
  ],
  [/\b(?:less|not so) dark\b/gi, 'brighter'],
  [/\b(?:too|less|not so) (?:bright|light)\b/gi, 'darker'],
  [/\b(?:too|less|not so) (?:yellow|orange|warm)\b/gi, 'colder'],
  [/\b(?:too|less|not so) blue\b/gi, 'warmer'],
  [
    /\b(?:too|less|not|(?:is|it's|its|looks|came out)(?: \w+)?|this|my) (?:blurry|blurred|shaky|out of focus)\b/gi,
    'sharper',
  ],
  // Also where nothing but that is said.
  [
    /^\W*(?:(?:the|this|my|a) )?(?:(?:photo|picture|image) )?blurry(?: (?:the|this|my))?(?: (?:photo|picture|image))?\W*$/gi,
    'sharper',
  ],
  [/\btoo (?:pale|dull)\b/gi, 'colourful'],
  [/\b(?:less|not so|too) (?:messy|busy|cluttered|distracting)\b/gi, 'blurred'],
  [/\b(?:clean|tidy)(?: up)? (?=(?:the|my) (?:background|room)\b)/gi, 'blur '],
  [
    /\b(?:cv|resume|job(?: application| interview)?) (?:photo|picture|headshot)\b|\b(?:photo|picture) for (?:my |a |the )?(?:cv|resume|job(?: application| interview)?)\b|\b(?:make me )?look (?:more )?professional\b/gi,
    'application photo',
  ],
  // Whatever it is for, it is no part of the wish.
  [
    /\bfor (?:(?:my|our|the|an?) )?(?:(?:online|web) ?)?(?:shop|store|website|instagram|facebook|whatsapp|ebay|etsy|vinted|profile|phone)\b/gi,
    '',
  ],
  // The hour tells more of the light than the season.
  [/\bsummer(?:'?s)? (?=(?:evening|night|morning|sunset|sunrise)\b)/gi, ''],
  [/\b(?:too|less|not so) cold\b/gi, 'warmer'],
  [/\bcolou?rs? (?:to )?pop\b/gi, 'colourful'],
  [/\bold[ -]fashioned\b/gi, 'vintage'],
  [/\b(?:like|from|in) (?:the )?(?:19[2-9]0|[2-9]0)'?s?\b(?! years?)/gi, 'vintage'],
  [
    /\b(?:make|turn) (?:it|this|the \w+) (?:in |into )?(?:full )?(?:hd|4k|8k|high[ -](?:res\w*|quality))\b/gi,
    'make it sharper',
  ],
  [
    /\b(?:looks? (?:like|as)|like) (?:(?:an?|my|your|his|her|our) )?(?:(?:own|old|real) )*(?:grand(?:ma|pa|mother|father|mum|mom|dad)|grann?y|nana?|grandad)\b/gi,
    'older',
  ],
  [/\b(?:bags|circles|rings|shadows) (?:under|below|around) (?:\w+ )?eyes\b/gi, 'dark circles'],
  [/\btake (?:out|away) (?=(?:the|that|this|my|all)\b)/gi, 'remove '],
  [/\btake ((?:the|that|this) [\w ]{2,30}?) (?:out|away)\b(?: (?:of|from) (?:the|this|my) \w+)?/gi, 'remove $1'],
  [/\btake (\w+) years off\b/gi, '$1 years younger'],
  [/\b(younger|older) (?:by|on|for) (\w+) years?\b/gi, '$2 years $1'],
  [/\b(\w+ years?) (?:more|please) (younger|older|old|young)\b/gi, '$1 $2'],
]

/** A wish for several changes in its parts, in English: "make the hair blonde and remove the beard" are two. */
export function partsOfWish(prompt: string): string[] {
  return [...moons, ...sayings]
    .reduce((text, [saying, wish]) => text.replace(saying, wish), inEnglish(prompt))
    .replace(leftAlone, '')
    .split(beforeDeed)
    .flatMap(byColours)
    .map((part) => part.trim())
    .filter((part) => /[a-z0-9]/i.test(part))
}

/** "There is a man behind me. Can you remove him?" names him in the sentence before: both become one. */
export function withWhomItMeans(prompt: string): string {
  const sentences = prompt.split(/(?<=[.!?;,\n。！？、，])/)
  for (let at = sentences.length - 1; at > 0; at--) {
    const wish = readWish(sentences[at]!)
    const isOpen = wish.has(...removing) && !/\b(?:me|us)\b/.test(wish.text)
    if (!isOpen || wish.meant().some((word) => !removing.includes(word))) continue
    const before = readWish(sentences[at - 1]!)
    if (!before.meant().length || before.has(...removing)) continue
    const [told, order] = sentences.slice(at - 1, at + 1).map((one) => one.replace(/[^\p{L}\p{M}\p{N}]+$/u, ''))
    sentences.splice(at - 1, 2, ` ${order!.trim()} ${told!.trim()}`)
  }
  return sentences.join('')
}

function strangeIn(side: string): string[] {
  const wish = readWish(side)
  wish.has(...wish.text.split(' ').filter((word) => readWish(word).colours.length > 0))
  wish.all(parts)
  wish.find(patterns)
  return wish.missing()
}

/** "The dress blue and the lips red" are two changes, too: each has a thing and its colour or pattern. */
function byColours(part: string): string[] {
  const sides = part.split(/\band\b|,/i).filter((side) => side.trim())
  const isWhole = (side: string) => {
    const wish = readWish(side)
    return wish.all(parts).length > 0 && (wish.colours.length > 0 || wish.find(patterns) !== undefined)
  }
  // "And my tie blue" is no wish for a blue suit, whether we can do it or not.
  const isOther = (side: string) => readWish(side).colours.length > 0 && strangeIn(side).length > 0
  return sides.length > 1 && isWhole(sides[0]!) && sides.slice(1).every((side) => isWhole(side) || isOther(side))
    ? sides
    : [part]
}

/** What a person or an animal has on itself. */
const worn = /^(hair|fur|dress|coat|jacket|shirt|suit|hat|scarf|cape|sweater|eyes|feathers|wings|sails?|roof)$/

/** The person's own words out of a template's sentence: what follows its colon, without the closing rules. */
export function ownWords(prompt: string): string {
  const sentences = prompt
    .split(/(?<=[.!?])\s+/)
    .filter(
      (sentence) => !/^(keep|match|let the light|change nothing|everything outside|the face|the given)/i.test(sentence),
    )
  const whole = sentences.join(' ')
  const colon = whole.indexOf(':')
  return (colon > 0 && colon < 90 ? whole.slice(colon + 1) : whole).trim()
}

const plain = (text: string): string =>
  folded(inEnglish(text))
    .replace(/[^a-z0-9&]+/g, ' ')
    .trim()

/** The same word, also in the plural. Looser endings would make a bear of a beard and a car of a card. */
function sameWord(token: string, word: string): boolean {
  if (token === word || token === irregular[word]) return true
  if (word.length < 3) return false
  return (
    token === `${word}s` ||
    token === word.replace(/(?<=s|x|z|ch|sh|o)$/, 'es') ||
    token === word.replace(/(?<=[^aeiou])y$/, 'ies')
  )
}

const irregular: Record<string, string> = {
  man: 'men',
  woman: 'women',
  child: 'children',
  wolf: 'wolves',
  snowman: 'snowmen',
  leaf: 'leaves',
  foot: 'feet',
  tooth: 'teeth',
}

const numbers: Record<string, number> = Object.fromEntries(
  `zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen`
    .split(' ')
    .map((word, value) => [word, value]),
)
const tens: Record<string, number> = {
  twenty: 20,
  thirty: 30,
  forty: 40,
  fifty: 50,
  sixty: 60,
  seventy: 70,
  eighty: 80,
  ninety: 90,
}

/** "This old photo" and "my old car" make nobody old. */
const agedThing = new RegExp(
  `\\b(?:old|aged|young)(?= (?:\\w+ )?(?:photo|picture|image|film|shot|portrait|one|${[parts.thing, parts.clothes, subjects.house, subjects.castle].join(' ').replaceAll(' ', '|')})\\w*\\b)|(?<=\\b(?:photo|picture|image) )old\\b`,
  'g',
)
export const withoutAgedThings = (text: string): string => text.replace(agedThing, '')

/** The age that a prompt names, in digits or words; "older" and "younger" without a number count too. */
export function ageIn(prompt: string): number | undefined {
  const text = withoutAgedThings(plain(prompt))
  const digits = text.match(/\b(\d{1,3})\b(?=( years?| yo| jahre| anos| ans)?)/)
  if (digits && Number(digits[1]) > 0 && Number(digits[1]) < 116) return Number(digits[1])
  const words = text.split(' ')
  for (const [at, word] of words.entries()) {
    if (tens[word]) return tens[word] + (numbers[words[at + 1] ?? ''] ?? 0)
    if (numbers[word] && numbers[word] > 2 && /year|old/.test(words.slice(at + 1, at + 4).join(' ')))
      return numbers[word]
  }
  // "The child's shirt" is about somebody who is one already.
  if (/(?<!\b(the|this|that|my|our|his|her|their) )\b(baby|toddler|kid|child)\b/.test(text)) return 6
  if (/\b(teenager|teen)\b/.test(text)) return 14
  if (/\b(younger|rejuvenate|young)\b/.test(text)) return 20
  if (/(?<!\b(the|this|that|my|our|his|her|their) )\b(grandma|grandpa|grandmother|grandfather)\b/.test(text)) return 76
  if (/\b(older|elderly|aged|wrinkles|old)\b/.test(text)) return 76
  return undefined
}
