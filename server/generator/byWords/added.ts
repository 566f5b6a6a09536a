// "Add a cat on my shoulder": an animal or a toy beside whoever is in the photo, on their shoulder, or on the ground.
import type { Bench } from '@server/generator/byWords/bench'
import { personOf } from '@server/generator/faces/knownPerson'
import { type FaceStudy, mainFace } from '@server/generator/faces/study'
import { middleOf, subjectOf } from '@server/generator/found'
import type { Noun } from '@server/generator/illustrated/reading'
import { asked } from '@server/generator/illustrated/sentence'
import { hex } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { type Ground, modelled, stoodIn } from '@server/generator/solids/stood'
import { GenerationError } from '@server/jobs/generator'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** How high they sit, beside a face from ear to ear; nobody else looks right in a photo. */
const heights: Readonly<Record<string, number>> = {
  ...{ cat: 3, 'black-cat': 3, dog: 4.2, rabbit: 2.5, fox: 3.4, penguin: 4.2, 'teddy-bear': 3 },
  ...{ 'snowman-without-snow': 7, snowman: 7 },
}
/** Those that a shoulder carries. */
const light = /cat|rabbit|teddy/

const bringing = /\b(?:put|add|place|set|draw|insert)\b/
/** "Cat ears" and "a dog on my shirt" are something else. */
const onlyLike =
  /\b(?:ears?|nose|whiskers|tail|filter|face|mask|costume|shirt|t-shirt|dress|wall|tattoo|photo of|picture of)\b/
/** "Put the dog on a beach" and "a hat on my cat" are about those in the photo. */
const isThere =
  /\b(?:the|my|our|his|her|their|this|that) (?:\w+ )?(?:cat|kitten|dog|puppy|rabbit|bunny|fox|penguin|teddy|bear|snowman)\b/
/** Where somebody can stand whom the words send there. */
const open =
  /^(?:left|right|side|front|floor|ground|grass|lawn|meadow|snow|beach|sand|street|road|path|garden|yard|photo|picture|image|scene|background|corner|shoulders?|head|i|me|us|him|her|it)$/
const way =
  /\b(?:on|in|onto|into|at|to|inside|under|over|above|behind) (?:(?:my|the|his|her|our|their|this|an?|of) )*([a-z]+)/g

/** Whatever it is next to, it stands on the ground. */
const near = /\b(?:next|close)(?: (?:to|of|at))+ .*/

type Perch = 'shoulder' | 'head' | 'ground'

export interface Newcomer {
  noun: Noun
  perch: Perch
  side?: 'left' | 'right'
}

/** Who is to come into the photo; nothing where that could not look right. */
export function newcomerIn(english: string, written: string): Newcomer | undefined {
  if (!bringing.test(english) || onlyLike.test(english) || isThere.test(english)) return undefined
  const noun = asked(written).nouns.find(({ name }) => heights[name])
  if (!noun || noun.many > 3) return undefined
  const places = [...english.replace(near, '').matchAll(way)].map(([, place]) => place!)
  if (places.some((place) => !open.test(place))) return undefined
  const perch = /\bshoulders?\b/.test(english) ? 'shoulder' : /\bhead\b/.test(english) ? 'head' : 'ground'
  if (perch !== 'ground' && (!light.test(noun.name) || noun.many > 1)) return undefined
  const said = /\b(left|right)\b/.exec(english)?.[1] as Newcomer['side']
  // Somebody's right shoulder is on the left of the photo.
  const side = said && perch === 'shoulder' ? (said === 'left' ? 'right' : 'left') : said
  return { noun, perch, side }
}

const noRoom = () => new GenerationError(422, 'nothing_found', 'There is no room for anybody else in this photo.')

/** Its place, and where its shadow falls. */
interface Spot {
  place: Ground
  ground: Values
}

