// A cake that a picture is about: on a table of its own, with the name and the age of whoever it is for.
import type { Sprite } from '@server/generator/illustrated/figures'
import { nouns as english } from '@server/generator/illustrated/nouns'
import { put, times } from '@server/generator/illustrated/pen'
import type { Phrase } from '@server/generator/illustrated/phrases'
import type { Asked, Noun } from '@server/generator/illustrated/reading'
import { isSceneWord, numbers } from '@server/generator/illustrated/sceneWords'
import type { Letters } from '@server/generator/logos/lettering'

/** What stands on a cake. */
export interface Inscription {
  name?: string
  age?: number
  fruit?: string
}

export const chocolate = '#8a5a3f'
const fruits = /^(strawberry|cherries|blueberries|lemon|kiwi-fruit|tangerine|grapes|cookie|red-heart)$/
const isName = /^\p{Lu}[\p{L}\p{M}'’-]{1,13}$/u

/** "A poster of a tiger" is the tiger; and nobody asks for an empty sign. */
function signed(result: Asked): void {
  const { nouns, said } = result
  const signs = nouns.filter(({ name }) => name === 'signboard')
  if (said) for (const sign of signs) sign.inscription = { name: said }
  else if (signs.length) {
    const isShown = nouns[0] === signs[0] && nouns[1]?.relation === 'of'
    if (!isShown) result.unknown.push(...signs.map(({ written }) => written))
    result.nouns = nouns.filter((noun) => !signs.includes(noun))
    if (result.nouns[0]) result.nouns[0].relation = 'and'
  }
}

/** "For my grandson Tim who turns 7": he gets the cake, and is not in the picture. */
export function inscribed(result: Asked, phrases: readonly Phrase[]): void {
  signed(result)
  const [cake, ...others] = result.nouns
  const isSubject = cake?.name === 'birthday-cake' && cake.relation === 'and' && cake.many === 1
  if (!isSubject || (result.place && result.place !== 'party')) return
  const start = phrases.findIndex(({ english: word }) => word === 'for')
  const behind = start < 0 ? [] : phrases.slice(start + 1)
  const isKnown = ({ english: word, noun }: Phrase) =>
    noun !== undefined || english().words.has(word) || isSceneWord(word)
  const name = behind.find((phrase) => isName.test(phrase.written) && !isKnown(phrase))?.written
  const fruit = others.find((one) => fruits.test(one.name))
  cake.inscription = { name: result.said ?? name, age: ageIn(behind) ?? ageSaid(result.said), fruit: fruit?.name }
  // Everybody else comes to the party.
  const isGiven = ({ kind }: Noun) => kind === 'person' && start >= 0
  result.nouns = [cake, ...others.filter((one) => one !== fruit && !isGiven(one))]
  result.unknown = result.unknown.filter((word) => word !== name)
  result.place = 'party'
}

const ageSaid = (words = ''): number | undefined => Number.parseInt(/\d{1,3}/.exec(words)?.[0] ?? '', 10) || undefined

const isAge = /^(turns?|turning|gets|becomes|is|wird|aged?|has|at|years?|year old|years old|birthday|th|st|nd|rd)$/

function ageIn(phrases: readonly Phrase[]): number | undefined {
  const at = phrases.findIndex(({ written }) => /^\d{1,3}(st|nd|rd|th)?$/.test(written))
  if (at >= 0) return Number.parseInt(phrases[at]!.written, 10) || undefined
  const word = phrases.find(
    ({ english: one }, index) =>
      numbers[one] !== undefined &&
      [phrases[index - 1], phrases[index + 1]].some((beside) => beside && isAge.test(beside.english)),
  )
  return word && numbers[word.english]
}

const flame = (x: number, y: number) =>
  `<path d="M${x} ${y - 12}Q${x + 5.5} ${y - 4} ${x} ${y}Q${x - 5.5} ${y - 4} ${x} ${y - 12}Z" fill="#ffb02e"/><circle cx="${x}" cy="${y - 3.2}" r="1.700" fill="#fff3b0"/>`

/** A tier of cake with icing that runs down its side; `y` is its foot. */
function tier(y: number, half: number, tall: number, colour: string): string {
  const [top, deep] = [y - tall, half * 0.16]
  const drop = half / 5
  const drips = times(
    10,
    (one) => `v${[7, 12, 9, 15, 8][one % 5]}a${drop / 2} ${drop / 2} 0 0 0 ${drop} 0v${-[7, 12, 9, 15, 8][one % 5]!}`,
  )
  return `<path d="M${-half} ${top}V${y - deep}Q0 ${y + deep} ${half} ${y - deep}V${top}Z" fill="${colour}"/><path d="M${-half} ${top}V${y - deep}Q0 ${y + deep} ${half} ${y - deep}V${top}Z" fill="url(#tier)"/><path d="M${-half} ${top}${drips.join('')}Z" fill="#fffaf0"/><ellipse cy="${top}" rx="${half}" ry="${deep}" fill="#fffaf0"/><ellipse cy="${top - 0.5}" rx="${half * 0.9}" ry="${deep * 0.78}" fill="#f8ecdb"/>`
}

export function festiveCake({ colour = '#f7c6d4', candles, inscription = {} }: Noun, letters?: Letters): Sprite {
  const { name, age, fruit = 'cherries' } = inscription
  const berries = (many: number, half: number, y: number, tall: number) =>
    times(many, (one) => {
      const x = ((one + 0.5) / many - 0.5) * 2 * half
      return put(fruit, { x, y: y + half * 0.15 * Math.sqrt(1 - (x / half) ** 2), height: tall })
    }).join('')
  const wax = ['#5fb3e0', '#f2b632', '#8a6fd0', '#ef6f8f', '#5cbf86']
  const count = age ? 0 : candles || 5
  const step = Math.min(13, 76 / Math.max(1, count))
  const lit = times(count, (one) => {
    const x = (one - (count - 1) / 2) * step
    return `<rect x="${x - 2}" y="-186" width="4" height="24" rx="1.500" fill="${wax[one % 5]}"/>${flame(x, -186)}`
  }).join('')
  const digits = String(age ?? '')
  const wide = digits.length * 19
  const number =
    age && letters
      ? `<g fill="#e2476a" stroke="#fff" stroke-width="2.500" paint-order="stroke" stroke-linejoin="round">${letters.block(digits, { x: 0, y: -176, width: wide + 12, size: 42 })}</g>${[...digits].map((_, one) => flame((one - (digits.length - 1) / 2) * 24, -194)).join('')}`
      : ''
  const written =
    name && letters
      ? `<g fill="${colour === chocolate ? '#fff1dc' : '#b8326a'}">${letters.block(name, { x: 0, y: -84, width: 104, size: 25 })}</g>`
      : ''
  const cloth = times(
    9,
    (one) => `<path d="M${-84 + one * 21} -52L${-92 + one * 23} 0" stroke="#d9cfe6" stroke-width="3" opacity=".7"/>`,
  )
  return {
    svg: `<linearGradient id="tier"><stop offset="0" stop-color="#fff" stop-opacity=".22"/><stop offset=".45" stop-color="#fff" stop-opacity="0"/><stop offset="1" stop-color="#5a2a4a" stop-opacity=".26"/></linearGradient><path d="M-96 -56L-108 0H108L96 -56Z" fill="#f2ecf8"/>${cloth.join('')}<ellipse cy="-56" rx="96" ry="12" fill="#fffdfb"/><ellipse cy="-59" rx="74" ry="9" fill="#c9d3de"/><ellipse cy="-62" rx="74" ry="9" fill="#e9eef3"/>${tier(-62, 64, 48, colour)}${written}${berries(9, 56, -112, fruit === 'cherries' ? 13 : 15)}${tier(-112, 42, 42, colour)}${berries(2, 58, -155, 13)}${lit}${number}`,
    ...{ width: 216, height: 206, lights: [[0, -196, 90, '#ffc56e']] },
  }
}
