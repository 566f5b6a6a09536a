/*
 * Checks how holes in made-up grey photos get filled. Each test gives one function for the light
 * of the photo and one for what is painted in the hole, fills the scene, and then measures the
 * result inside the hole only, mostly against what the hole hides. The grain is drawn once for all
 * tests, so a place has the same grain whenever it is asked for.
 */
import { expect, test } from 'vitest'
import type { Scene } from '@/engine/vision/fill/material'
import { shifted } from '@/engine/vision/fill/shifts'
import { randomIntegers } from '@/engine/vision/randomIntegers'

const [width, height] = [220, 180]
/**
 * The hole is 69 by 89 pixels, 6141 in all. That is below `mostOpen`, so these scenes are filled
 * in full size, without smaller copies.
 */
const isHole = (x: number, y: number) => Math.abs(x - 110) < 35 && y > 60 && y < 150
const random = randomIntegers()
const grains = Float32Array.from({ length: width * height }, () => random(100) - 50)
const grain = (x: number, y: number) => grains[y * width + x]!

type Light = (x: number, y: number) => number

/** What the hole hides, and the same photo with something painted there. */
function photo(lightAt: Light, painted: Light, isKnown = true) {
  const places = Array.from(grains.keys(), (at) => [at % width, Math.floor(at / width)] as const)
  const truth = Float32Array.from({ length: grains.length * 3 }, (_, at) => lightAt(...places[Math.floor(at / 3)]!))
  const wanted = Uint8Array.from(places, (place) => (isHole(...place) ? 1 : 0))
  const known = wanted.map((value) => (isKnown ? 1 - value : 0))
  const scene: Scene = {
    ...{ width, height, known, wanted },
    colours: truth.map((value, at) => (wanted[Math.floor(at / 3)] ? painted(...places[Math.floor(at / 3)]!) : value)),
  }
  // `valueAt` gets the index of a pixel's red value. The photos are grey, so one channel stands
  // for all three.
  const mean = (valueAt: (at: number) => number) => {
    const inside = Array.from(wanted.keys()).filter((at) => wanted[at])
    return inside.reduce((sum, at) => sum + valueAt(at * 3), 0) / inside.length
  }
  return { truth, scene, mean }
}

/**
 * With a doubt of 0.5 a difference from the painting counts 0.16 / 0.5 - 0.1 = 0.22.
 */
const fill = async (scene: Scene) => (await shifted(scene, 0.5, async () => {})).colours

test.each([
  ['a hole in rough ground gets as rough as the ground, though what was painted there is calm', false],
  ['but a face is not seen a second time', true],
])('%s', async (_, isFace) => {
  const { scene, truth, mean } = photo(
    (x, y) => 120 + grain(x >> 1, y >> 1),
    () => 120,
  )
  const made = await fill({ ...scene, once: new Uint8Array(width * height).fill(isFace ? 1 : 0) })
  // Grains here are two pixels wide, so the step is taken over two pixels (6 values) and always
  // ends in another grain.
  const steps = (colours: Float32Array) => mean((at) => Math.abs(colours[at]! - colours[at + 6]!))
  expect(steps(made) / steps(truth) > 0.8).toBe(!isFace)
})

test('a horizon and the boards of a wall go on behind what was taken away', async () => {
  const boards: Light = (x, y) => (y < 100 ? (y % 18 < 3 ? 60 : 170) : 90) + grain(x, y) / 10
  const { scene, truth, mean } = photo(boards, (_, y) => (y < 100 ? 150 : 90))
  const made = await fill(scene)
  // What was painted is away by 16.
  expect(mean((at) => Math.abs(made[at]! - truth[at]!))).toBeLessThan(8)
})

test('pieces from a darker part of a wall get the light of the place that they fill', async () => {
  // Light rises by 35 over 70 pixels. The even painting alone would be off by about 8.6 on
  // average, too much for the limit below.
  const { scene, truth, mean } = photo(
    (x, y) => 90 + x / 2 + grain(x, y) / 10,
    () => 145,
  )
  const made = await fill(scene)
  expect(mean((at) => Math.abs(made[at]! - truth[at]!))).toBeLessThan(8)
})

test('a lamp beside the hole is not set into it a second time', async () => {
  const isLamp: (x: number, y: number) => boolean = (x, y) => Math.abs(x - 40) < 9 && y > 80 && y < 140
  const { scene, mean } = photo(
    (x, y) => (isLamp(x, y) ? 20 : 200) + grain(x, y) / 10,
    () => 200,
  )
  const made = await fill(scene)
  expect(mean((at) => (made[at]! < 150 ? 1 : 0))).toBe(0)
})

test.each([
  ['a pole that only the painting lacks ends in the air', (x: number) => Math.abs(x - 110) < 9, true],
  ['an even wall has no end', () => false, false],
])('%s', async (_, isPole, isCut) => {
  const { scene } = photo(
    (x, y) => (isPole(x) ? 20 : 200) + grain(x, y) / 10,
    () => 200,
  )
  const { severed } = await shifted(scene, 0.5, async () => {})
  // Cuts are divided by the root of the hole's 6141 pixels, about 78, so 0.15 takes 12 of them.
  expect(severed > 0.15).toBe(isCut)
})

test('where nothing of the photo may be copied the painting stays', async () => {
  const { scene, mean } = photo(
    () => 0,
    () => 77,
    false,
  )
  // An empty hole would give NaN here and fail.
  expect(mean((at) => at)).toBeGreaterThan(0)
  const made = await fill(scene)
  expect(mean((at) => made[at]!)).toBe(77)
})
