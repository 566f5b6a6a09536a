import { type Body, findBody, followBody } from '@/engine/film/faces/bodyLooks'
import { type Cover, coverOf } from '@/engine/film/faces/cover'
import type { Chain } from '@/engine/film/faces/faceChains'
import { facesIn } from '@/engine/film/faces/faceFinder'
import { apart, type Place, type Seen } from '@/engine/film/faces/faceLooks'
import { type StoredCovers, seenOn, storedCovers } from '@/engine/film/faces/filmFaces'
import type { FrameStore } from '@/engine/film/faces/filmFrames'
import type { FilmModels } from '@/engine/film/faces/filmModels'
import { moved, pictureShift, type Speed } from '@/engine/film/faces/headMotion'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Where a head is on one frame. */
export interface Spot extends Seen {
  readonly by: 'face' | 'body' | 'motion'
  /** How much larger than the head the cover has to be. */
  readonly room: number
  /** Where it can be as well. */
  readonly orThere: readonly Spot[]
}

/** What is known of the whole film. */
export interface Clues {
  /** What the search has found on each frame, also the faint ones. */
  readonly found: readonly (readonly Seen[])[]
  readonly chains: readonly Chain[]
  /** Frames that begin another scene, or seem to, where a camera in the dark is shaken. */
  readonly cuts: ReadonlySet<number>
}

interface Film extends Clues {
  readonly store: FrameStore
  readonly models: FilmModels
}

/** From one sight of a face up to the next one, back to the one before, or as far as the face can be followed. */
export interface Way {
  /** Its place in the list of chains. */
  readonly chain: number
  readonly from: number
  readonly to: number
  readonly isOpen: boolean
}

/**
 * Before its first and after its last sight a face is covered, too: for so many frames on which neither face nor body is seen,
 * and for so many more on which there is only a faint face, or a body, which can stand with its back to us.
 */
const [blindFrames, faintFrames] = [8, 30]
/** Right where a head must be, so little is enough for a face. A blurred one is found more easily when it is small. */
const [faintScore, fairScore, rooms] = [0.15, 0.3, [5, 10]] as const
/** Below this a face counts only where the body, as far as it is known, has its head. */
const clearScore = 0.55
/** Where the picture stays as alike as this, whoever was there still is; below the second somebody else can be. */
const [still, changed] = [0.85, 0.6]
/** At the edge a head is half gone, and often comes back: there a frame without a sight counts so little. */
const edgePatience = 0.15
/** A body that was not found is looked for again after so many frames. */
const bodyEvery = 4
/** So near to each other, in their size, two faces are one, if the other one is seen as surely as this. */
const [sameFace, sureScore] = [0.5, 0.55]
/** Where a faint face is so far from where the picture moved the head, that place stays covered for so many frames, too. */
const [doubtful, doubtFrames] = [0.4, 10]
/** While the face is not seen clearly, whatever looks a little like one is hidden, too: so surely, and so near, in its size. */
const [maybeScore, maybeReach] = [0.3, 3]
/** So far from where the whole picture would have carried it, in its size, a head can be lost. */
const astray = 0.6
/** So near to where the head is expected, in its size, a body has its own. Its cover grows less. */
const [bodyReach, bodyRoom] = [0.6, 1.35]
/** The cover of a face that is seen, how much it grows with each frame without, and how much at most. */
const [usualRoom, growth, mostRoom] = [1.1, 0.07, 1.6]

