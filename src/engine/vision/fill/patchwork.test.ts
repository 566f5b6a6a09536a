/*
 * Paints grey pictures with a gap in the middle, has patchwork fill the gap and measures what it
 * made, partly against the picture without the gap. The photo helper gives that whole picture and
 * the scene cut from it, a flat idea stands in for a guess at the content, and a mean over the gap
 * gives the number to judge.
 */
import { expect, test } from 'vitest'
import { type Idea, patchwork, type Scene } from '@/engine/vision/fill/patchwork'

const [width, height] = [220, 180]
/**
 * 69 by 89 places, about 78 thick as patchwork reckons (2 * 6141 / 157). That is above its 72, so
 * work starts in a halved copy.
 */
const isHole = (x: number, y: number) => Math.abs(x - 110) < 35 && y > 60 && y < 150
const grain = (x: number, y: number) => ((Math.imul(y * width + x + 1, 48_271) >>> 8) % 100) - 50

function photo(lightAt: (x: number, y: number) => number, isKnown = (x: number, y: number) => !isHole(x, y)) {
  const truth = new Float32Array(width * height * 3)
  const known = new Uint8Array(width * height)
  const wanted = new Uint8Array(width * height)
  for (let at = 0; at < known.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    truth.fill(lightAt(x, y), at * 3, at * 3 + 3)
    known[at] = isKnown(x, y) ? 1 : 0
    wanted[at] = isHole(x, y) ? 1 : 0
  }
  // Unknown places turn black, so the truth cannot leak into the fill.
  const scene: Scene = { width, height, colours: truth.map((value, at) => value * known[(at / 3) | 0]!), known, wanted }
  return { truth, scene }
}

const even =
  (light: number): Idea =>
  (across, down) =>
    new Float32Array(across * down * 3).fill(light)

/** Over all places of the hole. */
function meanOf(scene: Scene, value: (at: number) => number): number {
  const places = Array.from(scene.wanted.keys()).filter((at) => scene.wanted[at])
  return places.reduce((sum, at) => sum + value(at * 3), 0) / places.length
}

const fill = (scene: Scene, ...ideas: Idea[]) => patchwork(scene, ideas, async () => {})

test('a hole in rough ground gets as rough as the ground, though the idea of it was calm', async () => {
  const { scene, truth } = photo((x, y) => 120 + grain(x >> 1, y >> 1))
  const made = await fill(scene, even(120))
  // Six values on is two pixels to the right, so always in the next 2 by 2 block of grain.
  const steps = (colours: Float32Array) => meanOf(scene, (at) => Math.abs(colours[at]! - colours[at + 6]!))
  expect(steps(made) / steps(truth)).toBeGreaterThan(0.7)
})

test('a horizon and the boards of a wall go on behind what was taken away', async () => {
  // The hole spans rows 61 to 149 and hides both the dark rows 72 to 74 and the edge at 100.
  const { scene, truth } = photo((x, y) => (y < 100 ? (y % 18 < 3 ? 60 : 170) : 90) + grain(x, y) / 10)
  const made = await fill(scene, even(130))
  // One colour for everything would be away by 40.
  expect(meanOf(scene, (at) => Math.abs(made[at]! - truth[at]!))).toBeLessThan(12)
})

test('of two ideas the one is taken that the photo can show', async () => {
  const { scene } = photo((x, y) => 60 + grain(x, y) / 5)
  const made = await fill(scene, even(230), even(60))
  expect(meanOf(scene, (at) => made[at]!)).toBeLessThan(80)
})

test('where nothing of the photo may be copied the idea itself is shown', async () => {
  const { scene } = photo(
    () => 0,
    () => false,
  )
  // Without wanted places the mean would be 0 / 0, which is NaN.
  expect(meanOf(scene, (at) => at)).toBeGreaterThan(0)
  const made = await fill(scene, even(77))
  expect(meanOf(scene, (at) => made[at]!)).toBe(77)
})
