/*
 * Paints a wall with fine grain, puts a blue hole in it and sometimes a dark thing or pattern, and
 * asks plainGround for the ground behind the hole. Results are measured as distance from the
 * wall's formula, so its gradient counts neither as error nor as grain. Where the surroundings are
 * no single plain surface, null is expected.
 */
import { expect, test } from 'vitest'
import { plainGround } from '@/engine/vision/fill/plain'

const [width, height] = [512, 384]
const isHole = (x: number, y: number) => x > 200 && x < 300 && y > 90 && y < 260
const places = Array.from({ length: width * height }, (_, at) => [at % width, Math.floor(at / width)] as const)
/**
 * Whole numbers from -6 to 6, the same on each run; evenly spread they deviate by about 3.7, which
 * the limits of 3 and 4.5 below enclose.
 */
const grain = (x: number, y: number) => ((Math.imul(y * width + x + 1, 48_271) >>> 8) % 13) - 6
/** A yellow wall that gets darker to the right. */
const wall = (x: number) => [230 - x / 8, 190 - x / 8, 60 - x / 16]

function groundOf(thing: (x: number, y: number) => boolean, amongThings = true, rough = 1) {
  const colours = Float32Array.from(
    places.flatMap(([x, y]) => {
      // Blue is far from wall and thing alike, so colour taken from the hole itself would show up
      // in the means.
      if (isHole(x, y)) return [20, 20, 200]
      return thing(x, y) ? [40, 30, 30] : wall(x).map((value) => value + rough * grain(x, y))
    }),
  )
  const wanted = Uint8Array.from(places, ([x, y]) => (isHole(x, y) ? 1 : 0))
  return plainGround({ width, height, colours, known: wanted.map((value) => 1 - value), wanted }, amongThings)
}

/** How far the mean of a part of the hole lies from the wall, and how much grain it has. */
function seenIn(colours: Float32Array, isPart: (x: number, y: number) => boolean) {
  const away = places.flatMap(([x, y], at) =>
    isHole(x, y) && isPart(x, y) ? wall(x).map((value, c) => colours[at * 3 + c]! - value) : [],
  )
  const mean = away.reduce((sum, value) => sum + value, 0) / away.length
  return { mean, grain: Math.sqrt(away.reduce((sum, value) => sum + (value - mean) ** 2, 0) / away.length) }
}

test('on a wall the light and the grain go on from border to border', () => {
  const ground = groundOf(() => false)
  expect(ground?.isAll).toBe(true)
  // The strips at the borders catch a flat fill: red falls from about 205 to 193 across the hole,
  // so one mean colour would be some 6 off at either side.
  for (const isPart of [
    () => true,
    (x: number) => x < 205,
    (x: number) => x > 295,
    (_: number, y: number) => y > 250,
  ]) {
    const { mean, grain } = seenIn(ground!.colours, isPart)
    expect(Math.abs(mean)).toBeLessThan(1.5)
    expect(grain).toBeGreaterThan(3)
    expect(grain).toBeLessThan(4.5)
  }
})

test('beside a thing that meets the hole a stain becomes wall, and the thing stays', () => {
  const ground = groundOf((x, y) => x > 260 && y > 180)
  expect(ground?.isAll).toBe(false)
  // A fill made elsewhere: the thing is right, but the wall is 20 too dark and has no grain.
  const made = Float32Array.from(
    places.flatMap(([x, y]) => (x > 260 && y > 180 ? [40, 30, 30] : wall(x).map((value) => value - 20))),
  )
  const mixed = ground!.under(made)
  expect(Math.abs(seenIn(mixed, (x, y) => x < 230 && y < 150).mean)).toBeLessThan(2)
  expect(mixed[(240 * width + 290) * 3]).toBeLessThan(60)
})

test('beside a thing a large hole is filled with a smooth wall, but not with a lawn, which lacks its blades then', () => {
  const thing = (x: number, y: number) => x > 260 && y > 180
  expect(groundOf(thing, false, 0.5)).not.toBeNull()
  // The same lawn twice, with grain up to 18 either way: only the flag decides between ground and
  // null.
  expect(groundOf(thing, true, 3)).not.toBeNull()
  expect(groundOf(thing, false, 3)).toBeNull()
})

test.each([
  ['two walls', (x: number) => x > 250],
  ['tiles', (x: number, y: number) => ((x >> 4) + (y >> 4)) % 2 === 0],
])('%s are no plain ground', (_, thing) => {
  expect(groundOf(thing)).toBeNull()
})
