import { boxAround } from '@server/generator/faces/seenParts'
import type { Study, Wearer } from '@server/generator/faces/study'
import { seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { type Worn, wornBy } from '@server/generator/people/worn'
import { cropped, cutValues, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { type Answer, answerSizeOf, answersTo, worthOf } from '@/engine/vision/trained/tapModel'
import { sumOf } from '@/platform/numbers'

/** One thing that several taps agree on. */
export interface Reading {
  inside: Uint8Array
  size: number
  worth: number
  /** Of its places that are known, how many show clothes. */
  cloth: number
  votes: number
}

/** What taps all over somebody's clothes found, on the coarse grid of the tap model. */
export interface TappedClothes {
  /** The part of the photo that was looked at. */
  box: Box
  part: Picture
  width: number
  height: number
  /** Places of the grid for a pixel of the photo, and for a face. */
  scale: number
  unit: number
  chin: { x: number; y: number }
  /** How much of each place is this person, and their clothes. */
  body: Values
  clothes: Values
  skin: Values
  hair: Values
  /** The clothes of everybody who is seen. */
  worn: Values
  readings: Reading[]
  taps: number
}

type Grid = Pick<TappedClothes, 'width' | 'height' | 'unit' | 'chin' | 'clothes'>

/** More taps find hardly more. */
const mostTaps = 40
/** So many show whether there is more than one garment, and so many are asked side by side. */
const enough = 16
const atOnce = 4
/** A look at so much of a photo is as good as one at all of it. */
const nearlyAll = 0.75
/** How many sizes of the face below the chin trousers and skirts begin. */
export const hip = 3.2
/** Between two taps, in sizes of the face. */
const distance = 0.3
/** How far clothes reach below the chin where a part of them is worth a tap, and beside it. */
const reach = { below: 4.8, beside: 2.2 }
/** How surely somebody is where only the tap model sees them. */
const onlyTapped = 0.5
/** Readings that have so much in common are one. */
const same = 0.8

/** Looks at one person only, so that the tap model sees the clothes in full detail, and taps them all over. */
export async function tappedClothes(
  study: Study,
  wearer: Wearer,
  person: Values,
  [beside, below]: readonly [number, number],
): Promise<TappedClothes> {
  const { picture } = study
  const worn = await wornBy(study, wearer)
  const near = boxAround(wearer, picture, beside, 0.9, below)
  // In a portrait nearly the same has been looked at already, when people were told apart.
  const isAll = Math.max(near.width, near.height) > Math.max(picture.width, picture.height) * nearlyAll
  const box = isAll ? { x: 0, y: 0, width: picture.width, height: picture.height } : near
  const part = isAll ? picture : cropped(picture, box.x, box.y, box.width, box.height)
  const look = await seenIn(part)
  const { width, height } = answerSizeOf(look)
  const scale = width / box.width
  const unit = wearer.size * scale
  const chin = { x: (wearer.chin.x - box.x) * scale, y: (wearer.chin.y - box.y) * scale }
  const ask = (at: readonly number[]) =>
    answersTo(
      look,
      at.map((place) => ({ x: (place % width) / scale, y: Math.floor(place / width) / scale, inside: true })),
      sessions,
    )
  const seenParts = [worn.clothes, worn.skin, worn.hair].map((values) => partOf(values, worn, box, width, height))
  const own = cutValues(person, picture.width, picture.height, box.x, box.y, box.width, box.height)
  const known = resized(own, box.width, box.height, width, height)
  const ours = (body: Values) => seenParts.map((values) => product(values, body)) as [Values, Values, Values]
  const tapped = { box, part, width, height, scale, unit, chin, clothes: ours(known)[0] }
  const places = placesOn(tapped)
  const readings: Reading[] = []
  let taps = 0
  while (taps < places.length && !(taps >= enough && isClear(readings, taps, tapped))) {
    const some = places.slice(taps, taps + atOnce)
    const answers = await Promise.all(some.map((place) => ask([place])))
    // The first answer is for questions of several points.
    for (const [index, place] of some.entries())
      for (const answer of answers[index]!.slice(1)) if (answer.values[place]! > 0) vote(readings, answer, tapped, 1)
    taps += some.length
  }
  // Clothes that go over into each other: one more question about all that covers the chest.
  const chest = [-0.75, 0, 0.75]
    .flatMap((right) => [0.8, 1.6, 2.2].map((down) => [chin.x + right * unit, chin.y + down * unit] as const))
    .filter(([x, y]) => x > 0 && y > 0 && x < width - 1 && y < height - 1)
    .map(([x, y]) => Math.round(y) * width + Math.round(x))
    .filter((at) => tapped.clothes[at]! > 0.8)
  if (chest.length > 1) vote(readings, (await ask(chest))[0]!, tapped, Math.ceil(taps * 0.12))
  const middle = Math.round((wearer.centre.y - box.y) * scale) * width + Math.round((wearer.centre.x - box.x) * scale)
  const isGroup = study.faces.length > 1
  const figure = bodyOf(known, tapped, readings, middle, isGroup)
  const body = isGroup ? figure : withSleeves(figure, seenParts[0]!, readings)
  const [clothes, skin, hair] = ours(body)
  for (const one of readings) {
    const [worn, bare, locks] = [clothes, skin, hair].map((values) =>
      values.reduce((sum, value, at) => sum + value * one.inside[at]!, 0),
    ) as [number, number, number]
    one.cloth = worn / (worn + bare + locks + 1e-6)
  }
  return { ...tapped, body, clothes, skin, hair, worn: seenParts[0]!, readings, taps }
}

/** A motley sleeve is easily cut along its stripes; but it is one thing, and all of it are clothes. */
function withSleeves(person: Values, worn: Values, readings: readonly Reading[]): Values {
  const hard = Uint8Array.from(person, (value) => (value > 0.5 ? 1 : 0))
  const cut = readings.filter(({ inside, size, worth }) => {
    if (worth < 0.85 || common(inside, hard) < size * 0.4) return false
    return worn.reduce((sum, value, at) => sum + value * inside[at]!, 0) > size * 0.7
  })
  return person.map((value, at) => (cut.some(({ inside }) => inside[at]) ? Math.max(value, 0.95) : value))
}

/** The tap model knows better what lies or stands before somebody, and where a dark sleeve ends; but not whose it is. */
function bodyOf(known: Values, grid: Grid, readings: readonly Reading[], middle: number, isGroup: boolean): Values {
  const hard = Uint8Array.from(known, (value) => (value > 0.5 ? 1 : 0))
  const all = sumOf(hard)
  const figures = readings.filter(({ inside, size, worth }) => {
    const both = inside[middle] && worth > 0.9 ? common(inside, hard) : 0
    return both > size * 0.6 && both > all * 0.5
  })
  const figure = figures.sort((one, other) => other.votes - one.votes)[0]
  if (!figure) return known
  // A sleeve behind a hand is easily left out of it, though not out of the shirt.
  const isWorn = ({ inside, size, worth, votes }: Reading) =>
    !inside[middle] && worth > 0.9 && votes > figure.votes * 0.5 && common(inside, figure.inside) > size * 0.8
  // Nothing is held before the shoulders: what is cut off there by hair is one of them.
  const isBefore = ({ inside, size, worth }: Reading) =>
    worth > 0.8 && common(inside, figure.inside) < size * 0.1 && lowness(inside, grid) > 1
  const [own, things] = [isWorn, isBefore].map((is) => {
    const some = readings.filter(is)
    return hard.map((_, at) => (some.some(({ inside }) => inside[at]) ? 1 : 0))
  }) as [Uint8Array, Uint8Array]
  for (let at = 0; at < own.length; at++) own[at]! |= figure.inside[at]!
  const { width, height, unit } = grid
  const [near, nearThings] = [own, things].map((one) => blurred(Float32Array.from(one), width, height, unit * 0.1))
  const left = own.map((value, at) => (value || things[at] || !hard[at] || grid.clothes[at]! < 0.6 ? 0 : 1))
  for (const piece of piecesOf(left, width, height)) {
    const beside = (values: Values) => piece.reduce((sum, at) => sum + values[at]!, 0)
    if (beside(near!) > beside(nearThings!) * 0.6) for (const at of piece) own[at] = 1
  }
  return known.map((value, at) => (own[at] ? (isGroup ? value : Math.max(value, onlyTapped)) : 0))
}

/** How far a shape lies below the chin on average, in sizes of the face. */
function lowness(inside: Uint8Array, { width, chin, unit }: Grid): number {
  let [sum, size] = [0, 1e-6]
  for (let at = 0; at < inside.length; at++) {
    if (!inside[at]) continue
    sum += Math.floor(at / width) - chin.y
    size++
  }
  return sum / size / unit
}

/** Whether nearly all taps meant the same thing: then there is only one garment, unless it may be a shirt with trousers. */
function isClear(readings: Reading[], taps: number, { width, unit, chin }: Grid): boolean {
  const clear = readings.find(({ cloth, votes, worth }) => cloth > 0.9 && worth > 0.8 && votes > taps * 0.85)
  return clear !== undefined && clear.inside.lastIndexOf(1) < (chin.y + hip * unit) * width
}

/** What `box` shows of a mask, in another size. */
function partOf(values: Values, worn: Worn, box: Box, width: number, height: number): Values {
  const scale = worn.width / worn.area.width
  const [left, top] = [(box.x - worn.area.x) * scale, (box.y - worn.area.y) * scale].map(Math.round)
  const [w, h] = [Math.round(box.width * scale), Math.round(box.height * scale)]
  const part = cutValues(values, worn.width, worn.height, left!, top!, w, h)
  return resized(part, w, h, width, height)
}

function resized(values: Values, fromWidth: number, fromHeight: number, width: number, height: number): Values {
  const [lower, higher] = [Math.min(fromWidth, width), Math.min(fromHeight, height)]
  return stretchedValues(reducedValues(values, fromWidth, fromHeight, lower, higher), lower, higher, width, height)
}

/** Where to tap: evenly over all clothes, and closer where little of them is seen. */
function placesOn({ width, height, unit, chin, clothes }: Grid): number[] {
  const isNear = (at: number) => {
    const [right, down] = [Math.abs((at % width) - chin.x), Math.floor(at / width) - chin.y]
    return clothes[at]! > 0.8 && down > 0 && down < unit * reach.below && right < unit * reach.beside
  }
  const near = sumOf(clothes.map((_, at) => (isNear(at) ? 1 : 0)))
  const step = Math.max(
    Math.min(unit * distance, Math.max(2.5, Math.sqrt(near / mostTaps))),
    Math.sqrt(near / mostTaps),
  )
  const places: number[] = []
  for (let y = chin.y + step / 2; y < height - 1; y += step)
    for (let x = (chin.x % step) + step / 2; x < width - 1; x += step) {
      const at = Math.round(y) * width + Math.round(x)
      if (y > 0 && isNear(at)) places.push(at)
    }
  // First a few everywhere.
  return [0, 1, 2, 3].flatMap((round) => places.filter((_, index) => index % 4 === round))
}

function vote(
  readings: Reading[],
  answer: Answer,
  { clothes, unit }: Pick<TappedClothes, 'clothes' | 'unit'>,
  votes: number,
): void {
  const inside = new Uint8Array(answer.values.length)
  const worth = worthOf(answer)
  let [size, cloth] = [0, 0]
  for (let at = 0; at < inside.length; at++) {
    if (answer.values[at]! <= 0) continue
    inside[at] = 1
    size++
    cloth += clothes[at]!
  }
  if (size < unit * unit * 0.04 || worth < 0.4) return
  const known = readings.find((one) => {
    const both = common(one.inside, inside)
    return both > (one.size + size - both) * same
  })
  if (!known) readings.push({ inside, size, worth, cloth: cloth / size, votes })
  else {
    known.votes += votes
    if (worth > known.worth) Object.assign(known, { inside, size, worth, cloth: cloth / size })
  }
}

/** How many places two shapes share. */
export function common(one: Uint8Array, other: Uint8Array): number {
  let both = 0
  for (let at = 0; at < one.length; at++) both += one[at]! & other[at]!
  return both
}
