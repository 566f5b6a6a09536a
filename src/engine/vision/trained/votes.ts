import { boxOf } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import { type Answer, answersTo, type SeenPicture, worthOf } from '@/engine/vision/trained/tapModel'
import { sumOf } from '@/platform/numbers'

/** The middle of a head and its size, in pixels of the picture. */
export interface Middle {
  x: number
  y: number
  size: number
}

/** Taps lie so far apart, in sizes of a head, and there are at most so many of them for each. */
const distance = 0.55
const mostTaps = 16
const rounds = 5
/** Whoever claims a place by this much needs no votes. */
const undisputed = 8
/** Places that so many good readings have covered are settled. */
const settled = 1.2
/** A reading is somebody's who claims so much of it, less when it shows their head; and others so much less. */
const leastClaimed = 0.3
const leastWithHead = 0.2
const mostShared = 0.4
/**
 * A thing is nobody's when the models of bodies mostly do not see it, and the claim on it is not sure enough to make up for
 * that: the edge of a table, not black trousers.
 */
const mostlySeen = 0.5
const leastBelieved = 1.1
/** What is at least so large, in squares of a head, and begins beside one is somebody else, whose head was not found. */
const leastStranger = 3
/**
 * What covers somebody's chest is theirs, even if somebody behind claims it: so far below a head and to both sides, in its
 * sizes, in at least so many rows. An arm before it is not that wide.
 */
const chest = { down: [1.4, 1.7, 2, 2.3, 2.6], aside: 0.45 }
const leastRows = 3
/** How much a vote of all changes a claim. */
const power = 12

/**
 * Claims end where clothes do, or go on into a neighbour's. So wherever they are in doubt the picture is tapped: what a tap
 * takes for one thing, such as a pair of trousers, votes as a whole for the one who claims most of it. `against` speaks
 * against everybody, and `shown` is how much the models of bodies see somebody.
 */
export async function voted(
  claims: Answer[],
  against: Float32Array,
  shown: Float32Array,
  seenPicture: SeenPicture,
  heads: Middle[],
  sessions: Sessions,
): Promise<Answer[]> {
  const { width, height } = claims[0]!
  const scale = width / seenPicture.width
  const middles = heads.map(({ x, y, size }) => ({ x: x * scale, y: y * scale, size: size * scale }))
  const usual = middles.map(({ size }) => size).sort((one, other) => one - other)[middles.length >> 1]!
  const leads = claims.map((_, index) => leadOf(claims, index, against))
  const shares = claims.map(({ values }) => values.map((value) => 1 / (1 + Math.exp(-value))))
  const votes = claims.map(() => new Float32Array(against.length))
  const all = new Float32Array(against.length)

  const isOpen = (at: number) =>
    all[at]! < settled &&
    (against[at]! < 0 || claims.some(({ values }) => values[at]! > 0)) &&
    !leads.some((lead) => lead[at]! > undisputed)
  const step = Math.max(3, distance * usual)
  const taps: { x: number; y: number }[] = []
  for (let y = step / 2; y < height; y += step) for (let x = step / 2; x < width; x += step) taps.push({ x, y })
  // Each round goes over the whole picture, so that the last ones are the least missed.
  const spread = Array.from({ length: rounds }, (_, round) =>
    taps.filter((_, index) => index % rounds === round),
  ).flat()
  let left = mostTaps * heads.length
  for (const { x, y } of spread) {
    if (!isOpen(Math.floor(y) * width + Math.floor(x))) continue
    if (left-- === 0) break
    // The first answer is for questions of several points.
    const [, ...readings] = await answersTo(seenPicture, [{ x: x / scale, y: y / scale, inside: true }], sessions)
    for (const reading of readings) {
      const places = Array.from(reading.values.keys()).filter((at) => reading.values[at]! > 0)
      const owner = ownerOf(places, shares, shown, middles, width)
      if (owner === null) continue
      const worth = worthOf(reading) ** 2
      for (const at of places) {
        all[at]! += worth
        if (owner >= 0) votes[owner]![at]! += worth
      }
    }
  }
  return claims.map((claim, index) => ({
    ...claim,
    values: claim.values.map((value, at) => value + (power * (2 * votes[index]![at]! - all[at]!)) / (1 + all[at]!)),
  }))
}

/** By how much one claim is above all others and above what speaks against everybody. */
export function leadOf(claims: Answer[], index: number, against: Float32Array, damped = false): Float32Array {
  const own = claims[index]!.values
  return own.map((value, at) => {
    let rival = against[at]!
    for (const [other, { values }] of claims.entries()) if (other !== index) rival = Math.max(rival, values[at]!)
    return damped ? Math.min(value, value - rival) : value - rival
  })
}

/** Whose places these are: -1 for a stranger's, nothing where that is not clear. */
function ownerOf(
  places: number[],
  shares: Float32Array[],
  shown: Float32Array,
  heads: Middle[],
  width: number,
): number | null {
  if (!places.length) return null
  const known = new Set(places)
  const held = heads.flatMap(({ x, y }, index) => (known.has(Math.floor(y) * width + Math.floor(x)) ? index : []))
  if (held.length > 1) return null
  const meanOf = (values: Float32Array) => sumOf(places.map((at) => values[at]!)) / places.length
  const claimed = shares.map(meanOf)
  const isOn = (x: number, y: number) => known.has(Math.floor(y) * width + Math.floor(x))
  const wearers = heads.flatMap(({ x, y, size }, index) => {
    const aside = chest.aside * size
    const rows = chest.down.filter((down) => isOn(x - aside, y + down * size) && isOn(x + aside, y + down * size))
    return rows.length >= leastRows ? index : []
  })
  const wearer = held.length || wearers.length !== 1 ? undefined : wearers[0]
  const owner = held[0] ?? wearer ?? claimed.indexOf(Math.max(...claimed))
  const { x, y, size } = heads[owner]!
  const box = boxOf(places, width)
  if (!held.length) {
    const isBeside = box.y < y + size / 2 && Math.abs(box.x + box.width / 2 - x) > size
    if (isBeside && places.length > leastStranger * size ** 2) return -1
    const seen = meanOf(shown)
    if (seen < mostlySeen && claimed[owner]! + seen < leastBelieved) return -1
  }
  if (wearer !== undefined) return owner
  const rival = Math.max(0, ...claimed.filter((_, index) => index !== owner))
  const least = held.length ? leastWithHead : leastClaimed
  return claimed[owner]! < least || rival > mostShared * claimed[owner]! ? null : owner
}
