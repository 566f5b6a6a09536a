import { bodiesSeen, overlappingParts } from '@/engine/vision/trained/bodiesSeen'
import { partOf, reducedMask, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOf, piecesOn } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'
import { answersTo, edgesOf } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'
import { clamp, sumOf } from '@/platform/numbers'

/** Bodies are put together at this size. */
const side = 640
/** Around what is known so much more is looked at, in shares of its size. A narrower look sees finer. */
const rooms = [1.2, 0.4]
const leastShare = 0.4
/** What adds more than this to somebody is somebody else, or what they sit on. */
const mostAdded = 0.5
/** In shares of their size. */
const thin = 0.012
/** What the tap model adds it has to be sure of: shoes and hats are, rocks beside a head are not. */
const claimed = 3
/** Where the tap model is so sure that nobody is, a face would have to tell otherwise. */
const denied = 1
/** What it denies by this much belongs to a neighbour whose face is not seen. */
const neighbours = -5
/** Of somebody alone so small a part, in shares of them, is theirs whatever the tap model says. */
const limb = 0.1
/** What is added to somebody is looked at from such a share of them on. It is no part of them when so much of a thing that holds it lies elsewhere. */
const [leastSeat, mostlySeat, beyondSeat] = [0.02, 0.6, 0.4]
/** Whoever is marked by less was only brushed. */
const leastMarked = 0.2
/** What takes up less of a mark than this is a gap between people, and nobody. */
const leastBody = 0.15

/** At this size bodies are told apart. */
function smallSizeOf(picture: Pixels): { scale: number; width: number; height: number } {
  const scale = Math.min(1, side / Math.max(picture.width, picture.height))
  return { scale, width: Math.round(picture.width * scale), height: Math.round(picture.height * scale) }
}

/**
 * Everybody in a marked part. Those who are known by their faces get what was missed of them, such as white shoes on white
 * ground; whoever shows no face comes last.
 */
export async function bodiesAt(
  mark: Uint8ClampedArray,
  people: readonly Uint8ClampedArray[],
  all: Pick<Studied, 'picture' | 'seenPicture' | 'models'>,
  sessions: Sessions,
): Promise<Uint8ClampedArray[]> {
  const { picture, seenPicture } = all
  const { scale, width, height } = smallSizeOf(picture)
  const small = (mask: Uint8ClampedArray) =>
    Uint8Array.from(reducedMask(mask, picture.width, wholeOf(picture), width, height), (value) => (value > 0.5 ? 1 : 0))
  const marked = small(mark)
  if (!sumOf(marked)) return [...people]

  const part = partOf(mark, picture.width, picture.height, 0)!
  const boxes = rooms.map((room) => {
    const around = Math.round(room * Math.max(part.width, part.height))
    return partOf(mark, picture.width, picture.height, around)!
  })
  const share = await bodiesSeen(picture, boxes, all.models, width, height)
  const known = people.map(small)
  const taken = new Uint8Array(marked.length)
  for (const one of known) for (let at = 0; at < taken.length; at++) taken[at]! |= one[at]!
  const free = (values: Float32Array, least: number) =>
    Uint8Array.from(values, (value, at) => (value > least && !taken[at] ? 1 : 0))
  const edges = edgesOf(picture)

  /** With everything of the shape that touches the body, unless that is too much to be a part of it. */
  const joined = (body: Uint8Array, shape: Uint8Array) => {
    // Over a thin gap, too, such as the hem of trousers.
    const near = windowMeans(Float32Array.from(body), width, height, 3)
    const beside = Uint8Array.from(near, (value) => (value > 0 ? 1 : 0))
    const rest = shape.map((value, at) => (body[at] ? 0 : value))
    const touching = piecesOn(rest, beside, width, height)
    // What is thin all over only fills the gap to a neighbour; of somebody small a hand is thin, too.
    const reach = clamp(Math.round(Math.sqrt(sumOf(body)) * thin), 1, 4)
    const depth = windowMeans(Float32Array.from(touching), width, height, reach)
    const thick = Uint8Array.from(depth, (value) => (value > 0.95 ? 1 : 0))
    const added = piecesOn(touching, thick, width, height)
    return sumOf(added) > mostAdded * sumOf(body) ? body : body.map((value, at) => value | added[at]!)
  }
  /** What the tap model takes for one thing once it is told where somebody is; `room` is left around, in shares of the body. */
  const together = async (body: Uint8Array, room: number) => {
    const { box, middle } = placeOf(body, width, height)
    const grown = room * Math.max(box.width, box.height)
    const left = Math.max(0, box.x - grown)
    const top = Math.max(0, box.y - grown)
    const around = {
      x: left / scale,
      y: top / scale,
      width: (Math.min(width, box.x + box.width + grown) - left) / scale,
      height: (Math.min(height, box.y + box.height + grown) - top) / scale,
    }
    const point = { x: middle.x / scale, y: middle.y / scale, inside: true }
    const answer = (await answersTo(seenPicture, [point], sessions, around)).at(-1)!
    return stretched(answer.values, answer.width, answer.height, width, height)
  }
  const completed = async (body: Uint8Array, denies = 0) => {
    const values = await together(body, 0.04)
    const sure = denies ? body.map((value, at) => (values[at]! < -denies ? 0 : value)) : body
    const own = sumOf(sure) * 2 > sumOf(body) ? sure : body
    return joined(own, free(values, claimed))
  }
  /** A trunk that somebody lies on is seen as a part of them, but goes on far beyond. */
  const withoutSeats = async (body: Uint8Array, whole: Uint8Array) => {
    const result = whole.slice()
    for (const piece of piecesOf(
      whole.map((value, at) => value & ~body[at]!),
      width,
      height,
    )) {
      if (piece.length < leastSeat * sumOf(body)) continue
      const shape = new Uint8Array(whole.length)
      for (const at of piece) shape[at] = 1
      const { middle } = placeOf(shape, width, height)
      const tap = { x: middle.x / scale, y: middle.y / scale, inside: true }
      const [, ...readings] = await answersTo(seenPicture, [tap], sessions)
      const things = readings.map((answer) => {
        const values = stretched(answer.values, answer.width, answer.height, width, height)
        return Uint8Array.from(values, (value) => (value > 0 ? 1 : 0))
      })
      // The smallest thing that holds all of it.
      const [thing] = things
        .filter((one) => piece.reduce((sum, at) => sum + one[at]!, 0) > mostlySeat * piece.length)
        .sort((one, other) => sumOf(one) - sumOf(other))
      if (thing && sumOf(thing.map((value, at) => value & ~whole[at]!)) > beyondSeat * sumOf(thing))
        for (const at of piece) result[at] = 0
    }
    return result
  }

  /** With what the body model sees beside somebody, except a neighbour's. */
  const withParts = async (own: Uint8Array) => {
    const body = joined(own, parts)
    const rest = body.map((value, at) => value & ~own[at]!)
    if (!sumOf(rest)) return own
    const values = await together(own, 0)
    const kept = own.slice()
    for (const piece of piecesOf(rest, width, height)) {
      const sum = piece.reduce((total, place) => total + values[place]!, 0)
      const isLimb = people.length === 1 && piece.length < limb * sumOf(own)
      if (isLimb || sum > neighbours * piece.length) for (const place of piece) kept[place] = 1
    }
    return kept
  }

  const parts = free(share, leastShare)
  const whole: Uint8ClampedArray[] = []
  for (const [index, person] of people.entries()) {
    const own = known[index]!
    if (sumOf(own.map((value, at) => value & marked[at]!)) <= leastMarked * sumOf(own)) {
      whole.push(person)
      continue
    }
    const body = await withoutSeats(own, await completed(await withParts(own)))
    for (let at = 0; at < body.length; at++) if (body[at]) [parts[at], taken[at]] = [0, 1]
    const more = edges(Float32Array.from(body.map((value, at) => value & ~own[at]!)), width, height)
    whole.push(person.map((value, at) => Math.max(value, more[at]!)))
  }
  const faceless = piecesOn(parts, marked, width, height)
  if (sumOf(faceless) > leastBody * sumOf(marked))
    whole.push(edges(Float32Array.from(await completed(faceless, denied)), width, height))
  return whole
}

