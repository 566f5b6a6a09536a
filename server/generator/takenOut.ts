import { smallCopy, wholly } from '@server/generator/found'
import { sessions } from '@server/generator/models/sessions'
import { type Picture, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, merged } from '@server/generator/pixels/values'
import { standingBeside } from '@server/generator/repair/beside'
import { believed, notBehind, takenAway } from '@server/generator/repair/inpaint'
import { allOf } from '@server/generator/wholeThing'
import { kindsOf } from '@server/generator/words/meaning/things'
import type { Box } from '@/engine/vision/seen'
import { likenessAt } from '@/engine/vision/trained/naming'
import { boxOf, mainPieces } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** The first kinds of the naming network are animals. */
const isAnimal = (kind: number) => kind < 398
/** From dogs to cats, and from rabbits to mice. */
const isWhiskered = (kind: number) => (kind > 150 && kind < 294) || (kind > 329 && kind < 339)
const onLegs = /(chair|table|desk|bed|bench|sofa|couch|tripod|piano)$/
const onPole = /(lamp|lantern|light|sign|parasol|umbrella|microphone)$/
const served = /(cup|mug|coffee|tea|espresso|cappuccino|bowl)$/
const long = /(spoon|fork|knife|pen|pencil|brush|stick|straw|ladle|cable|rope|cue|paddle|oar)$/

/** A thing is still there when its place shows one so surely, and nearly as surely as before. */
const [surely, asBefore] = [0.5, 0.7]
/** So far around it its light and shade lie on the ground, in shares of its size. */
const touch = 0.025
/** Bays in its outline that are no wider than twice this belong to it. */
const bay = 0.08
/** What is still seen there is a rest of it when so much of that lies on its place; else it is a neighbour that looks like it. */
const mostlyThere = 0.5

/**
 * A photo without what was found of a thing. Where its place still shows one, `findAgain` looks for what was left of it; what can
 * not be taken away is refused. `people` are there beside it.
 */
export async function takenOut(
  picture: Picture,
  thing: Values,
  people: Values,
  names: readonly string[],
  findAgain: (picture: Picture) => Promise<Values | null>,
): Promise<Picture> {
  const kinds = new Set(names.flatMap((name) => [...kindsOf(name)]))
  const first = await without(picture, thing, people, names, kinds)
  const before = await likenessOn(picture, thing, kinds)
  const isGone = async (after: Picture) => {
    const like = before > surely ? await likenessOn(after, thing, kinds) : 0
    return like < surely || like < asBefore * before
  }
  if (await isGone(first)) return first
  const left = await findAgain(first)
  if (left && !liesOn(left, thing)) return first
  const second = left ? await without(picture, merged(thing, left), people, names, kinds) : first
  return believed({ picture: second, doubt: left && (await isGone(second)) ? 0 : Infinity })
}

async function without(
  picture: Picture,
  thing: Values,
  people: Values,
  names: readonly string[],
  kinds: ReadonlySet<number>,
): Promise<Picture> {
  const { width, height } = picture
  // What is left of a thing that passed for somebody is none of them.
  const left = people.map((value, at) => (thing[at]! > 0.2 ? 0 : value))
  const main = mainPieces(
    Uint8Array.from(left, (value) => (value > 0.5 ? 1 : 0)),
    width,
    height,
  )
  const staying = left.map((value, at) => (main[at] ? value : 0))
  const isNamed = (words: RegExp) => names.some((name) => words.test(name))
  const all = [...kinds]
  const stands = all.some(isAnimal) ? 'feet' : isNamed(onLegs) ? 'legs' : isNamed(onPole) ? 'pole' : undefined
  const whole = await allOf(picture, thing, {
    ...{ whiskers: all.some(isWhiskered), stands },
    ...{ isLong: isNamed(long), isServed: isNamed(served) },
  })
  const bare = wholly(whole, width, height)
  // Right beside a thing the ground is darker, or has its colour.
  const near = blurred(bare, width, height, Math.max(1, touch * Math.sqrt(sumOf(bare))))
  // What lies between antlers and a back is an ear.
  const around = blurred(bare, width, height, Math.max(1, bay * Math.sqrt(sumOf(bare))))
  const others = notBehind(staying, bare, width, height)
  const hole = near.map((value, at) => ((value > 0.1 || around[at]! > 0.45) && others[at]! < 0.5 ? 1 : 0))
  const avoid = merged(others, await standingBeside(picture, hole))
  return believed(await takenAway(picture, hole, { staying, avoid }))
}

function placeOf(thing: Values, width: number): Box | null {
  const places: number[] = []
  for (let at = 0; at < thing.length; at++) if (thing[at]! > 0.5) places.push(at)
  return places.length ? boxOf(places, width) : null
}

const liesOn = (left: Values, thing: Values): boolean =>
  sumOf(left.map((value, at) => Math.min(value, thing[at]!))) > mostlyThere * sumOf(left)

/** How surely the place of a thing shows one of the kinds. */
async function likenessOn(picture: Picture, thing: Values, kinds: ReadonlySet<number>): Promise<number> {
  if (!kinds.size) return 0
  const small = await smallCopy(picture)
  const place = placeOf(thing, picture.width)
  if (!place) return 0
  const { x, y, width, height } = place
  const scale = small.width / picture.width
  const box = { x: x * scale, y: y * scale, width: width * scale, height: height * scale }
  return likenessAt(toPixels(small), box, kinds, sessions)
}
