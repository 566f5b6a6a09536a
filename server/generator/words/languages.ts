import { folded } from '@server/generator/words/folded'
import furtherIdeas from '@server/generator/words/furtherIdeas.json'
import ideas from '@server/generator/words/ideas.json'
import type { Language } from '@server/generator/words/language'
import { lists } from '@server/generator/words/lists'
import { shades } from '@server/generator/words/meaning/names'
import * as vocabulary from '@server/generator/words/vocabulary'

interface Reader extends Omit<Language, 'words' | 'lookalikes' | 'small' | 'accents'> {
  /** How its words are written in the lists. */
  plain: (text: string) => string
  english: Map<string, string>
  /** How its words are really written: "haz" is no "ház". */
  accented: Map<string, string[]>
  lookalikes: Set<string>
  small: Set<string>
  smallAsWritten: Set<string>
  /** Found by the longest fit, as nothing parts the words. */
  unspaced?: boolean
  /** Where words end all the same, for scripts whose letters belong together. */
  parts?: Intl.Segmenter
}

interface Found {
  /** Without accents; `written` is what the person wrote. */
  token: string
  written?: string
  english?: string
  /** From 0 to 1: how well the written word fits the listed one. */
  likeness?: number
}

function reader({ words, lookalikes, small, accents, ...rules }: Language): Reader {
  const plain = accents ? (text: string) => text.toLowerCase().normalize() : folded
  const split = (list = ''): string[] => list.split(/\s+/).map((word) => word.replaceAll('-', ' '))
  const accented = new Map<string, string[]>()
  for (const word of split(Object.values(words).join(' ')))
    accented.set(plain(word), [...(accented.get(plain(word)) ?? []), word])
  return {
    ...rules,
    plain,
    accented,
    small: new Set(split(small).map(plain)),
    smallAsWritten: new Set(split(small)),
    lookalikes: new Set(lookalikes?.split(/\s+/)),
    english: new Map(
      Object.entries(words).flatMap(([english, list]) =>
        split(list).map((word): [string, string] => [plain(word), english.replaceAll('-', ' ')]),
      ),
    ),
  }
}

const { ar, el, he, hi, ja, ko, ru, th, uk, vi, zh, ...written } = lists
const latin = [...Object.values(written), vi].map(reader)
const [japanese, chinese] = [reader(ja), reader(zh)]
const scripts: [RegExp, Reader[]][] = [
  // Kanji alone could be either language, and their words hardly contradict each other.
  [
    /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u,
    [
      {
        ...japanese,
        english: new Map([...japanese.english, ...chinese.english]),
        lookalikes: new Set([...japanese.lookalikes, ...chinese.lookalikes]),
        small: new Set([...japanese.small, ...chinese.small]),
        unspaced: true,
      },
    ],
  ],
  [/\p{Script=Hangul}/u, [reader(ko)]],
  [/\p{Script=Cyrillic}/u, [reader(ru), reader(uk)]],
  [/\p{Script=Arabic}/u, [reader(ar)]],
  [/\p{Script=Devanagari}/u, [reader(hi)]],
  [/\p{Script=Greek}/u, [reader(el)]],
  [/\p{Script=Hebrew}/u, [reader(he)]],
  // Letters that only Vietnamese has.
  [/[ảạấầẩẫậắằẳẵặẻẽẹếềểễệỉịọỏốồổỗộơớờởỡợủụưứừửữựưỳỷỹỵ]/iu, [reader(vi)]],
  [/\p{Script=Thai}/u, [{ ...reader(th), unspaced: true, parts: new Intl.Segmenter('th', { granularity: 'word' }) }]],
]

/** The ideas that the app offers, from all languages: whoever takes one gets the very picture that it shows. */
const englishIdeas = new Map(
  [ideas, furtherIdeas].flatMap((all) =>
    Object.entries(all).flatMap(([english, others]) => others.split('|').map((idea) => [idea, english] as const)),
  ),
)

