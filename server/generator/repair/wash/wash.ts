import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, guided, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { type Likely, likeliest, likelyColoursOf, shareOfSkin } from '@server/generator/repair/wash/likelyColours'
import { trueSurfaces } from '@server/generator/repair/wash/surfaces'
import { type Apart, thingsApart } from '@server/generator/repair/wash/thingsApart'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** How far red and blue stand off the light, on a coarse grid. */
export interface Tones {
  width: number
  height: number
  red: Values
  blue: Values
}

export interface Wash extends Tones {
  /** How much each place looks like skin. */
  skin: Values
}

const boost = 1.15
/** So much of what the whole picture has in common is taken away: guesses add up to a tint that real light never has. */
const evened = 0.35

/** Surfaces lose their colour in deep shade and in glaring light. */
const roomFor = (light: number) => Math.min(1, light / 0.42, (1 - light) / 0.3) ** 0.85

/** A likely colour for everything that a grey picture shows, one thing in one colour. It is coarse still. */
export const washOf = async (grey: Picture, person: Values): Promise<Wash> =>
  washFrom(await likelyColoursOf(grey), await thingsApart(grey), grey, person)

export function washFrom(likely: Likely, { width, height, things }: Apart, grey: Picture, person: Values): Wash {
  const logs = likely.colours.map((plane) => stretchedValues(plane, likely.width, likely.height, width, height))
  const small = (values: Values) => reducedValues(values, grey.width, grey.height, width, height)
  const room = small(grey.red).map(roomFor)
  const wash = byPlace(logs, room, width, height)
  for (const thing of things) colourThing(wash, thing, logs, room)
  trueSurfaces(wash, things, grey)
  const free = freeOf(small(person), wash.skin, width, height)
  for (const plane of [wash.red, wash.blue]) evenOut(behindPeople(plane, free, width, height))
  withoutPink(wash)
  withoutSkin(wash, small(person))
  return wash
}

function byPlace(logs: Values[], room: Values, width: number, height: number): Wash {
  const [red, blue, skin] = [0, 1, 2].map(() => new Float32Array(room.length)) as [Values, Values, Values]
  const own = new Float32Array(logs.length)
  for (let at = 0; at < room.length; at++) {
    for (let index = 0; index < logs.length; index++) own[index] = logs[index]![at]!
    const [r, b] = likeliest(own)
    red[at] = r / Math.max(0.25, room[at]!)
    blue[at] = b / Math.max(0.25, room[at]!)
    skin[at] = shareOfSkin(own)
  }
  return { width, height, red, blue, skin }
}

/** All places of a thing vote on its colour; an arm or a shirt is skin or not as a whole. */
function colourThing({ red, blue, skin }: Wash, thing: Values, logs: Values[], room: Values): void {
  const places: number[] = []
  for (let at = 0; at < thing.length; at++) if (thing[at]! > 0.5) places.push(at)
  if (!places.length) return
  const mean = (values: Values) => places.reduce((sum, at) => sum + values[at]!, 0) / places.length
  const by = Math.max(0.3, mean(room))
  const [r, b] = likeliest(logs.map(mean)).map((value) => value / by) as [number, number]
  const isSmall = places.length < thing.length * 0.15
  const skinHere = isSmall ? mean(skin) : 0
  for (let at = 0; at < thing.length; at++) {
    const share = thing[at]! * 0.75
    red[at]! += (r - red[at]!) * share
    blue[at]! += (b - blue[at]!) * share
    if (isSmall) skin[at]! += (skinHere - skin[at]!) * thing[at]! * 0.8
  }
}

const spreadOf = (width: number, height: number): number => Math.max(width, height) * 0.03

/**
 * Where the colours are the background's own, from 0 to 1. The network's cells are coarse: skin would glow around heads, and
 * a piece of sky between loose hair pass for some.
 */
function freeOf(person: Values, skin: Values, width: number, height: number): Values {
  const spread = spreadOf(width, height)
  const [close, near] = [0.6, 3].map((reach) => blurred(person, width, height, spread * reach)) as [Values, Values]
  return close.map((value, at) => {
    const isGlow = smoothStep(near[at]!, 0.01, 0.06) * smoothStep(skin[at]!, 0.25, 0.5)
    return smoothStep(value, 0.12, 0.02) * (1 - isGlow)
  })
}

/** Elsewhere the colours of the background go on. */
function behindPeople(plane: Values, free: Values, width: number, height: number): Values {
  const spread = spreadOf(width, height)
  const around = (values: Values) => {
    const [near, far] = [blurred(values, width, height, spread), blurred(values, width, height, spread * 4)]
    return near.map((value, at) => value + far[at]! * 0.02)
  }
  const [colour, share] = [around(product(plane, free)), around(free)]
  for (let at = 0; at < plane.length; at++)
    plane[at]! += (colour[at]! / (share[at]! + 1e-5) - plane[at]!) * (1 - free[at]!)
  return plane
}

function evenOut(plane: Values): void {
  const usual = (sumOf(plane) / plane.length) * evened
  for (let at = 0; at < plane.length; at++) plane[at]! -= usual
}

/** Hardly anything around people is purple or pink: neutral things turn into that when the common tint goes, and wood. */
function withoutPink({ red, blue }: Tones): void {
  for (let at = 0; at < red.length; at++) {
    const warm = Math.max(0, red[at]!)
    // What is surely red stays red.
    const pink = clamp(blue[at]! + 0.9 * warm, 0, 1.9 * warm) * smoothStep(warm, 0.2, 0.1)
    red[at]! -= pink * 0.5
    blue[at]! -= pink * 0.8
  }
}

/** Close to a large face leaves and walls pass for skin: what belongs to nobody stays pale there. */
function withoutSkin({ red, blue, skin }: Wash, person: Values): void {
  const isPortrait = smoothStep(sumOf(person) / person.length, 0.15, 0.35)
  for (let at = 0; at < red.length; at++) {
    const pale = 1 - 0.75 * isPortrait * (1 - person[at]!) * smoothStep(skin[at]!, 0.2, 0.4)
    red[at]! *= pale
    blue[at]! *= pale
  }
}

/** In the size of the picture; colours end where its own shapes do. */
export function onEdges(coarse: Tones, { red: light, width, height }: Picture): Pick<Tones, 'red' | 'blue'> {
  const reach = Math.max(2, Math.max(width, height) * 0.012)
  const fine = (plane: Values) =>
    guided(stretchedValues(plane, coarse.width, coarse.height, width, height), light, width, height, reach, 0.06)
  const lit = (plane: Values) => fine(plane).map((value, at) => clamp(value * boost * roomFor(light[at]!), -0.35, 0.35))
  return { red: lit(coarse.red), blue: lit(coarse.blue) }
}
