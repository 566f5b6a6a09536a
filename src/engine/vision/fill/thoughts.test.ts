/*
 * Feeds thoughtOver a grey wall with a round hole and a fake network that can paint a red disc
 * into it, to check that the disc is thought away and that disagreement raises the doubt.
 */
import { expect, test } from 'vitest'
import { type Seen, type Shown, seenSide } from '@/engine/vision/fill/material'
import { thoughtOver } from '@/engine/vision/fill/thoughts'

const count = seenSide * seenSide
const isHole = (at: number) => Math.hypot((at % seenSide) - 256, Math.floor(at / seenSide) - 256) < 120
const wall = 0.5
const isThing = (at: number) => Math.hypot((at % seenSide) - 256, Math.floor(at / seenSide) - 256) < 40

const hole = Uint8Array.from({ length: count }, (_, at) => (isHole(at) ? 1 : 0))
const seen: Seen = {
  colours: [0, 1, 2].map(() => Float32Array.from(hole, (value) => (value ? 0 : wall))),
  known: hole.map((value) => 1 - value),
  wanted: hole,
}

/** A network that goes on with the wall, and paints things into large holes. */
function painter(thingFor: (time: number) => number, large = 20_000) {
  let time = 0
  return async ({ colours, known }: Shown) => {
    const size = known.reduce((sum, value) => sum + 1 - value, 0)
    // The whole hole has about 45,000 open places, above 20,000, so it gets the thing; what is
    // opened again later has to be smaller to get plain wall. The time only moves on when a thing
    // is painted.
    const red = size > large ? thingFor(time++) : 0
    return colours.map((plane, channel) =>
      plane.map((value, at) => (known[at] ? value : wall + (isThing(at) && !channel ? red : 0))),
    )
  }
}

test('a thing that was painted into a hole is seen as strange, and goes', async () => {
  const { colours } = await thoughtOver(
    seen,
    painter(() => 0.4),
  )
  const strange = colours[0]!.filter((value, at) => isThing(at) && value > wall + 0.2)
  expect(strange.length).toBe(0)
})

test('what is painted differently each time is a guess', async () => {
  const sure = await thoughtOver(
    seen,
    painter(() => 0),
  )
  // With a limit of 0 every ask paints, so the four thoughts of the first round get reds of 1, 0,
  // 0.8 and 0.2.
  const unsure = await thoughtOver(
    seen,
    painter((time) => [0.5, -0.5, 0.3, -0.3][time % 4]!, 0),
  )
  expect(sure.doubt).toBeLessThan(0.3)
  expect(unsure.doubt).toBeGreaterThan(2 * sure.doubt)
})
