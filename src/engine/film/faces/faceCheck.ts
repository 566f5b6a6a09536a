import { type BodyModels, findBody } from '@/engine/film/faces/bodyLooks'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { personAround } from '@/engine/vision/personAround'
import type { Model } from '@/engine/vision/runtime'
import { modelInput } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

/** Asked a second time whether something is a face. */
export interface CheckModels {
  /** 192 × 192; finds a face's features, and says whether they are any. */
  readonly mesh: Model
  /** 256 × 256; finds people. */
  readonly segmenter: Model
  readonly bodies: BodyModels
}

/** Nothing at all, perhaps a face, likely one, surely one. */
export type Trust = 0 | 1 | 2 | 3

const meshSide = 192
const meshRoom = 1.5
const featureScore = 0.7
/** Above this the detector is believed alone: the model of the features refuses profiles. */
export const clearScore = 0.8
/** So much of its place belongs to somebody; where it is less than the second, nobody is there. */
const [somebody, nobody] = [0.6, 0.4]
/** So near to a face, in its size, a body has its head. */
const headReach = 0.3

/** Whether a face is one: lamps, wheels and emblems look like faces, too. */
export async function trustIn(picture: Pixels, seen: Seen, { mesh, segmenter, bodies }: CheckModels): Promise<Trust> {
  const person = await personAround(picture, { ...seen, angle: 0 }, segmenter)
  if (seen.score > clearScore) return person > somebody ? 3 : 1
  // A blurred face or one from the side still sits on a body.
  if ((await hasFeatures(picture, seen, mesh)) || (await sitsOnBody(picture, seen, bodies)))
    return person > somebody ? 2 : 1
  return person < nobody ? 0 : 1
}

/** What a look at one more frame adds to what was known: a knee looks like a head once, but not again. */
export const trustAfter = (known: Trust, now: Trust): Trust =>
  known === 2 && now === 2 ? 3 : (Math.max(known, now) as Trust)

async function sitsOnBody(picture: Pixels, seen: Seen, bodies: BodyModels): Promise<boolean> {
  const body = await findBody(picture, seen, bodies)
  return body !== null && Math.hypot(body.head.x - seen.x, body.head.y - seen.y) < headReach * seen.size
}

async function hasFeatures(picture: Pixels, { angle, ...place }: Seen, mesh: Model): Promise<boolean> {
  for (const lean of [angle, 0]) {
    const region = { ...place, size: place.size * meshRoom, angle: lean }
    const answers = await mesh(modelInput(picture, region, meshSide, 0, 1), [1, meshSide, meshSide, 3])
    if (1 / (1 + Math.exp(-answers.find(({ length }) => length === 1)![0]!)) > featureScore) return true
  }
  return false
}
