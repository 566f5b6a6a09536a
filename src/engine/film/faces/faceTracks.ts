import { type CheckModels, clearScore, type Trust, trustAfter, trustIn } from '@/engine/film/faces/faceCheck'
import { apart, look, merged, type Place, type Seen, search } from '@/engine/film/faces/faceLooks'
import { changeBetween, changeIn, type Grey, greyOf, moved, type Speed } from '@/engine/film/faces/headMotion'
import type { Model } from '@/engine/vision/runtime'
import type { Pixels } from '@/platform/codec'
import { mix } from '@/platform/numbers'

/** One face for as long as nobody can take it for another one. */
export interface Track {
  /** The frame on which it shows first. */
  readonly from: number
  /** Frame by frame; null where it was not found. */
  readonly seen: readonly (Seen | null)[]
  /** Of hair, face and clothes, in shares of their common brightness. */
  readonly colours: readonly number[]
  /** Those that it could go on from: they were lost, or met another one. Their places in the list of tracks. */
  readonly after: readonly number[]
  /** It looks like a face, and may be something else. */
  readonly isDoubtful?: boolean
}

/** All faces of a film. Places are pixels of frames of this size. */
export interface FilmFaces {
  readonly width: number
  readonly height: number
  /** When each of the looked-at frames begins to show. */
  readonly seconds: readonly number[]
  /** Frames that begin another scene. */
  readonly cuts: readonly number[]
  readonly tracks: readonly Track[]
}

interface GrowingTrack {
  from: number
  seen: (Seen | null)[]
  colours: number[]
  after: GrowingTrack[]
  trust: Trust
  /** The frame on which it was looked at again to tell whether it is a face. */
  checked: number
}

interface Head {
  track: GrowingTrack
  place: Place
  angle: number
  speed: Speed
  /** So many frames it has not been found. */
  lost: number
  /** Whether the picture moved on there as it was: else somebody else can have taken the place. */
  isSteady: boolean
  /** Whether it was found elsewhere than where the picture moved it. */
  jumped: boolean
}

/** Two heads so close to each other that one could be taken for the other, and what they looked like before. */
interface Meeting {
  readonly heads: readonly [Head, Head]
  readonly colours: readonly [readonly number[], readonly number[]]
  readonly tracks: readonly [GrowingTrack, GrowingTrack]
  /**
   * Whether one could have been taken for the other. While the one in front is seen all along, whoever comes out behind is
   * the other one.
   */
  isMixed: boolean
}

/** Every so many frames the whole picture is searched. Who came since the last time is followed back from there. */
const searchEvery = 8
/** Between such searches only so many squares are, in which something moves by so much: somebody may run through. */
const [movingSquares, leastChange] = [6, 4]
const startScore = 0.6
/** Who runs is blurred: a face this faint counts where a second look confirms it. */
const [faintScore, mostConfirmed] = [0.5, 2]
/** How far somebody who runs comes from one frame to the next, in the size of the face. */
const freshReach = 1.9
/** Where a face was on the frame before, so much is enough; where it is lost, a surer answer is needed. */
const nearScore = 0.35
const lostScore = 0.55
/** A lost face is looked for at its place for so many frames. */
const patience = 10
/** Heads are side by side at this distance, one before the other at the second, and have parted at the third. */
const [beside, before, parted] = [1, 0.55, 1.5]
/** Who comes back within so many frames, and not too far away, could be the one who was lost there. */
const memory = 120
/** So different at most is how somebody looks who comes back. */
const likeness = 0.3
/** A face that is followed lies so near to where it is expected, in its own size. */
const mostJump = 0.3
/** How much more like oneself than like the other one somebody must look after they have met. */
const clearly = 0.6

/** What may be no face is looked at again every so many frames. */
const checkEvery = 4

export interface FaceModels extends CheckModels {
  /** 128 × 128; finds faces. */
  readonly detector: Model
}

