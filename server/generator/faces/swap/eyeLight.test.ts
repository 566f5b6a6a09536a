/*
 * Feeds `eyeLight` and `toothLight` short rows of brightness instead of pictures, and checks
 * mostly ratios and bounds, so that small changes of tuning do not break the tests.
 */
import { eyeLight, toothLight } from '@server/generator/faces/swap/eyeLight'
import { expect, it } from 'vitest'

/** One row of ten: white, an iris with a gleam in it, white. */
const eyeWith = (white: number, iris: number) =>
  [white, white, white, iris, 1, iris, iris, white, white, white].map((value) => value)

it('makes both whites of a face equally bright, and no gleam hard', () => {
  const light = Float32Array.from([...eyeWith(0.4, 0.1), ...eyeWith(0.62, 0.16)])
  // Each mask is as long as both rows together and is 1 only over its own ten places.
  const eyes = [0, 1].map((index) => light.map((_, at) => (Math.floor(at / 10) === index ? 1 : 0)))
  const lit = eyeLight(light, eyes, 0.65)
  expect(lit[0]).toBeGreaterThan(0.55)
  expect(Math.abs(lit[0]! - lit[10]!)).toBeLessThan(0.1)
  // Places 4 and 14 hold the gleams, at first 2.5 times as bright as the first white.
  for (const at of [4, 14]) expect(lit[at]).toBeLessThan(lit[at - 4]! * 1.3)
  for (const at of [3, 13]) expect(lit[at]).toBeLessThan(lit[at - 3]! * 0.4)
})

it('lifts the shade on a row of teeth, but leaves an open mouth dark', () => {
  const all = new Float32Array(10).fill(1)
  // Both rows start with the same 0.1, so only what lies around it can decide whether it is
  // lifted.
  const [smile, shout] = [0.8, 0.05].map((rest) => Float32Array.from([0.1, 0.8, 0.8, 0.8, ...Array(6).fill(rest)]))
  expect(toothLight(smile!, all, 0.8)(0)).toBeGreaterThan(0.2)
  expect(toothLight(smile!, all, 0.8)(1)).toBeCloseTo(0.8)
  expect(toothLight(shout!, all, 0.8)(0)).toBeLessThan(0.15)
})