/** Where a head is from a sight on, frame by frame. */
export async function follow(film: Film, { chain: own, from, to, isOpen }: Way): Promise<Spot[]> {
  const { store, models } = film
  const chain = film.chains[own]!
  const others = film.chains.filter((one) => one !== chain)
  const step = Math.sign(to - from)
  const start = seenOn(chain, from)!
  const before = seenOn(chain, from - step)
  let speed = before ? { x: start.x - before.x, y: start.y - before.y } : { x: 0, y: 0 }
  let spot: Spot = { ...start, by: 'face', room: 1, orThere: [] }
  let body: Body | null = null
  let [blind, faint] = [0, 0]
  let other: { spot: Spot; frames: number } | null = null
  let carried: Spot | null = null
  let elsewhere = 0
  const spots: Spot[] = []
  // What was seen only briefly is not followed for ever.
  const most = isOpen ? faintFrames + 2 * chain.seen.length : Number.POSITIVE_INFINITY
  for (let frame = from + step; frame !== to && spots.length < most; frame += step) {
    // What is seen faintly can be a hand before this very face.
    const taken = others.flatMap((one) => seenOn(one, frame) ?? []).filter(({ score }) => score > sureScore)
    const last = await store.at(frame - step)
    const { picture, grey } = await store.at(frame)
    const { likeness, ...place } = moved(last.grey, grey, spot, speed)
    // Behind a real cut nothing is left of the head.
    if (isOpen && likeness < changed && film.cuts.has(Math.max(frame, frame - step))) break
    // From here on another chain hides the same place.
    if (isOpen && taken.some((other) => apart(other, place) < sameFace && other.size > 0.8 * place.size)) break
    const isFree = (one: Place) => !taken.some((other) => apart(other, one) < 0.6)
    const pace = Math.hypot(speed.x, speed.y) / spot.size
    let [seen, ...maybe] = await facesNear(film, { frame, picture, spot, speed, place, isFree })
    const isClearlySeen = () => seen !== undefined && seen.score > clearScore
    if (carried || !isClearlySeen()) {
      // What hides a head can lead astray. Where a camera turns, the head goes with the whole picture.
      const shift = pictureShift(last.grey, grey)
      const before: Spot = carried ?? spot
      const room = Math.min(mostRoom, before.room + growth)
      carried = { ...before, x: before.x + shift.x, y: before.y + shift.y, by: 'motion', room, orThere: [] }
      if (!isClearlySeen() && apart(carried, place) > astray) {
        const around = { frame, picture, spot: carried, speed: shift, place: carried, isFree }
        const [back, ...others] = await facesNear(film, around)
        if (back && back.score > clearScore) seen = back
        maybe.push(...others)
      }
      // Far from there, what is seen can still be a hand.
      if (seen && (apart(seen, carried) < astray || (isClearlySeen() && ++elsewhere > doubtFrames))) {
        carried = null
        elsewhere = 0
      }
    }
    if (seen && seen.score > clearScore) body = null
    else if (body) body = await followBody(picture, body.region, models.bodies)
    else if (spots.length % bodyEvery === 0) body = await findBody(picture, place, models.bodies)
    const head = body && { ...spot, ...body.head }
    if (head && !(apart(head, place) < bodyReach + 0.5 * pace && isFree(head))) body = null
    // A faint face beside the head of the body is a hand.
    if (seen && body && head && apart(seen, head) > bodyReach) seen = undefined
    faint = seen && seen.score > fairScore ? 0 : faint + 1
    const isAtEdge = Math.min(place.x, place.y, picture.width - place.x, picture.height - place.y) < 0.6 * place.size
    const doubt = isAtEdge ? edgePatience : likeness > still ? 0.2 : likeness > changed ? 1 : 2
    blind = seen || body ? 0 : blind + doubt
    const next: Spot = seen
      ? { ...seen, by: 'face', room: usualRoom, orThere: [] }
      : body
        ? { ...spot, ...body.head, by: 'body', room: Math.min(bodyRoom, spot.room + growth) }
        : { ...spot, ...place, by: 'motion', room: Math.min(mostRoom, spot.room + growth) }
    if (seen && seen.score < clearScore && apart(seen, place) > doubtful)
      other ??= { spot: { ...spot, by: 'motion', room: 1 }, frames: doubtFrames }
    if (other) {
      const there = moved(last.grey, grey, other.spot, speed)
      const moving: Spot = { ...other.spot, x: there.x, y: there.y, room: Math.min(mostRoom, other.spot.room + growth) }
      other = other.frames > 1 ? { spot: moving, frames: other.frames - 1 } : null
    }
    speed = { x: (speed.x + next.x - spot.x) / 2, y: (speed.y + next.y - spot.y) / 2 }
    const beyond = next.size / 2
    const [x, y] = [clamp(next.x, -beyond, picture.width + beyond), clamp(next.y, -beyond, picture.height + beyond)]
    spot = { ...next, x, y }
    const isClear = seen && seen.score > clearScore
    const orThere = isClear ? [] : maybe.filter((one) => isMaybe(one, spot) && isFree(one)).map(spotAt)
    if (other) orThere.push(other.spot)
    if (carried && apart(carried, spot) > astray) orThere.push(carried)
    spots.push({ ...spot, orThere })
    if (blind >= blindFrames || faint >= faintFrames) break
  }
  return spots
}

/** Whether it could be the face as well, and is not hidden with it anyway. */
function isMaybe(one: Seen, spot: Spot): boolean {
  const far = apart(one, spot)
  return one.score > maybeScore && far > 0.3 && far < maybeReach && Math.abs(Math.log(one.size / spot.size)) < 0.6
}

const spotAt = (seen: Seen): Spot => ({ ...seen, by: 'face', room: usualRoom, orThere: [] })

interface Around {
  readonly frame: number
  readonly picture: Pixels
  /** Where it was on the frame before, and how it went on. */
  readonly spot: Spot
  readonly speed: Speed
  /** Where the picture has moved it. */
  readonly place: Place
  readonly isFree: (place: Place) => boolean
}