/** Finds all faces of a film, frame by frame. */
export class FaceTracker {
  readonly #seconds: number[] = []
  readonly #cuts: number[] = []
  readonly #tracks: GrowingTrack[] = []
  #heads: Head[] = []
  #meetings: Meeting[] = []
  /** Where faces were lost in this scene. */
  #lost: { track: GrowingTrack; place: Place; frame: number }[] = []
  #grey: Grey | null = null
  #size = { width: 0, height: 0 }

  constructor(readonly models: FaceModels) {}

  get found(): FilmFaces {
    const faces = this.#tracks.filter(({ trust }) => trust > 0)
    const tracks = faces.map(({ from, seen, colours, after, trust }) => ({
      from,
      seen,
      colours,
      after: after.flatMap((one) => (faces.includes(one) ? faces.indexOf(one) : [])),
      ...(trust < 3 && { isDoubtful: true }),
    }))
    return { ...this.#size, seconds: this.#seconds, cuts: this.#cuts, tracks }
  }

  /** Takes the frames in their order. */
  async add(second: number, picture: Pixels): Promise<void> {
    const frame = this.#seconds.push(second) - 1
    const [before, grey] = [this.#grey, greyOf(picture)]
    this.#grey = grey
    this.#size = { width: picture.width, height: picture.height }
    const change = before ? changeBetween(before, grey) : 'cut'
    if (change === 'cut') {
      if (before) this.#cuts.push(frame)
      this.#heads = []
      this.#meetings = []
      this.#lost = []
    }
    const found: Seen[] = []
    for (const head of this.#heads) {
      const { place, speed } = head
      const isHidden = head.lost > 0 && this.#heads.some((other) => !other.lost && apart(other.place, place) < 0.9)
      // Who is behind somebody goes on as before: the picture there shows the other one.
      const to = isHidden
        ? { ...place, x: place.x + speed.x, y: place.y + speed.y, likeness: 0 }
        : moved(before!, grey, place, speed)
      head.place = to
      head.isSteady = head.lost < 3 && to.likeness > 0.5
      found.push(...(await this.#near(picture, head)))
    }
    const isWhole = change !== 'little' || frame % searchEvery === 0
    const confirmed: Seen[] = []
    if (isWhole || frame % 2) {
      const scores = { least: startScore, faint: faintScore }
      const moving = (squares: readonly Place[]) => this.#moving(squares, before!, grey)
      const searched = await search(picture, this.models.detector, scores, isWhole ? undefined : moving)
      found.push(...searched.found)
      const known = [...found, ...this.#heads.map(({ place }) => place)]
      const fresh = searched.faint.filter((seen) => !known.some((one) => apart(one, seen) < 1))
      for (const seen of fresh.slice(0, mostConfirmed))
        if ((await trustIn(picture, seen, this.models)) >= 2) confirmed.push(seen)
    }
    this.#assign(picture, frame, merged(found), confirmed)
    this.#watchMeetings(picture, frame)
    for (const { track, lost } of this.#heads) {
      // Who is likely somebody may be gone soon.
      if (lost || track.trust === 3 || frame - track.checked < (track.trust === 2 ? 1 : checkEvery)) continue
      track.checked = frame
      track.trust = trustAfter(track.trust, await trustIn(picture, track.seen.at(-1)!, this.models))
    }
  }

  /** The squares in which most moves, but for those around faces that are known. */
  #moving(squares: readonly Place[], before: Grey, now: Grey): Place[] {
    const isKnown = (square: Place) =>
      this.#heads.some(
        ({ place, lost }) => !lost && Math.hypot(place.x - square.x, place.y - square.y) < square.size / 4,
      )
    return squares
      .flatMap((square) => (isKnown(square) ? [] : { square, change: changeIn(before, now, square) }))
      .filter(({ change }) => change > leastChange)
      .sort((one, other) => other.change - one.change)
      .slice(0, movingSquares)
      .map(({ square }) => square)
  }

  async #near(picture: Pixels, head: Head): Promise<Seen[]> {
    const { place, angle, lost } = head
    const reach = isFresh(head) ? freshReach : 0.7 + lost * 0.1
    const fits = (seen: Seen) => apart(seen, place) < reach && Math.abs(Math.log(seen.size / place.size)) < 0.4
    const views = [
      { room: 2.6, angle },
      { room: 4, angle: 0 },
    ]
    for (const { room, angle } of lost > 4 ? views.slice(1) : views) {
      const region = { x: place.x, y: place.y, size: place.size * room, angle }
      const found = (await look(picture, region, this.models.detector, lost ? lostScore : nearScore)).filter(fits)
      if (found.length) return found
    }
    return []
  }

  /** `confirmed` are new ones, however faint. */
  #assign(picture: Pixels, frame: number, found: readonly Seen[], confirmed: readonly Seen[]): void {
    const pairs = this.#heads.flatMap((head) =>
      found.flatMap((seen) => {
        const far = apart(head.place, seen) + Math.abs(Math.log(seen.size / head.place.size))
        const unlike = difference(head.track.colours, coloursAt(picture, seen))
        return head.isSteady || unlike < likeness ? [{ head, seen, far, cost: far + 2 * unlike }] : []
      }),
    )
    const free = new Set(found)
    const waiting = new Set(this.#heads)
    for (const { head, seen, far } of pairs.sort((one, other) => one.cost - other.cost)) {
      const reach = isFresh(head) ? freshReach : Math.min(1.5, 0.9 + head.lost * 0.1)
      if (!free.has(seen) || !waiting.has(head) || far > reach) continue
      free.delete(seen)
      waiting.delete(head)
      goOn(picture, frame, head, seen)
    }
    for (const head of waiting) {
      head.lost++
      head.jumped = false
    }
    for (const seen of [...[...free].filter(({ score }) => score >= startScore), ...confirmed]) {
      if (this.#isOverFaces(seen)) continue
      const { angle, ...place } = seen
      const colours = coloursAt(picture, seen)
      const track = this.#open(frame, colours, this.#lostNear(seen, colours, frame))
      track.seen.push(seen)
      this.#heads.push({ track, place, angle, speed: { x: 0, y: 0 }, lost: 0, jumped: false, isSteady: true })
    }
    const { width, height } = picture
    this.#heads = this.#heads.filter(({ track, lost, place }) => {
      const { x, y, size } = place
      const isThere = lost < patience && Math.min(x, y, width - x, height - y) >= -size / 2
      if (!isThere) this.#lost.push({ track, place, frame })
      return isThere
    })
  }

