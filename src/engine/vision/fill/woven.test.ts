/*
 * Weaves grey squares of 256 pixels whose hole is 99 pixels wide and high, about 15% of the area
 * and so well over the 3% below which `woven` hands the painting straight back. One test measures
 * roughness inside and outside the hole, then repeats this with a hole far darker than its ground;
 * the other looks for broken lines.
 */
import { expect, test } from 'vitest'
import { woven } from '@/engine/vision/fill/woven'

const side = 256
const isHole = (at: number) => Math.abs((at % side) - 128) < 50 && Math.abs(Math.floor(at / side) - 128) < 50

/** Rough ground with a hole that was filled with this light and hardly any detail. */
function painted(light: number) {
  const plane = Float32Array.from({ length: side * side }, (_, at) => {
    // Grain runs from -0.2 to 0.196 and is the same on each run. The hole keeps a fifth of it, so
    // with light 0 nothing painted there exceeds 0.04.
    const grain = (((Math.imul(at, 48_271) >>> 8) % 100) - 50) / 250
    return isHole(at) ? light + grain / 5 : 0.5 + grain
  })
  const wanted = Uint8Array.from(plane, (_, at) => (isHole(at) ? 1 : 0))
  return { planes: [plane, plane, plane], wanted, known: wanted.map((value) => 1 - value) }
}

const roughness = (plane: Float32Array, isMeant: (at: number) => boolean) => {
  // `subarray(1)` makes `value` the pixel after `plane[at]`. Steps over the hole's edge become 0
  // and are then left out of the mean.
  const steps = Array.from(plane.subarray(1), (value, at) => (isMeant(at) && isMeant(at + 1) ? value - plane[at]! : 0))
  return Math.sqrt(steps.reduce((sum, value) => sum + value * value, 0) / steps.filter(Boolean).length)
}

test('a large hole in rough ground gets as rough as the ground, unless nothing like it is in the photo', () => {
  const { planes, ...where } = painted(0.5)
  const [plane] = woven(planes, where, side)
  const around = roughness(plane!, (at) => !isHole(at))
  expect(roughness(plane!, isHole) / around).toBeGreaterThan(0.7)
  expect(plane!.filter((_, at) => !isHole(at))).toEqual(planes[0]!.filter((_, at) => !isHole(at)))

  const dark = painted(0)
  const [kept] = woven(dark.planes, dark, side)
  const inner = (at: number) => isHole(at - 20) && isHole(at + 20) && isHole(at - 20 * side) && isHole(at + 20 * side)
  expect(Math.max(...kept!.filter((_, at) => inner(at)))).toBeLessThan(0.06)
})

test('lines that no part of the photo can continue stay as they were painted', () => {
  // Boards that run together towards a point above the photo.
  const plane = Float32Array.from({ length: side * side }, (_, at) => {
    // A line's spacing grows from about 8.8 pixels at row 79 to 11.8 at row 177, so detail from
    // another row doesn't fit.
    const [x, y] = [at % side, Math.floor(at / side)]
    return 0.5 + 0.3 * Math.sin((200 * (x - 128)) / (y + 200))
  })
  const wanted = Uint8Array.from(plane, (_, at) => (isHole(at) ? 1 : 0))
  const [kept] = woven([plane, plane, plane], { wanted, known: wanted.map((value) => 1 - value) }, side)
  const broken = plane.filter((value, at) => Math.abs(kept![at]! - value) > 0.2)
  expect(broken.length / 99 ** 2).toBeLessThan(0.02)
})
