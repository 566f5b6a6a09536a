/*
 * Builds a grey scene of smooth wall over grainy floor, cuts a hole across both, and hands
 * `detailed` a flat thought, so roughness measured in the hole can only come from the photo around
 * it.
 */
import { expect, test } from 'vitest'
import { detailed } from '@/engine/vision/fill/detail'
import { type Scene, type Seen, seenSide } from '@/engine/vision/fill/material'

const side = 2 * seenSide
const isHole = (x: number, y: number) => x > 400 && x < 640 && y > 300 && y < 700
/**
 * Repeatable from −20 to 20: the first two pixels give 4 and −12.
 */
const grain = (x: number, y: number) => ((Math.imul(y * side + x + 1, 48_271) >>> 8) % 41) - 20
/** A smooth wall above a rough floor. */
const lightAt = (x: number, y: number) => (y < side / 2 ? 200 : 90 + grain(x, y))

test('a fill gets the grain of what it shows: a floor its own, a wall none', () => {
  const scene: Scene = {
    width: side,
    height: side,
    colours: new Float32Array(side * side * 3),
    known: new Uint8Array(side * side),
    wanted: new Uint8Array(side * side),
  }
  for (let y = 0, at = 0; y < side; y++)
    for (let x = 0; x < side; x++, at++) {
      const inHole = isHole(x, y)
      scene.known[at] = inHole ? 0 : 1
      scene.wanted[at] = inHole ? 1 : 0
      scene.colours.fill(inHole ? 0 : lightAt(x, y), at * 3, at * 3 + 3)
    }
  // One place stands for two pixels each way, so place (x, y) samples pixel (2x, 2y).
  const inHole = Uint8Array.from({ length: seenSide ** 2 }, (_, at) =>
    isHole(2 * (at % seenSide), 2 * Math.floor(at / seenSide)) ? 1 : 0,
  )
  // From 0 to 1, while the scene's colours run to 255.
  const thought = Float32Array.from(inHole, (_, at) => (Math.floor(at / seenSide) < seenSide / 2 ? 200 : 90) / 255)
  // `colours` may stay empty because `detailed` reads only the two masks.
  const seen: Seen = { colours: [], known: inHole.map((value) => 1 - value), wanted: inHole }
  const made = detailed(scene, seen, [thought, thought, thought])
  // Mean red step between horizontal neighbours, kept clear of the hole's edges.
  const stepsIn = (top: number, bottom: number) => {
    let [sum, size] = [0, 0]
    for (let y = top; y < bottom; y++)
      for (let x = 420; x < 620; x++, size++) sum += Math.abs(made[(y * side + x) * 3]! - made[(y * side + x + 1) * 3]!)
    return sum / size
  }
  expect(stepsIn(320, 480)).toBeLessThan(0.5)
  expect(stepsIn(540, 680)).toBeGreaterThan(9)
})
