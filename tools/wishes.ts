// Learns what people ask for from the sentences in `tools/wishes/`, and writes `public/assets/models/wishes.br`:
// `node tools/run.mjs tools/wishes.ts`. Whoever finds a wish that is not understood adds it there and runs this again.
import { readFileSync, writeFileSync } from 'node:fs'
import { brotliCompressSync, constants } from 'node:zlib'
import { folded } from '../server/generator/words/folded'
import type { Language } from '../server/generator/words/language'
import { lists } from '../server/generator/words/lists'
import { deeds } from '../server/generator/words/meaning/deeds'
import { asShares, fineness, piecesOf, weighed } from '../server/generator/words/meaning/pieces'

interface Example {
  ability: string
  sentence: string
}

const linesOf = (name: string) =>
  readFileSync(`tools/wishes/${name}.txt`, 'utf8')
    .split('\n')
    .filter((line) => line && !line.startsWith('#'))

const colours = ['red', 'blue', 'green', 'yellow', 'orange', 'purple', 'pink', 'brown', 'black', 'white', 'grey']

/** "(dye|colour) my hair" stands for two sentences. */
function spelledOut(sentence: string): string[] {
  // Finds the first brackets that hold no others: `choice` is the text with its brackets, `inside`
  // the text without them. The recursion then spells out what is left, so "(dye|colour) my
  // (hair|beard)" gives four sentences, and nested brackets are solved from the inside out.
  const [choice, inside] = /\(([^()]*)\)/.exec(sentence) ?? []
  if (!choice) return [sentence]
  return inside!.split('|').flatMap((one) => spelledOut(sentence.replace(choice, one)))
}

function englishExamples(): Example[] {
  return linesOf('abilities').flatMap((line) => {
    // The spaces around the bar matter: they keep the bars within "(dye|colour)" from splitting
    // the line.
    const [ability = '', sentences = ''] = line.split(' | ')
    // Brackets go first, then colours: "(dye|colour) my hair {colour}" becomes 2 sentences and
    // then 2 × 11 = 22. The ability keeps its own "{colour}", so all of them teach the same
    // answer.
    return sentences
      .split('; ')
      .flatMap(spelledOut)
      .flatMap((one) => (one.includes('{colour}') ? colours.map((colour) => one.replace('{colour}', colour)) : [one]))
      .map((sentence) => ({ ability, sentence }))
  })
}

/** Lines begin with a letter; "A = …" says which abilities the sentences of all later lines with "A" ask for. */
function otherExamples(): Example[] {
  // Holds the abilities last named for a letter. The "=" line has to stand above the sentences
  // that use it, and a later one for the same letter replaces it.
  const order = new Map<string, string[]>()
  return linesOf('sentences').flatMap((line) => {
    const [letter, rest] = [line[0]!, line.slice(2)]
    if (rest.startsWith('= ')) {
      order.set(letter, rest.slice(2).split('|'))
      return []
    }
    const [abilities, sentences] = [order.get(letter)!, rest.split('|')]
    // Sentences and abilities are paired by position, so one missing sentence would shift the rest
    // to wrong abilities. After "A = place sea|time night", a line with "A" needs exactly two
    // sentences.
    if (sentences.length !== abilities.length) throw new Error(`${sentences.length} sentences in "${line}"`)
    return sentences.map((sentence, at) => ({ ability: abilities[at]!, sentence }))
  })
}

/** What the words of scenes ask for in a photo. */
const scenes: Readonly<Record<string, string>> = {
  'clothes {colour}': 'shirt dress jacket skirt blouse coat sweater clothes',
  'place beach': 'beach island coast',
  'place sea': 'sea waves',
  'place mountains': 'mountain hill',
  'place forest': 'forest jungle',
  'place desert': 'desert',
  'place city': 'city street',
  'place space': 'space planet',
  'place moon': 'moon',
  'place meadow': 'meadow field garden',
  'place room': 'room kitchen',
  'time sunset': 'sunset evening',
  'time night': 'night',
  'time dawn': 'sunrise morning dawn',
  'weather fog': 'fog',
  'weather rain': 'rain',
  'weather storm': 'storm lightning',
  'season autumn': 'autumn',
  'season winter': 'winter',
  'look oil': 'oil-painting',
  'look watercolour': 'watercolor',
  'look sketch': 'sketch',
  'look comic': 'cartoon',
  'cannot thing': 'cat dog horse bird car house balloon unicorn robot dragon tree',
}

const sceneExamples = (): Example[] =>
  Object.values(lists).flatMap(({ words }: Language) =>
    Object.entries(words).flatMap(([english, list]) => {
      // Whole words are compared, so "sea" does not hit "season". The first scene that lists the
      // word wins, and words without a scene teach nothing.
      const ability = Object.keys(scenes).find((one) => scenes[one]!.split(' ').includes(english))
      return ability ? list.split(' ').map((word) => ({ ability, sentence: word.replaceAll('-', ' ') })) : []
    }),
  )

