import { type Beard, withBeard } from '@server/generator/faces/beard'
import { withGlasses } from '@server/generator/faces/glasses'
import { withHair } from '@server/generator/faces/hair'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { Study, Wearer } from '@server/generator/faces/study'
import { meanColour } from '@server/generator/found'
import type { Refusal } from '@server/generator/hair/haircut'
import { cutHair, type HaircutName, noHaircut, whyNot } from '@server/generator/hair/haircuts'
import { type Cloth, dressed } from '@server/generator/people/cloth'
import { colourOf, type Garment, garmentOf } from '@server/generator/people/garment'
import type { Meant } from '@server/generator/people/shape'
import { brightness, hex, mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { fabrics, frames, hairLengths, hairShapes, orders, parts, patterns } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import { GenerationError, unknownWish } from '@server/jobs/generator'
import { clamp } from '@/platform/numbers'

/** "Shorter" is the longest cut that changes something. */
const shorter = ['shoulder-length', 'long-bob', 'classic-bob', 'french-bob'] as const
const cutsFor = { short: shorter.slice(2), shorter } as const

/** The cuts that do what a wish asks for, the best one first. */
export function haircutsIn(wish: Wish): readonly HaircutName[] {
  const length = wish.find<string>(hairLengths)
  const shape = wish.find(hairShapes)
  const cut = length ?? shape
  // Hair can be laid in one new shape at a time.
  if (length && shape) wish.unmet(...hairShapes[shape].split(' '))
  return cut ? (cutsFor[cut as 'short'] ?? [cut as HaircutName]) : []
}

/** Under a hat, or on a bald head, nothing would change. */
export async function showsHair(person: KnownPerson): Promise<boolean> {
  const { hair } = await person.looseParts()
  return hair.reduce((sum, value) => sum + value, 0) >= person.face.size ** 2 * 0.12
}

/** From black to blonde, as hair grows. */
const hairTones = ['#1b1413', '#3f2a1d', '#6f482d', '#a87a4e', '#dcbb8c'].map(hex)

/** "Darker" and "lighter" go on from the colour that hair has. */
function nextTone(wish: Wish, own: () => Colour): Colour | undefined {
  const steps = wish.has(...orders.darker) ? -2 : wish.has(...orders.brighter) ? 1 : 0
  if (!steps) return undefined
  const light = brightness(own())
  const away = hairTones.map((tone) => Math.abs(brightness(tone) - light))
  return hairTones[clamp(away.indexOf(Math.min(...away)) + steps, 0, hairTones.length - 1)]
}

/** Cloth that is black already gets no darker. */
const blackCloth = 0.13

/** The same for clothes, whatever their colour. */
export function nextShade(wish: Wish, own: Colour): Colour | undefined {
  const isDarker = wish.has(...orders.darker)
  if (!isDarker && !wish.has(...orders.brighter)) return undefined
  if (isDarker && brightness(own) < blackCloth) throw unknownWish(wish.meant())
  return mixed(own, hex(isDarker ? '#120f10' : '#f6f1ea'), 0.5)
}

export const noHair = () => new GenerationError(422, 'no_hair', 'Hardly any hair can be seen in this photo.')

export async function hairByWords(person: KnownPerson, wish: Wish): Promise<Edited> {
  const { study } = person
  if (!(await showsHair(person))) throw noHair()
  const { hair } = await person.looseParts()
  const [colour = nextTone(wish, () => meanColour(study.picture, hair)), ends] = wish.colours
  const hasEnds = wish.has('ombre', 'balayage', 'ends', 'tips', 'dip')
  const cuts = haircutsIn(wish)
  // Who wants none, or a fringe, is not served with more of it.
  if (!cuts.length && !colour && wish.has('bald', 'buzz', 'shaved', ...orders.fringe)) throw unknownWish(wish.meant())
  wish.unmet(...orders.cut)
  wish.all(parts)
  let picture = colour ? await withHair(person, colour, hasEnds ? (ends ?? hex('#d9bc90')) : undefined) : study.picture
  let refusal: Refusal | null = null
  let done = colour !== undefined
  for (const cut of cuts.length || colour ? cuts : (['blowout'] as const)) {
    refusal = await whyNot(person, cut)
    if (refusal) continue
    picture = await cutHair(person, cut, picture)
    done = true
    break
  }
  if (refusal && !done) throw noHaircut(refusal)
  if (refusal && refusal !== 'same')
    for (const words of Object.values({ ...hairLengths, ...hairShapes })) wish.unmet(...words.split(' '))
  // Full and smooth hair is what somebody wants who calls it messy.
  const isTidied = wish.has('messy', 'tidy', 'neat', 'comb', 'brush', 'frizzy')
  return { picture, missing: cuts.length || colour || isTidied ? wish.missing() : wish.meant() }
}

export async function glassesByWords(person: KnownPerson, wish: Wish): Promise<Picture> {
  const frame = wish.find(frames) ?? 'square'
  const sun =
    wish.has('sunglasses', 'sun', 'dark', 'shades', 'mirrored', 'tinted') || frame === 'aviator' || frame === 'sport'
  const [colour, lens] = wish.colours
  const usual = {
    round: '#b58f3c',
    aviator: '#c9a24a',
    square: '#1d1d20',
    cat: '#7c2636',
    heart: '#d8305c',
    sport: '#22262c',
  }[frame]
  const glasses = {
    frame,
    colour: colour ?? hex(usual),
    lens: sun ? (lens ?? hex(frame === 'heart' ? '#7a1238' : '#1b1d22')) : null,
  }
  return withGlasses(person.study, person.face, await person.parts(), glasses)
}

export async function beardByWords(person: KnownPerson, beard: Beard, seed: number, colour?: Colour): Promise<Picture> {
  return withBeard(person, beard, seed, colour)
}

/** Cloth and pattern that a wish names; its words stand for nothing else then. */
export const clothIn = (wish: Wish): Partial<Cloth> => ({ fabric: wish.spend(fabrics), pattern: wish.spend(patterns) })

/** Clothes keep their colour, but denim is blue, leather black, and a checked shirt no tablecloth. */
export function usualColour(picture: Picture, garment: Garment, { fabric, pattern }: Partial<Cloth>): Colour {
  if (fabric === 'denim') return hex('#4a6fa0')
  if (fabric === 'leather') return hex('#262224')
  const own = colourOf(picture, garment)
  return pattern === 'checks' && Math.max(...own) - Math.min(...own) < 0.15 ? hex('#a32a2c') : own
}

/** "His jacket" is not the shirt below it. */
export function layerIn(wish: Wish): Meant['layer'] {
  if (wish.has('jacket', 'coat', 'blazer', 'suit', 'cardigan')) return 'outer'
  return wish.has('shirt', 't-shirt', 'tshirt', 'tee', 'blouse') ? 'inner' : undefined
}

export const noClothes = () => new GenerationError(422, 'no_clothes', 'Hardly any clothes can be seen in this photo.')

/** The clothes in the photo in other colours, cloth and patterns; they keep their cut. */
export async function clothesByWords(study: Study, face: Wearer, wish: Wish): Promise<Edited> {
  const cloth = clothIn(wish)
  const [colour, second] = wish.colours
  if (!colour && !cloth.fabric && !cloth.pattern) throw unknownWish(wish.meant())
  const garment = await garmentOf(study, face, { layer: layerIn(wish) })
  if (!garment) throw noClothes()
  const picture = await dressed(study.picture, garment, {
    ...cloth,
    colour: colour ?? usualColour(study.picture, garment, cloth),
    second,
  })
  wish.all(parts)
  return { picture, missing: wish.missing() }
}
