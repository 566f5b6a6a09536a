import { thingsAlone } from '@/engine/vision/fill/alone'
import { resized } from '@/engine/vision/sampling'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { boxOf, filledHoles, piecesOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { answerSizeOf, answersTo, pieceUnder, type SeenPicture, worthOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** So many taps lie along the longer side of the picture. */
const taps = 13
/** So much of them are made, where the thing most likely is. */
const mostTapped = 0.45
/** How large the parts are that are looked at first, in shares of the shorter side, and how many lie along it. */
const looks = [
  { share: 0.55, count: 3 },
  { share: 0.3, count: 5 },
]
const leastWorth = 0.6
/** What stands out is taken for the thing that was not found, unless it surely is something else, or half the picture. */
const surely = 0.4
const mostOfAll = 0.4
const mostRunOut = 0.8
/** From this share of somebody on a shape is no thing. */
const mostlySomebody = 0.5
/** Each of a group takes up so much of it. */
const leastMember = 0.15
/** In shares of the picture. */
const [smallest, largest] = [0.0006, 0.75]
/** Two shapes are the same thing when they share so much of what both cover. */
const same = 0.8
/** The naming network looks at squares of so many pixels. */
const side = 224
/** Around a thing so much more is looked at, in shares of its size. */
const room = 0.15
/** So much around a part of a thing shows the others. */
const around = 0.4
const atOnce = 16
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
/** Two shapes that share so much are one thing, seen by two networks. */
const mostlySame = 0.65
/** What is more times as large as the clearest reading is the place that a thing stands in. */
const muchLarger = 8
/** What holds together with a thing adds less than this to it, and shows so much of it. */
const mostHeld = 1.3
const leastHeld = 0.85
/** Once it is known where a thing is, so many taps across and down look for all of it. */
const closerTaps = 3

export interface Shape {
  inside: Uint8Array
  area: number
  worth: number
}

export interface NamedThing extends Shape {
  /** From 0 to 1: how surely it is what was looked for. */
  like: number
}

/**
 * All things of some kinds in a picture, the clearest first, in the size of the tap model's answers. `subject` is what
 * stands out in the picture, often a whole thing where taps find its parts, and `people` who is in it; both from 0 to 1 in
 * the same size. Whoever knows that there are several gets each on its own.
 */
export async function thingsNamed(
  picture: Pixels,
  seenPicture: SeenPicture,
  subject: Float32Array,
  people: Float32Array,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
  areSeveral = false,
): Promise<NamedThing[]> {
  const { width, height } = answerSizeOf(seenPicture)
  const look = (views: View[]) => likenessOf(picture, width, height, views, kinds, sessions)
  const view = (shape: Shape, shows: View['shows']): View => ({ shape, shows, box: boxAround(shape.inside, width) })
  const isSomebody = ({ inside, area }: Shape) =>
    people.reduce((sum, value, at) => sum + value * inside[at]!, 0) > mostlySomebody * area
  const named = async (all: Shape[], least = leastLike(kinds.size)): Promise<NamedThing[]> => {
    const shapes = all.filter((shape) => !isSomebody(shape))
    const among = await look(shapes.map((shape) => view(shape, 'all')))
    // Only what could be it is looked at on its own.
    const likely = shapes.flatMap((shape, index) => (among[index]! > least / 2 ? { shape, among: among[index]! } : []))
    const alone = await look(likely.map(({ shape }) => view(shape, 'thing')))
    const both = likely.map(({ shape, among }, index) => ({ ...shape, like: Math.sqrt(among * alone[index]!) }))
    return both.filter(({ like }) => like > least).sort((one, other) => other.like - one.like)
  }
  /** All of a thing: without it nothing of its kind is left. */
  const whole = async (first: NamedThing, others: NamedThing[]) => {
    const more = await named(await shapesIn(seenPicture, sessions, closer(boxAround(first.inside, width), seenPicture)))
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
      ({ like, worth, area }, index) => (like ** 2 * (1 - left[index]!) * worth) / area ** spare,
    )
    const best = readings[values.indexOf(Math.max(...values))]!
    const larger = readings
      .filter((one, index) => values[index]! >= Math.max(...values) * nearlyBest && one.area < mostGrown * best.area)
      .reduce((one, other) => (other.area > one.area ? other : one), best)
    // What stands out has its thin legs, too.
    const same = standing.find((one) => likeness(larger, one) > mostlySame)
    return heldTogether(same ? joined(larger, same) : larger)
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
  const places = kinds.size ? await likelyPlaces(everywhere(seenPicture), picture, kinds, sessions) : []
  const shapes = await shapesIn(seenPicture, sessions, places)
  const tapped = await named([...shapes, ...standing])
  // Taps miss what is thin, but beside a chair its legs would pass for one.
  const all = tapped.length || !kinds.size ? tapped : await named(shapesAlone(picture, width, height), leastAlone)
  let rest = areSeveral ? all.filter((one) => !isGroup(one, all)) : all
  const found: NamedThing[] = []
  while (rest.length && found.length < mostThings && rest[0]!.like > leastBeside * (found[0]?.like ?? 0)) {
    const first = rest[0]!
    const thing = await whole(first, rest)
    if (!found.some((other) => shared(thing, other) > mostShared || surrounds(thing, other, width))) found.push(thing)
    rest = rest.filter((other) => other !== first && shared(thing, other) < mostShared)
  }
  const [main, ...others] = standing.filter(({ area }) => area > mostOfAll * mostOfAll * sumOf(subject))
  if (found.length || !main || others.length || main.area > mostOfAll * main.inside.length) return found
  if (runsOut(main, width) > mostRunOut) return found
  const [sure] = await likenessOf(picture, width, height, [view(main, 'all')], null, sessions)
  return sure! < surely ? [{ ...main, like: 0 }] : []
}

/** How much of a shape meets the sides of the picture and its top, in shares of its size: trees and walls go on beyond them. */
function runsOut({ inside, area }: Shape, width: number): number {
  let sum = 0
  for (let at = 0; at < inside.length; at++)
    if (at < width || at % width === 0 || at % width === width - 1) sum += inside[at]!
  return sum / Math.sqrt(area)
}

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

export function joined<One extends Shape>(one: One, other: Shape): One {
  const inside = one.inside.map((value, at) => value | other.inside[at]!)
  return { ...one, inside, area: sumOf(inside) }
}

export interface Place {
  x: number
  y: number
}
const middles = (from: number, size: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => from + (size * (index + 0.5)) / count)
export function everywhere({ width, height }: SeenPicture): Place[] {
  const step = Math.max(width, height) / taps
  const columns = middles(0, width, Math.round(width / step))
  return middles(0, height, Math.round(height / step)).flatMap((y) => columns.map((x) => ({ x, y })))
}
/** Taps take long, and a quick look at parts of the picture tells where they are worth it. */
async function likelyPlaces(
  places: Place[],
  picture: Pixels,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
): Promise<Place[]> {
  const { width, height } = picture
  const size = Math.min(width, height)
  const boxes = looks.flatMap(({ share, count }) => {
    const side = share * size
    const along = (length: number) => middles(0, length - side, Math.round((count * length) / size))
    return along(height).flatMap((y) => along(width).map((x) => ({ x, y, width: side, height: side })))
  })
  const shape = { inside: new Uint8Array(), area: 0, worth: 1 }
  const views = boxes.map((box): View => ({ shape, shows: 'all', box }))
  const like = await likenessOf(picture, width, height, views, kinds, sessions)
  const warmth = ({ x, y }: Place) =>
    boxes.reduce((most, box, index) => {
      const isIn = x >= box.x && y >= box.y && x < box.x + box.width && y < box.y + box.height
      return isIn ? Math.max(most, like[index]!) : most
    }, 0)
  const warm = places.map((place) => ({ place, warmth: warmth(place) })).sort((one, other) => other.warmth - one.warmth)
  return warm.slice(0, Math.ceil(places.length * mostTapped)).map(({ place }) => place)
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

/** How surely a part of a picture shows something of the kinds. */
export async function likenessAt(
  picture: Pixels,
  box: Box,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
): Promise<number> {
  const shape = { inside: new Uint8Array(), area: 0, worth: 1 }
  const { width, height } = picture
  const [like] = await likenessOf(picture, width, height, [{ shape, shows: 'all', box }], kinds, sessions)
  return like!
}

/** The same of a shape alone, whatever is behind it. */
export async function likenessAlone(
  picture: Pixels,
  inside: Uint8Array,
  width: number,
  kinds: ReadonlySet<number>,
  sessions: Sessions,
): Promise<number> {
  const view: View = { shape: { inside, area: 0, worth: 1 }, shows: 'thing', box: boxAround(inside, width) }
  const [like] = await likenessOf(picture, width, inside.length / width, [view], kinds, sessions)
  return like!
}

/** How surely a shape shows each of the kinds that the network tells apart, alone as well as with what is around it. */
export async function kindsSeen(
  picture: Pixels,
  inside: Uint8Array,
  width: number,
  sessions: Sessions,
): Promise<Float32Array> {
  const view = { shape: { inside, area: 0, worth: 1 }, box: boxAround(inside, width) }
  const views = (['thing', 'all'] as const).map((shows): View => ({ ...view, shows }))
  const [alone, among] = await sharesOf(picture, width, inside.length / width, views, sessions)
  return alone!.map((share, kind) => (share + among![kind]!) / 2)
}

/** What each of many taps takes for one thing, from its parts to all of it. */
export async function shapesIn(
  seenPicture: SeenPicture,
  sessions: Sessions,
  places: readonly Place[],
): Promise<Shape[]> {
  const found: Shape[] = []
  for (const place of places) {
    const point = [{ ...place, inside: true }]
    // The first answer is for questions of several points.
    const [, ...readings] = await answersTo(seenPicture, point, sessions)
    for (const reading of readings) {
      const worth = worthOf(reading)
      if (worth < leastWorth) continue
      const inside = pieceUnder(reading, seenPicture, point)
      const area = sumOf(inside)
      if (!isMeasured(area, inside.length)) continue
      const shape = { inside, area, worth }
      const known = found.findIndex((other) => isSame(shape, other))
      if (known < 0) found.push(shape)
      else if (found[known]!.worth < worth) found[known] = shape
    }
  }
  return found
}

const isMeasured = (area: number, all: number): boolean => area > smallest * all && area < largest * all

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

function common(one: Shape, other: Shape): number {
  let both = 0
  for (let at = 0; at < one.inside.length; at++) both += one.inside[at]! & other.inside[at]!
  return both
}
/** How much of the smaller one lies in the other. */
export const shared = (one: Shape, other: Shape): number => common(one, other) / Math.min(one.area, other.area)
function likeness(one: Shape, other: Shape): number {
  const both = common(one, other)
  return both / (one.area + other.area - both)
}
export const isSame = (one: Shape, other: Shape): boolean =>
  Math.min(one.area, other.area) > same * Math.max(one.area, other.area) && likeness(one, other) > same

interface Box {
  x: number
  y: number
  width: number
  height: number
}
export function boxAround(inside: Uint8Array, width: number): Box {
  const places: number[] = []
  for (let at = 0; at < inside.length; at++) if (inside[at]) places.push(at)
  return boxOf(places, width)
}
const grown = ({ x, y, width, height }: Box, by: number): Box => ({
  ...{ x: x - (width * by) / 2, y: y - (height * by) / 2 },
  ...{ width: width * (1 + by), height: height * (1 + by) },
})

interface View {
  shape: Shape
  /** The thing with what is around it, without that, or only what is around it. */
  shows: 'all' | 'thing' | 'rest'
  box: Box
}

/** How surely each view shows something of the kinds, or any one thing at all. */
async function likenessOf(
  picture: Pixels,
  width: number,
  height: number,
  views: readonly View[],
  kinds: ReadonlySet<number> | null,
  sessions: Sessions,
): Promise<number[]> {
  const shares = await sharesOf(picture, width, height, views, sessions)
  return shares.map((own) => {
    if (!kinds) return Math.max(...own)
    let meant = 0
    for (const kind of kinds) meant += own[kind]!
    return meant
  })
}

/** How surely each view shows each of the kinds; together they are 1. */
async function sharesOf(
  picture: Pixels,
  width: number,
  height: number,
  views: readonly View[],
  sessions: Sessions,
): Promise<Float32Array[]> {
  const names = await sessions('names')
  const found: Float32Array[] = []
  for (let from = 0; from < views.length; from += atOnce) {
    const some = views.slice(from, from + atOnce)
    const data = new Float32Array(some.length * 3 * side * side)
    for (const [index, view] of some.entries())
      drawView(picture, width, height, view, data.subarray(index * 3 * side * side, (index + 1) * 3 * side * side))
    const [answers] = await names({ picture: { data, shape: [some.length, 3, side, side] } })
    const each = answers!.length / some.length
    for (let index = 0; index < some.length; index++) {
      const own = answers!.subarray(index * each, (index + 1) * each)
      const most = own.reduce((one, other) => Math.max(one, other))
      const shares = own.map((value) => Math.exp(value - most))
      const all = sumOf(shares)
      found.push(shares.map((value) => value / all))
    }
  }
  return found
}

/** What is not to be seen is grey. */
function drawView(
  picture: Pixels,
  width: number,
  height: number,
  { shape, shows, box }: View,
  target: Float32Array,
): void {
  const scale = picture.width / width
  const size = Math.max(box.width, box.height) * scale * (1 + room)
  const [left, top] = [(box.x + box.width / 2) * scale - size / 2, (box.y + box.height / 2) * scale - size / 2]
  const step = size / side
  // A small thing is enlarged, of a large one several places are joined.
  const reads = Math.min(4, Math.max(1, Math.round(step)))
  for (let row = 0; row < side; row++)
    for (let column = 0; column < side; column++) {
      const sums = [0, 0, 0]
      for (let read = 0; read < reads * reads; read++) {
        const x = Math.floor(left + (column + ((read % reads) + 0.5) / reads) * step)
        const y = Math.floor(top + (row + (Math.floor(read / reads) + 0.5) / reads) * step)
        const isThere = x >= 0 && y >= 0 && x < picture.width && y < picture.height
        const place = Math.min(height - 1, Math.floor(y / scale)) * width + Math.min(width - 1, Math.floor(x / scale))
        const isShown = isThere && (shows === 'all' || (shows === 'thing') === (shape.inside[place] === 1))
        for (let channel = 0; channel < 3; channel++)
          sums[channel]! += isShown ? picture.data[(y * picture.width + x) * 4 + channel]! : 127
      }
      for (let channel = 0; channel < 3; channel++)
        target[(channel * side + row) * side + column] = (sums[channel]! / (reads * reads) - 127) / 128
    }
}
