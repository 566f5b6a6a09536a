import { resized } from '@/engine/vision/sampling'
import { reducedMask, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { largestPieces } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** Colours are compared at this size. */
const side = 240
/** With places at most so far away, in both directions; of them every second one. */
const [reach, step] = [30, 2]
/** Colours of one kind lie so close together, over all channels from 0 to 255. */
const alike = 30
/** So many places of its colour make something a part of its surroundings. */
const enough = 8

/** What is left of a mark by so much can hold another thing, */
const worthLook = 0.08
/** which was meant as well when so much of it is marked. */
const wholeThing = 0.8

/**
 * Of a mark around the thing that is meant: the thing, what the surroundings don't have, and other whole things, which
 * `thingIn` finds.
 */
export async function paintedAround(
  picture: Pixels,
  marked: Uint8ClampedArray,
  meant: Uint8ClampedArray,
  thingIn: (part: Uint8ClampedArray) => Promise<Uint8ClampedArray | undefined>,
): Promise<Uint8ClampedArray> {
  const painted = withoutSurroundings(picture, marked, meant)
  const left = marked.map((value, at) => (painted[at]! > 127 ? 0 : value))
  for (const part of largestPieces(left, picture.width, picture.height, 3).slice(0, 2)) {
    if (sumOf(part) < worthLook * sumOf(marked)) continue
    const thing = await thingIn(part)
    const seen = thing?.map((value, at) => Math.min(value, marked[at]!))
    if (!seen || sumOf(seen) < wholeThing * sumOf(thing!)) continue
    for (let at = 0; at < painted.length; at++) painted[at] = Math.max(painted[at]!, seen[at]!)
  }
  return painted
}

/**
 * Nobody paints exactly up to an edge, and many draw a circle around a thing. Of what was painted beside the thing that is
 * meant this keeps what the surroundings don't have too, such as the thin legs of a chair or a shadow.
 */
function withoutSurroundings(picture: Pixels, marked: Uint8ClampedArray, meant: Uint8ClampedArray): Uint8ClampedArray {
  const scale = Math.min(1, side / Math.max(picture.width, picture.height))
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  const { data } = resized(picture, width, height)
  const small = (mask: Uint8ClampedArray) => reducedMask(mask, picture.width, wholeOf(picture), width, height)
  const [painted, thing] = [small(marked), small(meant)]
  const isAround = painted.map((value, at) => (value < 0.1 && thing[at]! < 0.1 ? 1 : 0))
  const strange = new Float32Array(painted.length)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (painted[at]! < 0.1 || thing[at]! > 0.5) continue
      let found = 0
      for (let row = Math.max(0, y - reach); row <= Math.min(height - 1, y + reach) && found < enough; row += step) {
        for (let column = Math.max(0, x - reach); column <= Math.min(width - 1, x + reach); column += step) {
          const other = row * width + column
          if (!isAround[other]) continue
          let away = 0
          for (let channel = 0; channel < 3; channel++)
            away += Math.abs(data[at * 4 + channel]! - data[other * 4 + channel]!)
          if (away < alike) found++
        }
      }
      if (found < enough) strange[at] = 1
    }
  }
  const kept = windowMeans(strange, width, height, 1).map((value) => (value > 0.4 ? 1 : 0))
  const whole = stretched(kept, width, height, picture.width, picture.height)
  return marked.map((value, at) => Math.max(meant[at]!, value * Math.min(1, whole[at]! * 2)))
}
