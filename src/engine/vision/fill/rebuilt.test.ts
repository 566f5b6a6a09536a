/*
 * Hides part of a synthetic striped room and checks whether `rebuilt` fills the hole from the
 * photo or declines. `built` paints the hole with a given colour, lets a fake network answer from
 * that painting and measures the mean error against the room. Both tests share the same masks, so
 * only the painted colour decides the outcome.
 */
import { expect, test } from 'vitest'
import type { Shown } from '@/engine/vision/fill/material'
import { rebuilt } from '@/engine/vision/fill/rebuilt'

const side = 512
const inHole = (at: number) => at % side >= 120 && at % side < 330 && at >= 190 * side
/** People who stay beside it. */
const isHidden = (at: number) => at % side >= 330 && at >= 90 * side
/** A dark post before a blind, in some light from the right. */
const room = (at: number) => {
  const [x, y] = [at % side, Math.floor(at / side)]
  if (x >= 200 && x < 250) return x % 17 < 3 ? 0.15 : 0.3
  return (y % 24 < 4 ? 0.55 : 0.8) + x / 5000
}
const planes = (colour: (at: number) => number) =>
  [0, 0, 0].map(() => Float32Array.from({ length: side * side }, (_, at) => colour(at)))

/**
 * About 45% stays known and 26% is wanted, within the limits of `rebuilt` (at most 50% and at
 * least 3%); larger masks here could bring null for that reason alone.
 */
const known = Uint8Array.from({ length: side * side }, (_, at) => (inHole(at) || isHidden(at) ? 0 : 1))
const wanted = known.map((_, at) => (inHole(at) ? 1 : 0))
const seen = { colours: planes((at) => (known[at] ? room(at) : 0)), known, wanted }

/** What comes of a hole that was painted so, and how far it is from the room there. */
async function built(colour: (at: number) => number) {
  const painted = planes((at) => (inHole(at) ? colour(at) : room(at)))
  // Pixels not shown as known come from the painting, so whatever is left open counts with its
  // melted colour.
  const ask = async ({ colours, known: shown }: Shown) =>
    colours.map((plane, channel) => plane.map((value, at) => (shown[at] ? value : painted[channel]![at]!)))
  const result = await rebuilt(seen, { planes: painted, strangeness: 0.3 }, ask, side)
  if (!result) return null
  let [away, count] = [0, 0]
  for (let at = 0; at < known.length; at++) {
    if (!inHole(at)) continue
    away += Math.abs(result.planes[0]![at]! - room(at))
    count++
  }
  return away / count
}

test('a post and a blind go on through a hole where the network let them melt', async () => {
  // The post's right edge drifts from column 240 at row 190 to about 267 at the bottom, and the
  // slats are gone.
  const melted = (at: number) => (at % side > 195 && at % side < 240 + (at / side - 190) / 12 ? 0.3 : 0.77)
  expect(await built(melted)).toBeLessThan(0.045)
})

test('what the photo has nowhere is not replaced by what it has', async () => {
  expect(await built(() => 0)).toBeNull()
})