export async function withNewcomer(bench: Bench, { noun, perch, side }: Newcomer): Promise<boolean> {
  const { study } = bench
  const face = mainFace(study)
  if (perch !== 'ground' && !face) throw noRoom()
  const spot =
    face && perch === 'shoulder'
      ? await onShoulder(bench, face, side)
      : face && perch === 'head'
        ? onHead(bench, face)
        : await onGround(bench, noun, face, side)
  if (!spot) throw noRoom()
  const one = { subject: modelled[noun.name]!, colour: colourOf(noun) }
  const things = Array.from({ length: noun.many }, () => one)
  const picture = await stoodIn(study.picture, spot.place, things, lightIn(study.picture, study.person), spot.ground)
  bench.drawing = true
  return bench.put(picture)
}

const colourOf = ({ name, colour }: Noun): Colour | undefined =>
  colour === undefined ? (name === 'black-cat' ? hex('#2b2a2c') : undefined) : hex(colour)

/** The lighter tones of the photo: those of people first, as the newcomer stands in their light. */
function lightIn(picture: Picture, person: Values): Colour {
  const isOfPeople = sumOf(person) > person.length * 0.03
  return planesOf(picture).map((plane) => {
    const seen = plane.filter((_, at) => at % 17 === 0 && (!isOfPeople || person[at]! > 0.5)).sort()
    return seen[Math.floor(seen.length * 0.75)] ?? 0.5
  }) as unknown as Colour
}

/** How much of a box people fill, from 0 to 1; what lies outside the photo counts as full. */
function fullness(mask: Values, width: number, height: number, { left, right, top, bottom }: Ground): number {
  let [sum, count] = [0, 0]
  const step = Math.max(1, Math.round((right - left) / 24))
  for (let y = Math.round(top); y < Math.min(bottom, height); y += step)
    for (let x = Math.round(left); x < right; x += step) {
      sum += x < 0 || x >= width || y < 0 ? 1 : mask[y * width + x]!
      count++
    }
  return count ? sum / count : 1
}

const boxAt = (x: number, bottom: number, tall: number, wide = 0.62): Ground => ({
  ...{ left: x - (tall * wide) / 2, right: x + (tall * wide) / 2 },
  ...{ top: bottom - tall, bottom },
})

const hidesFace = ({ left, right, top, bottom }: Ground, faces: readonly FaceStudy[]): boolean =>
  faces.some(
    ({ centre: { x, y }, size }) =>
      x + size * 0.52 > left && x - size * 0.52 < right && y + size * 0.75 > top && y - size * 0.75 < bottom,
  )

/** Its shadow lies on what carries it, close to the paws. */
const shadowOn = (mask: Values, width: number, { left, right, bottom }: Ground): Values =>
  mask.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const away = Math.hypot(Math.max(0, left - x, x - right), (y - bottom) * 1.2) / (right - left)
    return value * smoothStep(away, 0.45, 0.1)
  })

/** Where the clothes begin beside the neck, on the side with more room. */
async function onShoulder({ study }: Bench, face: FaceStudy, side?: 'left' | 'right'): Promise<Spot | undefined> {
  const { picture, person, faces } = study
  const { width, height } = picture
  const { clothes } = await personOf(study, face).looseParts()
  /** Where the clothes begin below a place beside the neck. */
  const top = (x: number): number | undefined => {
    if (x < 0 || x >= width) return undefined
    const last = Math.min(height * 0.985, face.chin.y + face.size * 1.3)
    for (let y = Math.round(face.centre.y); y < last; y++)
      if (clothes[y * width + x]! > 0.5 && clothes[(y + 3) * width + x]! > 0.5) return y
    return undefined
  }
  const spots = [-1, 1].flatMap((way) =>
    [0.85, 0.95, 1.05, 1.2].flatMap((far) => {
      const [inner, middle, outer] = [-0.2, 0, 0.2].map((aside) =>
        top(Math.round(face.chin.x + way * (far + aside) * face.size)),
      )
      if (middle === undefined) return []
      const tall = Math.min(face.size * 1.25, middle - height * 0.02)
      if (tall < face.size * 0.8) return []
      const slope = Math.abs((outer ?? middle + face.size) - (inner ?? middle)) / face.size
      const place = boxAt(face.chin.x + way * far * face.size, middle + tall * (0.06 + 0.12 * Math.min(1, slope)), tall)
      const isAsked = side === undefined || (side === 'left') === way < 0
      const full = fullness(person, width, height, place)
      return [{ place, full, cost: 0.4 * full + slope + Number(!isAsked) + Number(hidesFace(place, faces)) }]
    }),
  )
  const [best] = spots.sort((one, other) => one.cost - other.cost)
  return best && best.full < 0.62 ? { place: best.place, ground: shadowOn(clothes, width, best.place) } : undefined
}

