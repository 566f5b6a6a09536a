import type { Bench } from '@server/generator/byWords/bench'
import { personOf } from '@server/generator/faces/knownPerson'
import { hueDistance } from '@server/generator/found'
import { hairOn, personWith, type Somebody } from '@server/generator/models/people'
import { type Colour, type Picture, resized } from '@server/generator/pixels/picture'
import { parts } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import { mix, smoothStep } from '@/platform/numbers'

/** How well something that a wish tells fits each of some people, from 0 to 1. */
type Fits = (bench: Bench, people: readonly Somebody[]) => Promise<number[]>

const describing = /\b(?:with(?:out)?|wearing|wears|has|having|whose|in)\b.*/

/** What a wish tells of somebody, such as "with the hat" or "in the red shirt". */
export const toldOf = ({ text }: Wish): string => describing.exec(text)?.[0] ?? ''

/** Of somebody without a face nobody knows. */
const unknown = 0.35
/** So much of a lower face is covered where nobody speaks of a beard, and where everybody does. */
const beard = [0.08, 0.35] as const

type Known = ReturnType<typeof personOf>

export const onHead = /\b(?:hat|cap|beanie|helmet|hood|headscarf|turban)\b/

/** What is worn on a face or a head. */
const worn: readonly (readonly [RegExp, (person: Known) => Promise<number>])[] = [
  [
    /\b(?:sunglasses|shades)\b/,
    async (person) => {
      const { eyeWear } = await person.headWear()
      return eyeWear ? (eyeWear.isDark ? 1 : 0.5) : 0
    },
  ],
  [
    /\b(?:glasses|spectacles|goggles)\b/,
    async (person) => {
      const { eyeWear } = await person.headWear()
      return eyeWear ? (eyeWear.isDark ? 0.8 : 1) : 0
    },
  ],
  [onHead, async (person) => ((await person.headWear()).hat ? 1 : 0)],
  [
    /\b(?:beard|moustache|mustache|stubble|goatee)s?\b/,
    async (person) => smoothStep((await person.beard()).cover, ...beard),
  ],
]

/** What a wish tells of one among several people. */
export function traitsIn(wish: Wish): Fits[] {
  const told = toldOf(wish)
  const traits = worn.flatMap(([words, fitOf]): Fits[] => {
    const [word] = words.exec(told) ?? []
    if (!word) return []
    wish.has(word)
    const isMissing = new RegExp(`\\b(?:without|no) (?:an?|any|the|his|her)? ?${word}`).test(told)
    return [
      (bench, people) =>
        Promise.all(
          people.map(async (one) => {
            const face = bench.study.faces.find((face) => personWith([one], face))
            if (!face) return unknown
            const fit = await fitOf(personOf(bench.study, face))
            return isMissing ? 1 - fit : fit
          }),
        ),
    ]
  })
  const coloured = { hair: parts.hair, clothes: parts.clothes }
  const { own, free } = wish.coloursOf(coloured)
  const colourOf = (part: keyof typeof coloured) => own[wish.all(coloured).indexOf(part)]
  const hair = colourOf('hair') ?? (blond.test(wish.text) ? wish.colours[0] : undefined)
  const clothes = colourOf('clothes') ?? (readWish(told).colours.length && !hair ? free[0] : undefined)
  if (hair) traits.push(inColour(hair, hairColours, ofHair))
  if (clothes) traits.push(inColour(clothes, clothesOn, ofClothes))
  return traits
}

const blond = /\b(?:blonde?|brunette|redhead|\w+ ?haired)\b/

/** So far apart colours are hardly told from each other. */
const nearlySame = 0.12
/** Of a colour is what so much of it comes near to: before clothes there are hands, and all hair has dark locks. */
const [ofClothes, ofHair] = [0.2, 0.5]

/** Whoever comes nearest to a colour fits, and the others the less the further they are from it. */
const inColour =
  (colour: Colour, part: (picture: Picture, one: Somebody) => Promise<Colour[]>, ofColour: number): Fits =>
  async ({ study }, people) => {
    const away: number[] = []
    // Nobody tells somebody in the distance by their colours.
    const largest = Math.max(...people.map(({ head }) => head.height))
    for (const one of people) {
      const seen = one.head.height > leastTold * largest ? await part(study.picture, one) : []
      const far = seen.map((own) => hueDistance(own, colour)).sort((one, other) => one - other)
      away.push(far[Math.floor(far.length * ofColour)] ?? Infinity)
    }
    const least = Math.min(...away)
    return away.map((far) => (least < Infinity ? (least + nearlySame) / (far + nearlySame) : unknown))
  }

/** Heads are at least so large beside the largest. */
const leastTold = 0.5
/** From where to where clothes are seen, in heights of the head from its top. */
const chest = [1.2, 3] as const
/** Every so many pixels one is enough to tell a colour. */
const sparsely = 17

async function clothesOn({ width, red, green, blue }: Picture, { mask, head }: Somebody): Promise<Colour[]> {
  const [from, to] = chest.map((down) => Math.floor(head.y + down * head.height) * width) as [number, number]
  const colours: Colour[] = []
  for (let at = Math.max(0, from); at < Math.min(to, mask.length); at += sparsely)
    if (mask[at]! > 0.5) colours.push([red[at]!, green[at]!, blue[at]!])
  return colours
}

async function hairColours(picture: Picture, one: Somebody): Promise<Colour[]> {
  const { width, height, data } = await hairOn(picture, [one])
  const { red, green, blue } = await resized(picture, width, height)
  return Array.from(data.keys())
    .filter((at) => data[at]! > 0.6)
    .map((at) => [red[at]!, green[at]!, blue[at]!])
}

/** Whoever fits less than this is not meant, and neither is who fits so much less than the best. */
const [leastFit, beside] = [0.3, 0.7]
/** Nothing that a look tells is quite impossible. */
const hardly = 0.05

/** Those whom all that was told fits, the best first; `before` is how well each of them fits the other words. */
export async function fitting(
  bench: Bench,
  people: Somebody[],
  traits: readonly Fits[],
  before: readonly number[],
): Promise<Somebody[]> {
  const fits = before.map((fit) => mix(hardly, 1, fit))
  for (const trait of traits)
    for (const [index, fit] of (await trait(bench, people)).entries()) fits[index]! *= mix(hardly, 1, fit)
  const best = Math.max(...fits)
  if (best < leastFit) return []
  return people
    .map((one, index) => ({ one, fit: fits[index]! }))
    .filter(({ fit }) => fit > beside * best)
    .sort((one, other) => other.fit - one.fit)
    .map(({ one }) => one)
}
