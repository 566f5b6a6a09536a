import type { Shown } from '@/engine/vision/fill/material'
import type { Idea } from '@/engine/vision/fill/patchwork'
import { stretched, stretchedRows, windowMeans } from '@/engine/vision/trained/colourFit'

/** The network sees squares of this size. */
export const seenSide = 512
const count = seenSide * seenSide

type Ask = (seen: Shown) => Promise<Float32Array[]>

/**
 * What the network thinks that the hole shows, the calmest thought first. Into large holes it paints things that never were
 * there, so there it sees the photo smaller as well, and in a mirror. In a small one its first thought is right.
 */
export async function ideasOf(seen: Shown, ask: Ask, isSmall: boolean): Promise<Idea[]> {
  const thoughts = isSmall
    ? [await ask(seen)]
    : [await fromAfar(seen, ask, 4), await fromAfar(seen, ask, 2), await ask(seen), await inMirror(seen, ask)]
  return thoughts.map(ideaOf)
}

const ideaOf =
  (planes: Float32Array[]): Idea =>
  (width, height) => {
    const colours = new Float32Array(width * height * 3)
    for (const [channel, plane] of planes.entries())
      stretchedRows(plane, seenSide, seenSide, width, height, (row, y) => {
        for (let x = 0, to = y * width * 3 + channel; x < width; x++, to += 3) colours[to] = row[x]! * 255
      })
    return colours
  }

async function inMirror({ colours, known }: Shown, ask: Ask) {
  return (await ask({ colours: colours.map(mirrored), known: mirrored(known) })).map(mirrored)
}

function mirrored<Plane extends Float32Array | Uint8Array>(plane: Plane): Plane {
  const result = plane.slice() as Plane
  for (let at = 0; at < result.length; at += seenSide) result.subarray(at, at + seenSide).reverse()
  return result
}

/**
 * Seen several times smaller, among its own mirror images, the photo shows no hole that is too large to go on into. Each
 * image gets an answer, and their mean is calm.
 */
async function fromAfar({ colours, known }: Shown, ask: Ask, times: number) {
  const side = seenSide / times
  const fold = (place: number) => (Math.floor(place / side) % 2 ? side - 1 - (place % side) : place % side)
  const places = Int32Array.from(
    { length: count },
    (_, at) => fold(Math.floor(at / seenSide)) * side + fold(at % seenSide),
  )
  const few = smaller(known, times)
  const answer = await ask({
    colours: colours.map((plane) => {
      const small = smaller(plane, times)
      return Float32Array.from(places, (place) => small[place]!)
    }),
    known: Uint8Array.from(places, (place) => (few[place]! > 0.999 ? 1 : 0)),
  })
  return answer.map((plane, channel) => {
    const small = new Float32Array(side * side)
    for (let at = 0; at < plane.length; at++) small[places[at]!]! += plane[at]! / times ** 2
    const large = windowMeans(stretched(small, side, side, seenSide, seenSide), seenSide, seenSide, 2)
    return large.map((value, at) => (known[at] ? colours[channel]![at]! : value))
  })
}

function smaller(values: Float32Array | Uint8Array, times: number): Float32Array {
  const side = seenSide / times
  const result = new Float32Array(side * side)
  for (let at = 0; at < values.length; at++)
    result[Math.floor(at / seenSide / times) * side + Math.floor((at % seenSide) / times)]! += values[at]! / times ** 2
  return result
}