/** The box of a shape, and the place that lies deepest in it. */
function placeOf(body: Uint8Array, width: number, height: number) {
  const box = partOf(
    Uint8ClampedArray.from(body, (value) => value * 255),
    width,
    height,
    0,
  )!
  const reach = Math.max(2, Math.round(Math.sqrt(sumOf(body)) / 4))
  const depth = windowMeans(Float32Array.from(body), width, height, reach)
  let deepest = 0
  for (let at = 0; at < body.length; at++) if (body[at] && depth[at]! > depth[deepest]!) deepest = at
  return { box, middle: { x: deepest % width, y: Math.floor(deepest / width) } }
}

/** In shares of the picture; below it there is a hand, or nobody. */
const leastSomebody = 0.002
const surelySomebody = 0.5
/** No more of them are told apart. */
const mostBodies = 8

/** Everybody in a picture that shows no face, such as those who look at the view: one mask each, from left to right. */
export async function bodiesWithoutFaces(
  all: Pick<Studied, 'picture' | 'seenPicture' | 'models'>,
  sessions: Sessions,
): Promise<Uint8ClampedArray[]> {
  const { picture, models } = all
  const { width, height } = smallSizeOf(picture)
  const boxes = [wholeOf(picture), ...overlappingParts(picture)]
  const share = await bodiesSeen(picture, boxes, models, width, height)
  const shown = Uint8Array.from(share, (value) => (value > surelySomebody ? 1 : 0))
  const pieces = piecesOf(shown, width, height)
    .filter(({ length }) => length > leastSomebody * shown.length)
    .sort((one, other) => other.length - one.length)
    .slice(0, mostBodies)
  const found: { mask: Uint8ClampedArray; left: number }[] = []
  for (const piece of pieces) {
    const inside = new Float32Array(shown.length)
    for (const at of piece) inside[at] = 255
    const mark = Uint8ClampedArray.from(stretched(inside, width, height, picture.width, picture.height))
    const [mask] = await bodiesAt(mark, [], all, sessions)
    if (mask) found.push({ mask, left: partOf(mask, picture.width, picture.height, 0)?.x ?? 0 })
  }
  return found.sort((one, other) => one.left - other.left).map(({ mask }) => mask)
}