/** A style may follow behind a comma. */
export function ideaInEnglish(prompt: string): string | undefined {
  const parts = prompt.split(',')
  for (let size = parts.length; size > 0; size--) {
    const idea = englishIdeas.get(parts.slice(0, size).join().trim())
    if (idea) return [idea, ...parts.slice(size)].join()
  }
  return undefined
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
    const isEnglish = /\b(an?|on|in|at|is|the|of|with|and|by|for|from|without)\b/i.test(own.join())
    return isEnglish ? undefined : bestOf(script[1], sentence)
  }
  // Asked before accents are taken away: "thé" is no article. "Black-and-white" is the name of a style, too.
  const text = sentence.normalize().toLowerCase()
  if (/(?<![\p{L}-])(the|with|from|without)(?![\p{L}-])/u.test(text)) return undefined
  const doubtful = text.match(/(?<![\p{L}-])(of|and|by|for)(?![\p{L}-])/gu) ?? []
  const phrases = sentence.split(',')
  return bestOf(
    latin.filter(
      (language) =>
        doubtful.every((word) => language.english.has(word) || language.small.has(word)) &&
        phrases.some((phrase) => isIn(phrase, language)),
    ),
    sentence,
    0.4,
  )
}

/** Any short word means something somewhere: at least so large a part of the sentence has to be known. */
function bestOf(readers: readonly Reader[], sentence: string, least = 0): Reader | undefined {
  const [best] = readers
    .map((language) => {
      const words = found(sentence, language)
      return { language, known: words.reduce((sum, { likeness = 0 }) => sum + likeness, 0) / words.length }
    })
    .filter(({ known }) => known >= least)
    .sort((one, other) => other.known - one.known)
  return best?.language
}

/** Whether words that only this language has outweigh those that only English has. */
function isIn(phrase: string, language: Reader): boolean {
  const words = found(phrase, language)
  const own = words.filter((word) => word.english && !isAlsoEnglish(word)).length
  // "Mach es schöner" names nothing, but there is no doubt about its language either.
  const meant = words.every(({ english }) => english) || words.some(({ english }) => english && !fillers.has(english))
  return meant && own > 0 && own >= words.filter(({ token, english }) => !english && painterWords.has(token)).length
}

const isAlsoEnglish = ({ token, written = token }: Found): boolean =>
  plainEnglish.has(written) ||
  [token, token.replace(/s$/, '')].some((word) => painterWords.has(word) || alsoEnglish.has(word))

function translated(sentence: string, language: Reader): string {
  const words: string[] = []
  // Where a colour changed places with its noun: "rouge foncé" is darker, not what comes next.
  let colourAt = -1
  for (const { token, english } of found(sentence, language).filter((word) => word.english !== politeWord)) {
    const before = words.at(-1)
    const follows = language.coloursFollow && english && before
    if (follows && isColour(english) && !fillers.has(before)) {
      colourAt = words.length - 1
      words.splice(colourAt, 0, english)
    } else if (follows && /^(dark|light)$/.test(english) && colourAt >= 0 && colourAt === words.length - 2) {
      words.splice(colourAt, 0, english)
    } else words.push(english ?? named(token))
  }
  return words.join(' ')
}

/** "Dark blue" is one, too. */
const isColour = (english: string): boolean => colourWords.has(english.replace(/^(dark|light) /, ''))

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
    let known = meaning(tokens.slice(at, at + size).join(' '), language)
    while (!known && size > 1) known = meaning(tokens.slice(at, at + --size).join(' '), language)
    const written = tokens.slice(at, at + size).join(' ')
    words.push({ token: folded(written), written, ...known })
    at += size
  }
  return words
}

/** Stands for all small words. */
const politeWord = 'please'

function meaning(written: string, language: Reader): Omit<Found, 'token'> | undefined {
  const { plain, english, accented, endings, beginnings, lookalikes, small, smallAsWritten } = language
  if (lookalikes.has(written)) return undefined
  const word = plain(written)
  const likeness = (form: string) => (accented.get(form)?.some((one) => written.includes(one)) ? 1 : 0.6)
  // Swedish "är" only joins words, but "år" are years.
  const isSmall = smallAsWritten.has(written) && likeness(word) < 1
  if (isSmall || (small.has(word) && !english.has(word))) return { english: politeWord, likeness: isSmall ? 1 : 0.6 }
  const bare = beginnings ? word.replace(beginnings, '') : word
  for (const form of [word, bare]) {
    for (let length = form.length; length > 0; length--) {
      const start = form.slice(0, length)
      const known = english.get(start)
      if (known && (length === form.length || endings?.test(form.slice(length))))
        return { english: known, likeness: likeness(start) }
    }
  }
  const [, dark, light, rest = ''] = shaded.exec(word) ?? []
  const colour = dark || light ? meaning(rest, language)?.english : undefined
  return colour && colourWords.has(colour)
    ? { english: `${dark ? 'dark' : 'light'} ${colour}`, likeness: 1 }
    : undefined
}