  /** Two heads side by side can look like one large face around them. */
  #isOverFaces({ score, ...seen }: Seen): boolean {
    const isWithin = ({ x, y, size }: Place) =>
      size < 0.7 * seen.size && Math.hypot(x - seen.x, y - seen.y) < 0.6 * seen.size
    return score < clearScore && this.#heads.some(({ place, lost }) => !lost && isWithin(place))
  }

  #lostNear(seen: Seen, colours: readonly number[], frame: number): GrowingTrack[] {
    const waiting = this.#heads.flatMap(({ track, lost, place }) => (lost ? { track, place, frame } : []))
    return [...waiting, ...this.#lost].flatMap(({ track, place, frame: since }) => {
      const frames = frame - since
      const isNear = frames <= memory && apart(place, seen) < Math.min(3, 1.5 + frames * 0.04)
      const isLike = Math.abs(Math.log(seen.size / place.size)) < 0.5 && difference(colours, track.colours) < likeness
      return isNear && isLike ? track : []
    })
  }

  #open(from: number, colours: number[], after: GrowingTrack[]): GrowingTrack {
    const track: GrowingTrack = { from, seen: [], colours, after, trust: 0, checked: Number.NEGATIVE_INFINITY }
    this.#tracks.push(track)
    return track
  }

  /** Where two have met, each goes on as itself only if it still looks like itself. */
  #watchMeetings(picture: Pixels, frame: number): void {
    const heads = this.#heads
    const open = this.#meetings
    for (const [at, one] of heads.entries())
      for (const other of heads.slice(at + 1)) {
        const isKnown = open.some(({ heads }) => heads.includes(one) && heads.includes(other))
        if (isKnown || apart(one.place, other.place) > beside) continue
        const tracks = [one.track, other.track] as const
        const colours = [one.track.colours, other.track.colours] as const
        open.push({ heads: [one, other], colours, tracks, isMixed: false })
      }
    this.#meetings = open.filter((meeting) => {
      const [one, other] = meeting.heads
      const there = meeting.heads.filter((head) => heads.includes(head))
      const distance = apart(one.place, other.place)
      if (distance < before && ((one.lost && other.lost) || one.jumped || other.jumped)) meeting.isMixed = true
      if (there.length === 2 && (one.lost || other.lost || distance < parted)) return true
      if (!meeting.isMixed) return false
      // Whoever was hidden is looked for a while; then only one is left.
      const seen = there.filter(({ lost }) => !lost)
      const isClear = seen.every((head) => {
        const own = meeting.heads.indexOf(head)
        const now = coloursAt(picture, head.place)
        return difference(now, meeting.colours[own]!) < clearly * difference(now, meeting.colours[1 - own]!)
      })
      if (!isClear)
        for (const head of seen) {
          const last = head.track.seen.pop()!
          head.track = this.#open(frame, coloursAt(picture, head.place), [...meeting.tracks])
          head.track.seen.push(last)
        }
      return false
    })
  }
}

