import { thingsAlone } from '@/engine/vision/fill/alone'
import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { closestGlance, glancesAt, shapesCloseBy, shapeUnder, warmest } from '@/engine/vision/trained/glances'
import { likenessOf, type View } from '@/engine/vision/trained/naming'
import { filledHoles, piecesOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import {
  boxAround,
  common,
  everywhere,
  isMeasured,
  isSame,
  joined,
  leastWorth,
  likeness,
  middles,
  type Place,
  type Shape,
  shapesIn,
  shared,
} from '@/engine/vision/trained/shapes'
import { answerSizeOf, answersTo, pieceUnder, type SeenPicture, worthOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** A thing that is less clear than this is looked at from close by, too. */
const clearly = 0.3
/** It is still the one when together with what was seen there at first sight it is so clear, and that was nearly the clearest. */
const [warm, nearlyWarmest] = [0.42, 0.5]
/** What a part of the picture shows so surely is there, even if no outline looks like it. */
const unmistakable = 0.75
/** Of several the further ones may be much less clear. */
const furtherOnes = 0.2
/** What stands out is taken for the thing that was not found, unless it surely is something else, or half the picture. */
const surely = 0.4
const mostOfAll = 0.4
const mostRunOut = 0.8
/** From this share of somebody on a shape is no thing. */
const mostlySomebody = 0.5
const mostInHands = 0.12
/** Each of a group takes up so much of it. */
const leastMember = 0.15
/** So much around a part of a thing shows the others. */
const around = 0.4
/** Below this a thing is called something else. The more kinds are looked for, the likelier one of them is met by chance. */
const leastLike = (kinds: number): number => 0.08 + 0.3 * Math.sqrt(kinds / 1000)
/** Beside the clearest one of its kind, each further one has to be at least so clear. */
const leastBeside = 0.5
/** So much of the smaller of two shapes may lie in the other one, when they are two things. */
export const mostShared = 0.3
/** The only thing before a sky may be seen from afar, or from its back. */
const leastAlone = 0.07
const mostThings = 12
/** So many readings of one thing are compared. */
const mostReadings = 16
/** The best reading may lack a part, which one that is nearly as good has: a little larger, or it holds other things, too. */
const nearlyBest = 0.75
/** How much a smaller reading counts for being small. */
const spare = 0.15
const mostGrown = 1.6
/** What holds the best reading is all of the thing when it is no more times as large, and alone nearly as clear. */
const [mostMore, asMuch] = [2.8, 0.7]
/** Two shapes that share so much are one thing, seen by two networks. */
const mostlySame = 0.65
/** What is more times as large as the clearest reading is the place that a thing stands in. */
const muchLarger = 8
/** What holds together with a thing adds less than this to it, and shows so much of it. */
const mostHeld = 1.3
const leastHeld = 0.85
/** So many taps across and down lie on a thing when it is asked for as a whole. */
const closerTaps = 3
/** All of it is looked for in a square so many times as large as the clearest part. */
const roomForAll = 1.5

export interface NamedThing extends Shape {
  /** From 0 to 1: how surely it is what was looked for. */
  like: number
}

/** A part of the picture that may be all of a thing, or some of it. */
interface Reading extends NamedThing {
  /** How surely it is what was looked for without anything around it. */
  alone: number
}

/**
 * All things of some kinds in a picture, the clearest first, in the size of the tap model's answers. `subject` is what
 * stands out in the picture, often a whole thing where taps find its parts, and `people` who is in it; both from 0 to 1 in
 * the same size. Whoever knows that there are several gets each on its own, and whoever wants a single one the most obvious.
 */
export async function thingsNamed(
  picture: Pixels,
  seenPicture: SeenPicture,
  subject: Float32Array,
  people: Float32Array,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
  wanted: 'all' | 'several' | 'one' = 'all',
): Promise<NamedThing[]> {
  const areSeveral = wanted === 'several'

  const { width, height } = answerSizeOf(seenPicture)
  const look = (views: View[]) => likenessOf(picture, width, height, views, kinds, sessions)
  const view = (shape: Shape, shows: View['shows']): View => ({ shape, shows, box: boxAround(shape.inside, width) })
  const everybody = sumOf(people)
  // What people hold, or what stands before them, is small beside them.
  const shareOfPeople = ({ inside, area }: Shape) =>
    area > mostInHands * everybody ? people.reduce((sum, value, at) => sum + value * inside[at]!, 0) / area : 0
  const isSomebody = (shape: Shape) => shareOfPeople(shape) > mostlySomebody
  const named = async (all: Shape[], least = leastLike(kinds.size)): Promise<Reading[]> => {
    const shapes = all.filter((shape) => !isSomebody(shape))
    const among = await look(shapes.map((shape) => view(shape, 'all')))
    // Only what could be it is looked at on its own.
    const likely = shapes.flatMap((shape, index) => (among[index]! > least / 2 ? { shape, among: among[index]! } : []))
    const alone = await look(likely.map(({ shape }) => view(shape, 'thing')))
    const both = likely.map(({ shape, among }, index) => ({
      ...shape,
      // A laptop with whoever sits behind it is a laptop, too.
      like: Math.sqrt(among * alone[index]!) * (stands(shape) ? 1 : 1 - shareOfPeople(shape)),
      alone: alone[index]!,
    }))
    return both.filter(({ like }) => like > least).sort((one, other) => other.like - one.like)
  }
  /** A thing is one for sure when it is clear by itself, or lies where the picture showed one at first sight. */
  const isSure = (thing: NamedThing) => {
    const box = boxAround(thing.inside, width)
    const scale = picture.width / width
    const [x, y] = [(box.x + box.width / 2) * scale, (box.y + box.height / 2) * scale]
    const warmth = (isNear: boolean) =>
      glances.reduce((most, glance) => {
        const [across, down] = [glance.x + glance.width / 2, glance.y + glance.height / 2]
        const holds = Math.abs(x - across) < glance.width / 2 && Math.abs(y - down) < glance.height / 2
        const isOnIt = Math.abs(x - across) < (box.width * scale) / 2 && Math.abs(y - down) < (box.height * scale) / 2
        return holds || isOnIt || !isNear ? Math.max(most, glance.like) : most
      }, 0)
    const near = warmth(true)
    return (
      near > (wanted === 'all' ? furtherOnes : nearlyWarmest) * warmth(false) &&
      (thing.like > clearly || thing.like + near > warm)
    )
  }
  const stands = (shape: Shape) => standing.some((one) => isSame(one, shape))
  /** All of a thing: without it nothing of its kind is left. */
  const whole = async (first: Reading, others: Reading[]) => {
    const close = await shapesCloseBy(picture, placeOf(first), width, height, sessions)
    const more = await named(close, leastLike(kinds.size) / 2)
    const near = [...others, ...more.filter((one) => !areSeveral || !isGroup(one, all))]
      .filter((other) => shared(first, other) > 0.5 && other.area < muchLarger * first.area)
      .sort((one, other) => other.like * other.worth - one.like * one.worth)
    const readings = near
      .filter((one, at) => !near.slice(0, at).some((other) => isSame(one, other)))
      .slice(0, mostReadings)
    const left = await look(
      readings.map((shape) => ({ shape, shows: 'rest', box: grown(boxAround(shape.inside, width), around) })),
    )
    // A drum on a cushion is as clear as the drum alone, which is smaller.
    const values = readings.map(
      (one, index) => (one.like ** 2 * (1 - left[index]!) * one.worth * closed(one, width)) / one.area ** spare,
    )
    const best = readings[values.indexOf(Math.max(...values))]!
    const isNearlyBest = (one: Reading) => values[readings.indexOf(one)]! >= Math.max(...values) * nearlyBest
    // The leaves of a plant are the clearest part of it, but alone the pot tells as much.
    const isAllOfIt = (one: Reading) =>
      !stands(best) &&
      common(one, best) > leastHeld * best.area &&
      one.area < mostMore * best.area &&
      one.alone > asMuch * best.alone &&
      atBorder(one, width) <= atBorder(best, width)
    const larger = readings
      .filter((one) => isAllOfIt(one) || (isNearlyBest(one) && (one.area < mostGrown * best.area || stands(one))))
      .reduce((one, other) => (other.area > one.area ? other : one), best)
    // What stands out has its thin legs, too.
    const same = standing.find((one) => likeness(larger, one) > mostlySame)
    return heldTogether(same ? joined(larger, same) : larger)
  }
  /** The square around a thing, with room for what was missed of it, in pixels of the picture. */
  const placeOf = ({ inside }: Shape) => {
    const box = boxAround(inside, width)
    const side = (Math.max(box.width, box.height) * roomForAll * picture.width) / width
    const middle = (from: number, length: number) => ((from + length / 2) * picture.width) / width
    return {
      ...{ x: middle(box.x, box.width) - side / 2, y: middle(box.y, box.height) - side / 2 },
      ...{ width: side, height: side },
    }
  }
  /** Tapped in several places at once a thing keeps what a single tap loses, such as the handlebars of a motorcycle. */
  const heldTogether = async (thing: NamedThing) => {
    const points = placesOn(thing, seenPicture).map((place) => ({ ...place, inside: true }))
    if (points.length < 2) return thing
    const readings = (await answersTo(seenPicture, points, sessions)).map((reading): Shape => {
      const inside = pieceUnder(reading, seenPicture, points)
      return { inside, area: sumOf(inside), worth: worthOf(reading) }
    })
    const whole = readings
      .filter((one) => one.worth > leastWorth && one.area > thing.area && one.area < mostHeld * thing.area)
      .filter((one) => common(one, thing) > leastHeld * thing.area && !isSomebody(joined(one, thing)))
      .sort((one, other) => other.worth - one.worth)[0]
    return whole ? joined(thing, whole) : thing
  }

  const standing = shapesOf(subject, width, height).filter((shape) => !isSomebody(shape))
  const glances = kinds.size ? await glancesAt(picture, kinds, sessions) : []
  const scale = seenPicture.width / picture.width
  const places = everywhere(seenPicture).map(({ x, y }) => ({ x: x / scale, y: y / scale }))
  const hot = glances.length ? warmest(places, glances) : []
  const taps = hot.map(({ x, y }) => ({ x: x * scale, y: y * scale }))
  const shapes = await shapesIn(seenPicture, sessions, taps)
  let tapped = await named([...shapes, ...standing])
  if (glances.length && !(tapped[0] && tapped[0].like > clearly)) {
    const closest = await closestGlance(picture, glances, kinds, sessions)
    glances.push(closest)
    const near = await shapesCloseBy(picture, closest, width, height, sessions)
    tapped = [...tapped, ...(await named(near))].sort((one, other) => other.like - one.like)
    if (!tapped.length && closest.like > unmistakable) {
      const free = [...shapes, ...near].filter((shape) => !isSomebody(shape))
      const shown = shapeUnder(glances, free, width, picture.width / width)
      if (shown) tapped.push({ ...shown, like: closest.like, alone: closest.like })
    }
  }
  // Taps miss what is thin, but beside a chair its legs would pass for one.
  const all = tapped.length || !kinds.size ? tapped : await named(shapesAlone(picture, width, height), leastAlone)
  let rest = areSeveral ? all.filter((one) => !isGroup(one, all)) : all
  if (wanted === 'one')
    rest = [...rest].sort(
      (one, other) => obviousness(other) * closed(other, width) - obviousness(one) * closed(one, width),
    )
  const found: NamedThing[] = []
  while (
    rest.length &&
    found.length < (wanted === 'one' ? 1 : mostThings) &&
    rest[0]!.like > leastBeside * (found[0]?.like ?? 0)
  ) {
    const first = rest[0]!
    const thing = await whole(first, rest)
    if (!found.some((other) => shared(thing, other) > mostShared || surrounds(thing, other, width))) found.push(thing)
    rest = rest.filter((other) => other !== first && shared(thing, other) < mostShared)
  }
  if (kinds.size) return found.filter(isSure)
  const [main, ...others] = standing.filter(({ area }) => area > mostOfAll * mostOfAll * sumOf(subject))
  if (!main || others.length || main.area > mostOfAll * main.inside.length) return []
  if (runsOut(main, width) > mostRunOut) return []
  const [sure] = await likenessOf(picture, width, height, [view(main, 'all')], null, sessions)
  return sure! < surely ? [{ ...main, like: 0 }] : []
}

/** Nobody overlooks what is clear and large. */
export const obviousness = ({ like, area }: NamedThing): number => like ** 2 * area ** 0.25

/** How much of a shape meets the sides of the picture and its top, in shares of its size: trees and walls go on beyond them. */
function runsOut({ inside, area }: Shape, width: number): number {
  let sum = 0
  for (let at = 0; at < inside.length; at++)
    if (at < width || at % width === 0 || at % width === width - 1) sum += inside[at]!
  return sum / Math.sqrt(area)
}

/** In how many places a shape meets the sides of the picture: a table goes on beyond them, and the cup on it does not. */
function atBorder({ inside }: Shape, width: number): number {
  let count = 0
  for (let at = 0; at < inside.length; at++) {
    const isSide = at < width || at >= inside.length - width || at % width === 0 || at % width === width - 1
    if (isSide) count += inside[at]!
  }
  return count
}

/** From 0 to 1: ground and walls run along the sides of the picture, things end before them or are cut once. */
const closed = (shape: Shape, width: number): number =>
  1 / (1 + Math.max(0, atBorder(shape, width) / Math.sqrt(shape.area) - 1))

/** The ground around a dog has a hole that looks like one. */
function surrounds(one: Shape, other: Shape, width: number): boolean {
  const [outer, inner] = [boxAround(one.inside, width), boxAround(other.inside, width)]
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  )
}

/** Two that lie apart in one shape, and are as clear as it is. */
function isGroup(one: NamedThing, all: readonly NamedThing[]): boolean {
  const members = all.filter(
    (other) =>
      other.area > leastMember * one.area &&
      other.area < one.area * 0.7 &&
      other.like > one.like * 0.7 &&
      shared(one, other) > 0.8,
  )
  return members.some((member) => members.some((other) => shared(member, other) < 0.1))
}

function closer(box: Box, seenPicture: SeenPicture): Place[] {
  const scale = seenPicture.width / answerSizeOf(seenPicture).width
  const columns = middles(box.x * scale, box.width * scale, closerTaps)
  return middles(box.y * scale, box.height * scale, closerTaps).flatMap((y) => columns.map((x) => ({ x, y })))
}

/** Places spread over a thing, none of them at its edge. */
function placesOn({ inside }: Shape, seenPicture: SeenPicture): Place[] {
  const { width, height } = answerSizeOf(seenPicture)
  const deep = windowMeans(Float32Array.from(inside), width, height, 2)
  const scale = seenPicture.width / width
  return closer(boxAround(inside, width), seenPicture).filter(
    ({ x, y }) => deep[Math.floor(y / scale) * width + Math.floor(x / scale)]! > 0.99,
  )
}

function shapesOf(subject: Float32Array, width: number, height: number): Shape[] {
  const shown = Uint8Array.from(subject, (value) => (value > 0.5 ? 1 : 0))
  return piecesOf(shown, width, height)
    .filter(({ length }) => isMeasured(length, shown.length))
    .map((places) => {
      const inside = new Uint8Array(shown.length)
      for (const at of places) inside[at] = 1
      return { inside, area: places.length, worth: 1 }
    })
}

/** What stands alone before a sky or a wall, such as a street lamp; looked for in twice the size, since poles are thin. */
function shapesAlone(picture: Pixels, width: number, height: number): Shape[] {
  const [across, down] = [2 * width, 2 * height]
  const { data } = resized(picture, across, down)
  const known = new Uint8Array(across * down).fill(1)
  const colours = Float32Array.from({ length: known.length * 3 }, (_, at) => data[Math.floor(at / 3) * 4 + (at % 3)]!)
  const scene = { width: across, height: down, colours, known, wanted: new Uint8Array(known.length) }
  return thingsAlone(scene)
    .map((piece): Shape => {
      const outline = new Uint8Array(width * height)
      for (const at of piece) outline[(Math.floor(at / across) >> 1) * width + ((at % across) >> 1)] = 1
      // Of a sign its red rim may be all that stands out.
      const inside = filledHoles(outline, width, height, 2 * piece.length)
      return { inside, area: sumOf(inside), worth: 1 }
    })
    .filter(({ area, inside }) => isMeasured(area, inside.length))
}

const grown = ({ x, y, width, height }: Box, by: number): Box => ({
  ...{ x: x - (width * by) / 2, y: y - (height * by) / 2 },
  ...{ width: width * (1 + by), height: height * (1 + by) },
})