/** The face near the place where one must be, if there is any, and all others around it. */
async function facesNear(
  { found, models }: Film,
  { frame, picture, spot, speed, place, isFree }: Around,
): Promise<[Seen | undefined, ...Seen[]]> {
  const gone = { ...spot, x: spot.x + speed.x, y: spot.y + speed.y }
  const isLike = (one: Seen) => Math.abs(Math.log(one.size / spot.size)) < 0.35 && isFree(one)
  // What the search has found counts in a wider reach than what is seen only from near.
  const known = found[frame]!.filter((one) => isLike(one) && Math.min(apart(one, gone), apart(one, spot)) < 1.3)
  const worth = (one: Seen) => one.score - apart(one, place)
  const best = (all: readonly Seen[]): Seen | undefined => [...all].sort((one, two) => worth(two) - worth(one))[0]
  const isClear = ({ score }: Seen) => score > clearScore
  const clear = best(known.filter(isClear))
  if (clear) return [clear]
  const pace = Math.hypot(speed.x, speed.y) / spot.size
  const looked: Seen[] = []
  const isNear = (one: Seen) => apart(one, place) < 0.2 + one.score + 0.5 * pace && isLike(one)
  for (const room of rooms) {
    looked.push(...(await facesIn(picture, { ...place, size: place.size * room }, models.finder, faintScore)))
    if (looked.some((one) => one.score > fairScore && isNear(one))) break
  }
  // A head that was behind a hand can come out at its other side.
  const back = best(looked.filter((one) => isClear(one) && isLike(one) && apart(one, place) < maybeReach))
  const near = looked.filter(isNear)
  return [back ?? best([...near, ...known]), ...found[frame]!, ...looked]
}

const sightsOf = ({ from, seen }: Chain): number[] => seen.flatMap((one, at) => (one ? from + at : []))

/** Small and blurred faces are now and then seen smaller than they are. */
const sizeFrames = 4

/** The middle one of a face's sizes around a frame. */
function usualSize({ from, seen }: Chain, frame: number): number {
  const near = seen.slice(Math.max(0, frame - from - sizeFrames), frame - from + sizeFrames + 1)
  const sizes = near.flatMap((one) => one?.size ?? []).sort((one, other) => one - other)
  return sizes[sizes.length >> 1]!
}

/** All ways on which a head has to be followed. */
export function waysOf(chains: readonly Chain[], frames: number): Way[] {
  return chains.flatMap((one, chain): Way[] => {
    const sights = sightsOf(one)
    const gaps = sights.flatMap((from, at) => (sights[at + 1]! > from + 1 ? [[from, sights[at + 1]!] as const] : []))
    return [
      { chain, from: sights[0]!, to: -1, isOpen: true },
      { chain, from: sights.at(-1)!, to: frames, isOpen: true },
      ...gaps.flatMap(([from, to]) => [
        { chain, from, to, isOpen: false },
        { chain, from: to, to: from, isOpen: false },
      ]),
    ]
  })
}

/** What hides each of the faces, frame by frame. `spots` are those of each way. */
export function coversOf(
  chains: readonly Chain[],
  ways: readonly Way[],
  spots: readonly (readonly Spot[])[],
  size: { width: number; height: number },
): StoredCovers[] {
  return chains.map((chain, at) => {
    const covers = new Map<number, Cover[]>()
    const put = (frame: number, spot: Spot) => {
      const more = [spot, ...spot.orThere].map((one) => coverOf({ ...one, room: one.room * usualRoom }))
      covers.set(frame, [...(covers.get(frame) ?? []), ...more])
    }
    for (const frame of sightsOf(chain)) {
      const seen = seenOn(chain, frame)!
      put(frame, { ...seen, size: Math.max(seen.size, usualSize(chain, frame)), by: 'face', room: 1, orThere: [] })
    }
    const own = ways.flatMap((way, index) => (way.chain === at ? { ...way, spots: spots[index]! } : []))
    for (const { from, to, isOpen, spots } of own) {
      const step = Math.sign(to - from)
      if (isOpen) for (const [index, spot] of spots.entries()) put(from + step * (index + 1), spot)
      if (isOpen || step < 0) continue
      const back = own.find((other) => other.from === to && other.to === from)!.spots
      for (let frame = from + 1; frame < to; frame++) {
        const [one, two] = [spots[frame - from - 1], back[to - frame - 1]]
        // Each way is right near its own end. Where they differ, both places are covered.
        if (one && two && apart(one, two) < 0.5) put(frame, between(one, two, (frame - from) / (to - from)))
        else for (const spot of [one, two]) if (spot) put(frame, spot)
      }
    }
    return storedCovers(covers, size)
  })
}

/** What was seen counts more than what was only worked out. */
const worth = { face: 9, body: 3, motion: 1 }

function between(one: Spot, two: Spot, share: number): Spot {
  const [a, b] = [worth[one.by] * (1 - share), worth[two.by] * share]
  const mix = (of: (spot: Spot) => number) => (of(one) * a + of(two) * b) / (a + b)
  return {
    ...one,
    orThere: [...one.orThere, ...two.orThere],
    x: mix(({ x }) => x),
    y: mix(({ y }) => y),
    size: Math.max(one.size, two.size),
    room: mix(({ room }) => room) + apart(one, two) * 0.4,
  }
}