const examples = [...englishExamples(), ...otherExamples(), ...sceneExamples()]
/**
 * The place in this list is the number of an ability, both as a lesson's answer and as a column of
 * `weights`.
 */
const abilities = [...new Set(examples.map(({ ability }) => ability))].sort()
const width = abilities.length

const times = new Map<string, number>()
for (const { sentence } of examples)
  for (const piece of piecesOf(sentence).keys()) times.set(piece, (times.get(piece) ?? 0) + 1)
/**
 * Pieces found in one sentence alone are dropped before rows are numbered, so the rows have no
 * gaps. With 999 sentences, a piece found in 9 gets 1 + ln(1000 / 10) = 5.61. It is rounded here
 * already, so that training uses the very number the file will hold.
 */
const pieces = new Map(
  [...times]
    .filter(([, count]) => count > 1)
    .map(([piece, count], row) => [
      piece,
      { row, rare: Number((1 + Math.log((examples.length + 1) / (count + 1))).toFixed(2)) },
    ]),
)

/** Rare abilities count as much as those with many sentences. */
const countOf = (ability: string) => examples.filter((one) => one.ability === ability).length
/**
 * With 20 sentences per ability on average, one that has 5 gets √4 = 2 and one that has 80 gets
 * √0.25 = 0.5.
 */
const importance = abilities.map((ability) => Math.sqrt(examples.length / width / countOf(ability)))
const lessons = examples.map(({ ability, sentence }) => ({
  answer: abilities.indexOf(ability),
  found: weighed(sentence, pieces),
}))

const rounds = 30
const firstStep = 0.35
/** Keeps weights small that only a single sentence asks for. */
const pull = 2e-5
/**
 * One row for each piece, one column for each ability.
 */
const weights = new Float32Array(pieces.size * width)
const starts = new Float32Array(width)
/** The more a weight has moved, the smaller its next steps. */
const moved = new Float32Array(weights.length).fill(1e-3)

/**
 * A fixed seed gives the same order of lessons in each run. The product stays below 2^53 and is
 * therefore exact, and the result is always below 1, which `shuffle` needs to stay within its
 * list.
 */
let seed = 1
const random = () => {
  seed = (seed * 48271) % 2147483647
  return seed / 2147483647
}
function shuffle(list: unknown[]): void {
  for (let at = list.length - 1; at > 0; at--) {
    const other = Math.floor(random() * (at + 1))
    ;[list[at], list[other]] = [list[other], list[at]]
  }
}

for (let round = 0; round < rounds; round++) {
  shuffle(lessons)
  for (const { answer, found } of lessons) {
    const sums = Array.from(starts)
    for (const { row, value } of found)
      for (let at = 0; at < width; at++) sums[at]! += value * weights[row * width + at]!
    // Negative for the right ability, so that subtracting raises it. Shares of 0.7 for the answer
    // and 0.2 for another, at importance 2, give -0.6 and 0.4.
    const misses = asShares(sums).map((share, at) => (share - (at === answer ? 1 : 0)) * importance[answer]!)
    for (let at = 0; at < width; at++) starts[at]! -= 0.02 * misses[at]!
    for (const { row, value } of found)
      for (let at = 0; at < width; at++) {
        const place = row * width + at
        const slope = misses[at]! * value + pull * weights[place]!
        // Grows before it divides, which holds the first step just under `firstStep`: a slope of
        // 0.5 moves the weight by 0.175 / √0.251 = 0.349.
        moved[place]! += slope * slope
        weights[place]! -= (firstStep * slope) / Math.sqrt(moved[place]!)
      }
  }
}

/**
 * Without the limits a value of 130 would wrap round to -126 in a signed byte.
 */
const bytes = Int8Array.from(weights, (value) => Math.max(-127, Math.min(127, Math.round(value * fineness))))
const doable = englishExamples().filter(({ ability }) => deeds[ability])
const head = {
  abilities,
  // Words around wishes that can be done; whatever else an English sentence names is told as missing.
  english: [...new Set(doable.flatMap(({ sentence }) => folded(sentence).match(/[\p{L}\p{M}]+/gu) ?? []))],
  starts: Array.from(starts, (value) => Number(value.toFixed(2))),
  pieces: [...pieces].map(([piece, { rare }]) => [piece, rare]),
}
/**
 * The bytes follow the order of `pieces` in the head: with 3 abilities, the piece at index 2 owns
 * bytes 6 to 8.
 */
const file = brotliCompressSync(Buffer.concat([Buffer.from(`${JSON.stringify(head)}\n`), Buffer.from(bytes.buffer)]), {
  params: { [constants.BROTLI_PARAM_QUALITY]: 9 },
})
writeFileSync('public/assets/models/wishes.br', file)
console.log(`${examples.length} sentences, ${width} abilities, ${pieces.size} pieces, ${file.length >> 10} kB`)