/** Whoever was seen once can be anywhere near on the next frame: how they move is not known yet. */
const isFresh = ({ track, lost }: Head): boolean => track.seen.length === 1 && lost < 2

function goOn(picture: Pixels, frame: number, head: Head, seen: Seen): void {
  const { track, speed, lost } = head
  const last = track.seen.findLast((one) => one)
  const kept = track.seen.length > 1 ? 0.5 : 0
  while (track.from + track.seen.length < frame) track.seen.push(null)
  track.seen.push(seen)
  if (last)
    head.speed = {
      x: mix((seen.x - last.x) / (lost + 1), speed.x, kept),
      y: mix((seen.y - last.y) / (lost + 1), speed.y, kept),
    }
  head.jumped = !lost && apart(head.place, seen) > mostJump
  head.place = { x: seen.x, y: seen.y, size: seen.size }
  head.angle = seen.angle
  head.lost = 0
  const now = coloursAt(picture, seen)
  track.colours = track.colours.map((value, at) => {
    const seen = now[at]!
    return seen === unknown ? value : value === unknown ? seen : value * 0.9 + seen * 0.1
  })
}

/** What lies outside of the picture has no colour. */
const unknown = -1

/** Hair, face and clothes, each as the mean of its place in shares of the face's brightness. */
function coloursAt({ width, height, data }: Pixels, { x, y, size }: Place): number[] {
  const colours: number[] = []
  for (const down of [-0.75, 0, 1.6]) {
    const sums = [0, 0, 0]
    let reads = 0
    for (let read = 0; read < 25; read++) {
      const column = Math.round(x + ((read % 5) / 4 - 0.5) * size * 0.7)
      const row = Math.round(y + (down + (Math.floor(read / 5) / 4 - 0.5) * 0.5) * size)
      if (column < 0 || row < 0 || column >= width || row >= height) continue
      const at = (row * width + column) * 4
      for (let channel = 0; channel < 3; channel++) sums[channel]! += data[at + channel]!
      reads++
    }
    colours.push(...sums.map((sum) => (reads > 8 ? sum / reads : unknown)))
  }
  const level = Math.max(20, (colours[3]! + colours[4]! + colours[5]!) / 3)
  return colours.map((value) => (value === unknown ? unknown : Math.min(2, value / level)))
}

/** How different hair and clothes of two people are, as far as both are known. */
export function difference(one: readonly number[], other: readonly number[]): number {
  const known = one.flatMap((value, at) => (value === unknown || other[at]! === unknown ? [] : value - other[at]!))
  return Math.sqrt(known.reduce((sum, value) => sum + value ** 2, 0) / Math.max(1, known.length))
}