function onHead({ study }: Bench, face: FaceStudy): Spot | undefined {
  const { picture, person } = study
  const { width, height } = picture
  const x = Math.round(face.centre.x - face.down.x * face.size * 0.8)
  let y = Math.max(0, Math.round(face.centre.y - face.size * 1.6))
  while (y < face.centre.y && person[y * width + x]! < 0.6) y++
  const tall = Math.min(face.size * 1.2, y - height * 0.01)
  const place = boxAt(x, y + tall * 0.1, tall)
  return tall < face.size * 0.6 ? undefined : { place, ground: shadowOn(person, width, place) }
}

/** Beside people at their feet; where the photo ends above them, at its lower edge. Else on the ground before us. */
async function onGround(
  { study }: Bench,
  { name, many, size }: Noun,
  face: FaceStudy | undefined,
  side?: 'left' | 'right',
): Promise<Spot | undefined> {
  const { picture, person, faces } = study
  const { width, height } = picture
  const isOfPeople = face !== undefined || sumOf(person) > person.length * 0.004
  const subject = isOfPeople ? null : await subjectOf(picture)
  // Of a flower from close by no ground is seen.
  if (subject && sumOf(subject) > subject.length * 0.4) return undefined
  const full = subject ?? person
  const [top, foot] = [full.findIndex((value) => value > 0.6), full.findLastIndex((value) => value > 0.6)].map((at) =>
    Math.floor(at / width),
  ) as [number, number]
  const isCut = isOfPeople && foot > height * 0.965
  // Seen from behind, they are as tall as everybody.
  const head = face?.size ?? (isOfPeople ? (foot - top) / 11 : height * 0.075)
  const usual = clamp(heights[name]! * head * size, height * 0.12, height * (isCut ? 0.56 : 0.42))
  const middle = face?.centre.x ?? (isOfPeople ? middleOf(person, width).x : width * 0.36)
  const wide = 0.62 + (many - 1) * 0.8
  /** The best place for somebody so tall, if there is one. */
  const spotFor = (tall: number): Ground | undefined => {
    const below = isOfPeople ? Math.min(height * 0.985, foot + tall * 0.06) : height * 0.9
    const half = (tall * wide) / 2
    const spots = Array.from({ length: 25 }, (_, index) => {
      const x = half * 0.9 + ((width - half * 1.8) * index) / 24
      const place = boxAt(x, isCut ? height + tall * 0.06 : below, tall, wide)
      const isAside = side !== undefined && (side === 'left') !== x < width / 2
      const cost = fullness(full, width, height, place) + (Math.abs(x - middle) / width) * 0.7 + Number(isAside) * 3
      return { place, cost }
    }).filter(({ place }) => !hidesFace(place, faces) && fullness(full, width, height, place) < 0.88)
    return spots.sort((one, other) => one.cost - other.cost)[0]?.place
  }
  // In a selfie there is room for a small one.
  const place = spotFor(usual) ?? spotFor(usual * 0.8) ?? spotFor(usual * 0.62)
  if (!place) return undefined
  const floor = person.map((value) => (isCut ? 0 : 1 - value))
  return { place, ground: shadowOn(floor, width, place) }
}
