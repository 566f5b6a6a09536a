import type { Sessions } from '@/engine/vision/trained/session'
import { type Answer, answersTo, type SeenPicture, worthOf } from '@/engine/vision/trained/tapModel'
import type { Middle } from '@/engine/vision/trained/votes'
import { sumOf } from '@/platform/numbers'

/** All lengths are sizes of a head. So far apart the picture is tapped, from so far below the heads. */
const distance = 0.6
const below = 2
/** Heads whose heights differ by more are no row. */
const mostUneven = 1.5
/** Legs are no farther to a side of their head. */
const mostBeside = 3
/** A part of a body is read so well, seen so surely by the models of bodies, and has so many squares of a head. */
const least = { worth: 0.85, shown: 0.9, size: 0.4 }
/** Who claims a place by this much keeps it. */
const owned = 2
const given = 8

interface Part {
  places: number[]
  from: number
  until: number
}

/**
 * Legs of people who sit side by side are claimed by nobody, or by the neighbour whose chest is above them. They lie in the
 * order of the heads: when there are as many of them as people, each gets their own.
 */
export async function withLegs(
  claims: Answer[],
  shown: Float32Array,
  seenPicture: SeenPicture,
  heads: Middle[],
  sessions: Sessions,
): Promise<Answer[]> {
  const { width, height } = claims[0]!
  const scale = width / seenPicture.width
  const row = heads
    .map(({ x, y, size }, index) => ({ x: x * scale, y: y * scale, size: size * scale, index }))
    .sort((one, other) => one.x - other.x)
  const size = row.map((head) => head.size).sort((one, other) => one - other)[row.length >> 1]!
  const heights = row.map(({ y }) => y)
  const lowest = Math.max(...heights)
  if (lowest - Math.min(...heights) > mostUneven * size) return claims

  const isOpen = (at: number) => shown[at]! > 0.5 && claims.every(({ values }) => values[at]! < owned)
  const parts: Part[] = []
  const read = new Uint8Array(shown.length)
  const step = Math.max(3, distance * size)
  for (let y = lowest + below * size; y < height; y += step)
    for (let x = step / 2; x < width; x += step) {
      const tapped = Math.floor(y) * width + Math.floor(x)
      if (read[tapped] || !isOpen(tapped)) continue
      const [, ...readings] = await answersTo(seenPicture, [{ x: x / scale, y: y / scale, inside: true }], sessions)
      const found = readings
        .filter((reading) => worthOf(reading) > least.worth)
        .map(({ values }) => Array.from(values.keys()).filter((at) => values[at]! > 0))
        .filter(
          (places) =>
            places.length > least.size * size ** 2 &&
            sumOf(places.map((at) => shown[at]!)) > least.shown * places.length &&
            places.filter(isOpen).length > places.length / 2,
        )
        .sort((one, other) => other.length - one.length)[0]
      if (!found) continue
      for (const at of found) read[at] = 1
      const across = found.map((at) => at % width).sort((one, other) => one - other)
      parts.push({ places: found, from: across[0]!, until: across.at(-1)! })
    }

  const legs = besideEachOther(parts)
  const isTheirs = legs.every(
    ({ from, until }, index) => Math.abs((from + until) / 2 - (row[index]?.x ?? 0)) < mostBeside * size,
  )
  if (legs.length !== row.length || !isTheirs) return claims
  const result = claims.map((claim) => ({ ...claim, values: claim.values.slice() }))
  for (const [place, { places }] of legs.entries())
    for (const at of places.filter(isOpen))
      for (const [index, { values }] of result.entries())
        values[at] = index === row[place]!.index ? given : Math.min(values[at]!, -given)
  return result
}

/** What lies above each other, such as thighs and shins, is one person's. From left to right. */
function besideEachOther(parts: Part[]): Part[] {
  const columns: Part[] = []
  for (const part of parts.toSorted((one, other) => other.until - other.from - (one.until - one.from))) {
    const column = columns.find(
      ({ from, until }) => Math.min(until, part.until) - Math.max(from, part.from) > (part.until - part.from) / 2,
    )
    if (column) column.places = [...column.places, ...part.places]
    else columns.push({ ...part })
  }
  return columns.sort((one, other) => one.from - other.from)
}
