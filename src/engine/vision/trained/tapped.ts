import { bodiesAt } from '@/engine/vision/trained/bodiesAt'
import { bodiesSeen } from '@/engine/vision/trained/bodiesSeen'
import { partOf, reducedMask, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { drawnIn, type Reading, readingsOf } from '@/engine/vision/trained/readings'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Studied } from '@/engine/vision/trained/studied'
import { sumOf } from '@/platform/numbers'

/** What is smaller than so much of a known thing is a part of it; if nothing is, the second limit counts. */
const partShares = [0.8, 0.9]
/** Somebody's outline is less sure than a thing's: hair, and what they sit on. */
const sureBody = 0.82
/** Who has a face is known already, and known better than by an answer that is less sure than this. */
const surePerson = 0.9
/** So much of a shape looks like hair, skin and clothes where it is somebody. */
const bodyShare = 0.6
/** Around a shape so much more is looked at for that, in shares of its size. */
const room = 0.3
/** So much of somebody can be missing in an answer, in shares of what is there. */
const mostMissing = 0.25
/** A shape that lies by more than this outside of a known person is another one. */
const contradicting = 0.15

/** What lies at a place, in shares of width and height; `partOf` is the share of a thing of which only a part is meant. */
export async function thingAt(
  place: { x: number; y: number },
  all: Studied,
  sessions: Sessions,
  partOf?: number,
): Promise<Uint8ClampedArray | null> {
  const { picture, seenPicture, heads, people } = all
  const [x, y] = [place.x * picture.width, place.y * picture.height]
  const readings = await readingsOf(seenPicture, { x, y, inside: true }, sessions)
  const drawn = (reading: Reading) => drawnIn(picture, reading)
  if (partOf !== undefined) {
    const [part] = partShares.flatMap((most) => readings.filter(({ share }) => share < partOf * most))
    return part ? drawn(part) : null
  }

  const at = Math.floor(y) * picture.width + Math.floor(x)
  const tapped = people.people.findIndex((mask) => mask[at]! > 127)
  const [meant, bodies] = await meantReading(readings, all)
  if (!meant) return null
  const shown = facesIn(meant, all)
  const index = shown.length === 1 ? shown[0]! : tapped
  if (index < 0) return drawn(wholeBody(meant, bodies ?? (await bodyShares(meant, all)), all))
  const person = people.people[index]!
  const isAnother = (reading: Reading) => beyond(reading, person, all) > contradicting
  if (tapped < 0 && isAnother(meant)) return drawn(meant)
  if (heads.length > 1) {
    // In a crowd what is known of somebody can be somebody else's, who shows no face.
    const others = shown.length ? [meant] : readings.filter((reading) => !facesIn(reading, all).length)
    const another = others.find((reading) => isSure(reading, all) && isAnother(reading))
    if (another) return drawn(another)
  }
  if (heads[index]!.faceless) return person
  // With what was missed of them, such as an outstretched hand.
  const whole = (await bodiesAt(person, people.people, all, sessions))[index]!
  if (!shown.length || isAnother(meant)) return whole
  const more = drawn(meant)
  return whole.map((value, to) => Math.max(value, more[to]!))
}

/** Whether a reading can be a whole person. */
const isSure = (reading: Reading, all: Studied): boolean =>
  !reading.isGround && reading.steady > (facesIn(reading, all).length ? surePerson : sureBody)

/** The likeliest reading, of somebody the whole person and not only the shirt; and where somebody is, if that was asked. */
async function meantReading(
  readings: readonly Reading[],
  all: Studied,
): Promise<[meant?: Reading, bodies?: Float32Array]> {
  const single = readings.filter((reading) => facesIn(reading, all).length < 2)
  const [likeliest = readings[0]] = single
  const larger = single
    .filter((reading) => reading.share > likeliest!.share && isSure(reading, all))
    .sort((one, other) => other.share - one.share)
  if (!likeliest || !larger.length) return [likeliest]
  const bodies = await bodyShares(larger[0]!, all)
  const whole = isBody(likeliest, bodies) && larger.find((reading) => isBody(reading, bodies))
  return [whole || likeliest, bodies]
}

const isBody = ({ inside, share }: Reading, bodies: Float32Array): boolean =>
  inside.reduce((sum, value, at) => sum + value * bodies[at]!, 0) > bodyShare * share * inside.length

/** Somebody without a face gets what the shape lacks of them, such as an arm before dark ground. */
function wholeBody(reading: Reading, bodies: Float32Array, all: Studied): Reading {
  const { inside, answer } = reading
  const { width, height } = answer
  if (!isBody(reading, bodies)) return reading
  const free = reducedMask(all.people.nobody, all.picture.width, wholeOf(all.picture), width, height)
  const missing = inside.map((value, at) => (!value && bodies[at]! > sureBody && free[at]! > 0.5 ? 1 : 0))
  const near = windowMeans(Float32Array.from(inside), width, height, 1)
  const beside = Uint8Array.from(near, (value) => (value > 0 ? 1 : 0))
  const added = piecesOn(missing, beside, width, height)
  // Much more than a limb is somebody else.
  if (sumOf(added) > mostMissing * reading.share * inside.length) return reading
  const values = answer.values.map((value, at) => (added[at] ? Math.max(value, 1) : value))
  return { ...reading, inside: inside.map((value, at) => value | added[at]!), answer: { ...answer, values } }
}

/** How much each place in and around a shape shows somebody, in the size of the shape. */
async function bodyShares({ inside, answer: { width, height } }: Reading, { picture, models }: Studied) {
  const mask = Uint8ClampedArray.from(inside, (value) => value * 255)
  const { width: across, height: down } = partOf(mask, width, height, 0)!
  const part = partOf(mask, width, height, Math.round(room * Math.max(across, down)))!
  const scale = picture.width / width
  const [x, y] = [Math.floor(part.x * scale), Math.floor(part.y * scale)]
  const box = {
    x,
    y,
    width: Math.min(picture.width - x, Math.round(part.width * scale)),
    height: Math.min(picture.height - y, Math.round(part.height * scale)),
  }
  return bodiesSeen(picture, [box], models, width, height)
}

/** Whose faces a shape holds. */
function facesIn({ inside, answer: { width } }: Reading, { heads, picture }: Studied): number[] {
  const scale = width / picture.width
  const holds = ({ box }: (typeof heads)[number]) =>
    inside[Math.floor((box.y + box.height / 2) * scale) * width + Math.floor((box.x + box.width / 2) * scale)]
  return heads.flatMap((head, index) => (holds(head) ? index : []))
}

/** How much of a shape lies outside of a person. */
function beyond(
  { inside, share, answer: { width, height } }: Reading,
  person: Uint8ClampedArray,
  { picture }: Studied,
) {
  const known = reducedMask(person, picture.width, wholeOf(picture), width, height)
  return inside.reduce((sum, value, at) => sum + value * (1 - known[at]!), 0) / (share * inside.length)
}
