import { type Body, findBody, followBody } from '@/engine/film/faces/bodyLooks'
import { type Cover, coverOf } from '@/engine/film/faces/cover'
import type { Chain } from '@/engine/film/faces/faceChains'
import { facesIn } from '@/engine/film/faces/faceFinder'
import { apart, type Place, type Seen } from '@/engine/film/faces/faceLooks'
import { somebody } from '@/engine/film/faces/faceTrust'
import { type StoredCovers, seenOn, storedCovers } from '@/engine/film/faces/filmFaces'
import type { Frame, FrameStore } from '@/engine/film/faces/filmFrames'
import type { FilmModels } from '@/engine/film/faces/filmModels'
import { moved, pictureShift, type Speed } from '@/engine/film/faces/headMotion'
import { personAround } from '@/engine/vision/personAround'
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
/**
 * Where so little of a place belongs to anybody, for so many frames, the head is gone: what stays there is a tree or a wall. At
 * the edge, where little of a head shows, it takes twice as long.
 */
const [nobody, nobodyFrames] = [0.1, 5]
/** People are told from what is behind them if their face has so many pixels; of smaller ones only the sharp are. */
const toldPixels = 16
/** A body that was not found is looked for again after so many frames. */
const bodyEvery = 4
/** So near to each other, in their size, two faces are one, if the other one is seen as surely as this. */
const [sameFace, sureScore] = [0.5, 0.55]
/** On so many frames two heads have to be seen side by side to be those of two people. */
const leastBeside = 4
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
export async function follow(film: Film, way: Way): Promise<Spot[]> {
  const trail = new Trail(film, way)
  const step = Math.sign(way.to - way.from)
  for (let frame = way.from + step; frame !== way.to && !trail.isLost; frame += step) await trail.goOn(frame, step)
  return trail.spots
}

/** What one frame shows, and where the picture moved the head. */
interface Sight extends Around {
  readonly last: Frame
  readonly now: Frame
  /** How alike the picture stayed at that place. */
  readonly likeness: number
}

/** The way of one head through the film. */
class Trail {
  readonly spots: Spot[] = []
  isLost = false
  readonly #others: readonly Chain[]
  /** Those among them that were seen beside this one: however faint they are, they are somebody else. */
  readonly #company: ReadonlySet<Chain>
  /** What was seen only briefly is not followed for ever. */
  readonly #most: number
  #spot: Spot
  #speed: Speed
  #body: Body | null = null
  /** Frames in a row without any sight, and without a fair one. */
  #blind = 0
  #faint = 0
  /** Where the head was before a faint face drew it aside. */
  #other: { spot: Spot; frames: number } | null = null
  /** Where the whole picture would have carried it since it was last seen clearly. */
  #carried: Spot | null = null
  #elsewhere = 0
  /** Frames in a row on which nobody was at the place, and at the one where the whole picture would have carried the head. */
  #empty = 0
  #emptyThere = 0
  /** Whether people can be told from what is behind them here. */
  #areTold: boolean | undefined

  constructor(
    readonly film: Film,
    readonly way: Way,
  ) {
    const { chain: own, from, to, isOpen } = way
    const chain = film.chains[own]!
    this.#others = film.chains.filter((one) => one !== chain)
    this.#company = new Set(this.#others.filter((one) => wereBeside(one, chain)))
    this.#most = isOpen ? faintFrames + 2 * chain.seen.length : Number.POSITIVE_INFINITY
    const start = seenOn(chain, from)!
    const before = seenOn(chain, from - Math.sign(to - from))
    this.#speed = before ? { x: start.x - before.x, y: start.y - before.y } : { x: 0, y: 0 }
    this.#spot = { ...start, by: 'face', room: 1, orThere: [] }
  }

