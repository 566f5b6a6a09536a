import { type Body, type BodyModels, findBody, followBody } from '@/engine/film/faces/bodyLooks'
import { apart, look, type Place, type Seen } from '@/engine/film/faces/faceLooks'
import { type Grey, greyOf, moved, type Speed } from '@/engine/film/faces/headMotion'
import type { Model } from '@/engine/vision/runtime'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Where the cover of one head belongs on one frame. */
export interface Spot extends Place {
  readonly angle: number
  readonly by: 'face' | 'body' | 'motion'
  /** How much larger than the head the cover has to be. */
  readonly room: number
}

export interface HeadModels {
  readonly detector: Model
  readonly bodies: BodyModels
}

/** Other people's faces on a frame, and weak answers that were thought to be this one. */
export interface Around {
  readonly others: readonly Seen[]
  readonly hints: readonly Seen[]
}

/** Each frame on which neither face nor body is seen adds so much to the cover. */
const growth = 0.04
const mostRoom = 1.5
const faceScore = 0.6
/** Two heads so close to each other can be taken for each other. */
export const touching = 1.5
const faceOnBody = 0.3
const leastLikeness = 0.55
/** Above this the picture counts more than the body. */
const clearLikeness = 0.75

/**
 * Follows a head over frames on which its face was not found, forwards or back: by a faint face, by the body, and where both
 * are hidden by what the picture does there.
 */
export class HeadFollower {
  #body: Body | null = null
  #grey: Grey
  /** How large head and body were when both were seen. */
  readonly #usual: { size: number; region: number }
  /** So many frames it was only worked out. */
  blind = 0

  constructor(
    public spot: Spot,
    picture: Pixels,
    public speed: Speed,
    readonly models: HeadModels,
  ) {
    this.#grey = greyOf(picture)
    this.#usual = { size: spot.size, region: 0 }
  }

  async next(picture: Pixels, { others, hints }: Around): Promise<Spot> {
    const { spot: before, speed } = this
    const { detector, bodies } = this.models
    const isFree = (place: { x: number; y: number }, room = 0.45) =>
      !others.some((other) => apart(other, { ...place, size: before.size }) < room)
    const grey = greyOf(picture)
    const found = moved(this.#grey, grey, before, speed)
    this.#grey = grey
    // Behind somebody else the picture shows how that one moves.
    const likeness = isFree(found, 0.8) ? found.likeness : 0
    const to = likeness < leastLikeness ? { ...before, x: before.x + speed.x, y: before.y + speed.y } : found

    // Where the picture moves on clearly, the body may not say something else.
    const pace = Math.hypot(speed.x, speed.y) / before.size
    const reach = (likeness > clearLikeness ? 0.5 : 0.9 + pace) + Math.min(2, this.blind * 0.1)
    const isNear = (place: { x: number; y: number }) =>
      apart({ ...place, size: before.size }, { ...to, size: before.size }) < reach && isFree(place)
    // At the edge of the picture hands and half a body mislead: only a clear face counts there.
    const isAtEdge = Math.min(to.x, to.y, picture.width - to.x, picture.height - to.y) < before.size * 0.3
    let body = !isAtEdge && this.#body ? await followBody(picture, this.#body.region, bodies) : null
    if (body && !isNear(body.head)) body = null
    if (!isAtEdge && !body && (this.blind < 3 || Math.floor(this.blind) % 4 === 0))
      body = await findBody(picture, { ...to, size: before.size }, bodies)
    // Of two who stand close to each other a body can be the other one's.
    if (body && !(isNear(body.head) && isFree(body.head, 0.7))) body = null
    if (body && !this.#body) Object.assign(this.#usual, { size: before.size, region: body.region.size })
    this.#body = body

    const view = { ...(body?.head ?? to), size: before.size * 2.6, angle: before.angle }
    const faint = body || isAtEdge ? [] : hints.filter((seen) => apart(seen, { ...to, size: before.size }) < 0.5)
    const face = [...(await look(picture, view, detector, body ? faceOnBody : faceScore)), ...faint].find(
      (seen) =>
        isNear(seen) &&
        Math.abs(Math.log(seen.size / before.size)) < 0.5 &&
        (!body || apart(seen, { ...body.head, size: before.size }) < 0.6),
    )
    const next = this.#spotOf(face, body, to)
    // A body right beside somebody who is seen is mostly theirs, and would lead on for ever.
    const isBorrowed = next.by === 'body' && others.some((other) => apart(other, next) < touching)
    if (next.by === 'motion') this.blind += likeness < leastLikeness ? 1.5 : 1
    else this.blind = isBorrowed ? this.blind + 1 : 0
    const kept = next.by === 'motion' ? 0.85 : 1
    this.speed = { x: (kept * (speed.x + next.x - before.x)) / 2, y: (kept * (speed.y + next.y - before.y)) / 2 }
    // Who goes over the edge often comes back there: the cover waits on it.
    const edge = next.size / 2
    const [x, y] = [clamp(next.x, -edge, picture.width + edge), clamp(next.y, -edge, picture.height + edge)]
    this.spot = { ...next, x, y }
    return this.spot
  }

  #spotOf(face: Seen | undefined, body: Body | null, to: { x: number; y: number }): Spot {
    const { spot: before } = this
    const usual = this.#usual
    if (face) {
      if (body) Object.assign(usual, { size: face.size, region: body.region.size })
      // A faint face tells little about how the head leans.
      const angle = before.angle + (face.angle - before.angle) * (face.score > 0.7 ? 1 : 0.3)
      return { x: face.x, y: face.y, size: face.size, angle, by: 'face', room: face.score > 0.5 ? 1 : 1.15 }
    }
    if (body) {
      // The head keeps its share of the body.
      const size = usual.size * clamp(body.region.size / usual.region, 0.7, 1.4)
      return { ...body.head, size: before.size * 0.8 + size * 0.2, by: 'body', room: 1.12 }
    }
    const room = Math.min(mostRoom, Math.max(1.1, before.room) + growth)
    return { ...before, x: to.x, y: to.y, by: 'motion', room }
  }
}
