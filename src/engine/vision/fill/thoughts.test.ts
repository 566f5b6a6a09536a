import { expect, test } from 'vitest'
import type { Seen, Shown } from '@/engine/vision/fill/material'
import { seenSide, thoughtOver } from '@/engine/vision/fill/thoughts'

const inHole = (at: number) => Math.abs((at % seenSide) - 256) < 80 && Math.abs(Math.floor(at / seenSide) - 256) < 80
const planes = (valueAt: (at: number) => number) =>
  [0, 1, 2].map(() => Float32Array.from({ length: seenSide * seenSide }, (_, at) => valueAt(at)))
/** A wall with soft stripes. */
const wall = (at: number) => 0.6 + 0.1 * Math.sin((at % seenSide) / 12)
const wanted = Uint8Array.from({ length: seenSide * seenSide }, (_, at) => (inHole(at) ? 1 : 0))
const seen: Seen = { colours: planes(wall), known: wanted.map((value) => 1 - value), wanted }
const isFigure = (at: number) => Math.hypot((at % seenSide) - 240, Math.floor(at / seenSide) - 256) < 25

async function painted(answers: ((shown: Shown) => (at: number) => number)[], somebody = false) {
  let asked = 0
  const ask = async (shown: Shown) => {
    const answer = answers[Math.min(asked++, answers.length - 1)]!(shown)
    return shown.colours.map((plane) => plane.map((value, at) => (shown.known[at] ? value : answer(at))))
  }
  // Finds a person wherever it is dark.
  const bodies = async ({ width, height, data }: { width: number; height: number; data: Uint8ClampedArray }) => ({
    width,
    height,
    data: Float32Array.from({ length: width * height }, (_, at) => (data[at * 4]! < 140 ? 1 : 0)),
  })
  const {
    planes: [red],
  } = await thoughtOver(seen, ask, somebody ? bodies : undefined)
  let most = 0
  for (let at = 0; at < red!.length; at++) if (inHole(at)) most = Math.max(most, Math.abs(red![at]! - wall(at)))
  return { asked, most }
}

test('an invented figure is painted over, and a plain wall is asked for once', async () => {
  expect((await painted([() => wall])).asked).toBe(1)
  const figure = () => (at: number) => (isFigure(at) ? 0 : wall(at))
  const { most } = await painted([figure, figure, () => wall])
  expect(most).toBeLessThan(0.1)
})

test('somebody who was painted into the hole goes, although the colours are those of the photo', async () => {
  const figure = () => (at: number) => (isFigure(at) ? 0.52 : wall(at))
  expect((await painted([figure, () => wall], true)).asked).toBeGreaterThan(1)
})

test('where the network only invents things it sees the photo from farther away', async () => {
  const middle = 256 * seenSide + 256
  const invented = (shown: Shown) => () => (shown.known[middle] ? 0.6 : 0)
  expect((await painted([invented])).most).toBeLessThan(0.15)
})