  async goOn(frame: number, step: number): Promise<void> {
    const { store, cuts } = this.film
    // What is seen faintly can be a hand before this very face.
    const isSure = ({ score }: Seen) => score > sureScore
    const taken = this.#others.flatMap((one) => seenOn(one, frame) ?? []).filter(isSure)
    const company = [...this.#company].flatMap((one) => seenOn(one, frame) ?? [])
    const last = await store.at(frame - step)
    const now = await store.at(frame)
    const { likeness, ...place } = moved(last.grey, now.grey, this.#spot, this.#speed)
    // Behind a real cut nothing is left of the head, and where another chain hides the same place, this one ends.
    const isCut = likeness < changed && cuts.has(Math.max(frame, frame - step))
    const isTaken = taken.some((other) => apart(other, place) < sameFace && other.size > 0.8 * place.size)
    if (this.way.isOpen && (isCut || isTaken)) {
      this.isLost = true
      return
    }
    const isFree = (one: Place) => ![...taken, ...company].some((other) => apart(other, one) < 0.6)
    const { picture } = now
    const sight: Sight = { frame, picture, spot: this.#spot, speed: this.#speed, place, isFree, last, now, likeness }
    const { seen: found, maybe } = await this.#seenFace(sight)
    await this.#findBody(sight, found)
    // A faint face beside the head of the body is a hand.
    const isHand = found && this.#body && apart(found, { ...this.#spot, ...this.#body.head }) > bodyReach
    const seen = isHand ? undefined : found
    this.#countMisses(sight, seen)
    const next = this.#nextSpot(sight, seen)
    this.#keepOther(sight, seen)
    await this.#lookForAnybody(sight, next, seen)
    this.#arrive(sight, next, isClear(seen) ? [] : maybe)
    const isGone = this.#empty >= nobodyFrames
    this.isLost = isGone || this.#blind >= blindFrames || this.#faint >= faintFrames || this.spots.length >= this.#most
  }

  /** What looks like a face, or stays as it was, can be anything once its person has left. */
  async #lookForAnybody({ last, picture }: Sight, next: Spot, seen: Seen | undefined): Promise<void> {
    const { people } = this.film.models
    const around = (picture: Pixels, place: Place) => personAround(picture, { ...place, angle: 0 }, people)
    this.#areTold ??= next.size >= toldPixels || (await around(last.picture, this.#spot)) > somebody
    const isSeen = isClear(seen) || (!this.#areTold && next.by !== 'motion')
    const isEmpty = this.way.isOpen && !isSeen && (await around(picture, next)) < nobody
    this.#empty = isEmpty ? this.#empty + (isAtEdge(picture, next) ? 0.5 : 1) : 0
    if (!this.#carried || apart(this.#carried, next) < astray) return
    this.#emptyThere = (await around(picture, this.#carried)) < nobody ? this.#emptyThere + 1 : 0
    if (this.#emptyThere >= nobodyFrames) this.#carried = null
  }

  /** The face on this frame, if there is any, and what else could be it. */
  async #seenFace(sight: Sight): Promise<{ seen: Seen | undefined; maybe: Seen[] }> {
    const { last, now, place } = sight
    let [seen, ...maybe] = await facesNear(this.film, sight)
    if (!this.#carried && isClear(seen)) return { seen, maybe }
    // What hides a head can lead astray. Where a camera turns, the head goes with the whole picture.
    const shift = pictureShift(last.grey, now.grey)
    const before: Spot = this.#carried ?? this.#spot
    const room = Math.min(mostRoom, before.room + growth)
    const carried: Spot = { ...before, x: before.x + shift.x, y: before.y + shift.y, by: 'motion', room, orThere: [] }
    if (!isClear(seen) && apart(carried, place) > astray) {
      const around = { ...sight, spot: carried, speed: shift, place: carried }
      const [back, ...others] = await facesNear(this.film, around)
      if (isClear(back)) seen = back
      maybe = [...maybe, ...others]
    }
    // Far from there, what is seen can still be a hand.
    const isBack = seen && (apart(seen, carried) < astray || (isClear(seen) && ++this.#elsewhere > doubtFrames))
    this.#carried = isBack ? null : carried
    if (isBack) this.#elsewhere = 0
    return { seen, maybe }
  }

  /** The body tells where the head is while the face is not seen clearly. */
  async #findBody({ picture, place, speed, spot, isFree }: Sight, seen: Seen | undefined): Promise<void> {
    const { bodies } = this.film.models
    if (isClear(seen)) this.#body = null
    else if (this.#body) this.#body = await followBody(picture, this.#body.region, bodies)
    else if (this.spots.length % bodyEvery === 0) this.#body = await findBody(picture, place, bodies)
    const head = this.#body && { ...spot, ...this.#body.head }
    const pace = Math.hypot(speed.x, speed.y) / spot.size
    if (head && !(apart(head, place) < bodyReach + 0.5 * pace && isFree(head))) this.#body = null
  }

  #countMisses({ picture, place, likeness }: Sight, seen: Seen | undefined): void {
    this.#faint = seen && seen.score > fairScore ? 0 : this.#faint + 1
    const doubt = isAtEdge(picture, place) ? edgePatience : likeness > still ? 0.2 : likeness > changed ? 1 : 2
    this.#blind = seen || this.#body ? 0 : this.#blind + doubt
  }

  #nextSpot({ place, spot }: Sight, seen: Seen | undefined): Spot {
    if (seen) return spotAt(seen)
    if (this.#body) return { ...spot, ...this.#body.head, by: 'body', room: Math.min(bodyRoom, spot.room + growth) }
    return { ...spot, ...place, by: 'motion', room: Math.min(mostRoom, spot.room + growth) }
  }

  /** Where a faint face leads away from the place that the picture shows, that stays covered for a while. */
  #keepOther({ last, now, place, spot, speed }: Sight, seen: Seen | undefined): void {
    if (seen && seen.score < clearScore && apart(seen, place) > doubtful)
      this.#other ??= { spot: { ...spot, by: 'motion', room: 1 }, frames: doubtFrames }
    if (!this.#other) return
    const { spot: old, frames } = this.#other
    const there = moved(last.grey, now.grey, old, speed)
    const moving: Spot = { ...old, x: there.x, y: there.y, room: Math.min(mostRoom, old.room + growth) }
    this.#other = frames > 1 ? { spot: moving, frames: frames - 1 } : null
  }

  #arrive({ picture, spot, isFree }: Sight, next: Spot, maybe: readonly Seen[]): void {
    this.#speed = { x: (this.#speed.x + next.x - spot.x) / 2, y: (this.#speed.y + next.y - spot.y) / 2 }
    const beyond = next.size / 2
    const [x, y] = [clamp(next.x, -beyond, picture.width + beyond), clamp(next.y, -beyond, picture.height + beyond)]
    const here = { ...next, x, y }
    const orThere = maybe.filter((one) => isMaybe(one, here) && isFree(one)).map(spotAt)
    if (this.#other) orThere.push(this.#other.spot)
    if (this.#carried && apart(this.#carried, here) > astray) orThere.push(this.#carried)
    this.#spot = here
    this.spots.push({ ...here, orThere })
  }
}

const isAtEdge = ({ width, height }: Pixels, { x, y, size }: Place): boolean =>
  Math.min(x, y, width - x, height - y) < 0.6 * size

/** Whether two heads were seen side by side, and often enough. */
const wereBeside = (one: Chain, other: Chain): boolean =>
  one.seen.filter((seen, at) => {
    const near = seenOn(other, one.from + at)
    return seen && near && apart(seen, near) > 1
  }).length >= leastBeside

const isClear = (seen: Seen | undefined): seen is Seen => seen !== undefined && seen.score > clearScore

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

/** A faint face can be seen half beside where it is, by so much of its size: where it was before and comes next is hidden, too. */
const [leastAside, mostAside] = [0.3, 1.5]
const aroundFaint = (chain: Chain, frame: number, seen: Seen): Spot[] =>
  isClear(seen)
    ? []
    : [frame - 1, frame + 1].flatMap((near) => {
        const one = seenOn(chain, near)
        const far = one ? apart(one, seen) : 0
        return one && far > leastAside && far < mostAside ? spotAt(one) : []
      })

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
      const size = Math.max(seen.size, usualSize(chain, frame))
      put(frame, { ...seen, size, by: 'face', room: 1, orThere: aroundFaint(chain, frame, seen) })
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