const shaded = new RegExp(`^(?:(${shades.dark})|(${shades.light}))(.+)`)

const longestWord = 16
function longestFits(text: string, { english, lookalikes, small, parts }: Reader): Found[] {
  const words: Found[] = []
  let unknown = ''
  const closeUnknown = () => {
    if (unknown) words.push({ token: unknown })
    unknown = ''
  }
  const starts = parts && new Set([...parts.segment(text)].map(({ index }) => index).concat(text.length))
  for (let at = 0; at < text.length; ) {
    let size = starts?.has(at) === false ? 0 : Math.min(longestWord, text.length - at)
    const isKnown = (word: string) => english.has(word) || lookalikes.has(word) || small.has(word)
    while (size && (starts?.has(at + size) === false || !isKnown(text.slice(at, at + size)))) size--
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
    barer barn barter beau bella belle berg bianca blanc blanca blanches blitz blitzes blond blonde blonder bonito bonnet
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

/** Everyday English words that are written like those of other languages, once these have lost their accents. */
const plainEnglish = new Set(
  `ad aft agar ail aim alan alas alb ale ana anal anger anna any arbor args ava aver bad bade bake bale baled bales
    bali balk balm bank banker banks barber barbers bat bate bats beer beers bell bile bio bola boom booms boos bore
    bored bores born borne boron boss brad bruin bruins brunet brunets brunt burka bye byte call cam camp camps
    canal care clara coastal com content cue curt dam damn dams dan dank deal deer deny dig din dine dins dna doe
    dome drake drakes dresser dug dun egos ell ella ember embers erg esteem eta fa facet fad fake faked fakes falter
    fan fans fare fat fatal fate fated fates fats fer fie fin fine finer fins folk folks fore fort forte frat gate
    gates gaucho gear gee gel gen gent gin given givens glad glade glads golf golfs gore gory grad grade grate grin
    grins groot gull gullet gullets gulls gutter ha habit habits hale haled hales halo halon halos halt han hart
    harts haste hasten hastens hat hate hater hats hatter hatters haven havens hay hazed hazel heel hem ho hod hoe
    hoed hoes hold holds hood hook hoot hos hose hosed hoses host hostel hosts hovel hub imagine infant infants
    ingot inner jack jacks jag jan jar jest jobbed joe kaput kate kawaii kept kia killer killing killings kisser
    kisses kit kite lacy lad lade lag lager lags lane lapse late latter lava lea lean leans led leer leg legs levy
    linker lisa lite load loam loan lobe lode loom loon loot lore lou luck lucky luke lung lunge m mace magic mai
    male mali malice mane manes manna manor maria marie mark marker marks matte medic meg megan megs men merges
    mata merit met mete meter mic mica mice min mine miser miss mister mitt mogul moguls molt mov nana nap nape napes
    naps naval nay nit nits nod nodal non nook nor nora note noted notes nu oar oars oat ocher ode oma orangeade ova
    overt pa pan pane parade params pared parka parkas parked parlor part parted parts pas pat pate pea pee pele pen
    pens pent peso pet peter pets pier pies pinker plaza pod poison polio ponies pored pot pots prada preach prey
    pro pun pus puss rad radii ram ramen rave raven ravens region rev revs rod rode rods rome rood roods ross rotten
    rude rum rumor rums s salad salami sale sales salt sam sane sat sate sateen seam seem semi sense sere serum
    setter sim sitter sitters skip skips slap slice slot slots smoke smoky sneer snore snorer snot solar solve
    solver son sore sort sorta sorter sorts sot soy stable stall stalls stare steal stile store stranded strip sub
    sum tack tai taken taker talon tartar teak team teasel teat teats ted ten tile till tiller tills tim toad toe
    toed toes token tom tonal toot tore torn tort tot total totes tots trade trader tranquil trick tricky trike u ur
    urn v vain vale valet valets valor vane vapor var veld velds vest via vid vids vie vim vis vise vole w was we
    wee weer wise wiser wit wits yo yon z zen zit zits zoe zone zoo zoom`.split(/\s+/),
)
