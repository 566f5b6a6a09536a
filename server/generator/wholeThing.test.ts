/*
 * Draws small pictures from formulas and checks which pixels the three functions add to a thing's
 * mask. The formulas that draw a shape also tell which pixels belong to it, so results are judged
 * by shares and counts, with room for blurred or angular edges.
 */
import { emptyPicture } from '@server/generator/pixels/picture'
import { stemsOf, whiskersOf, withoutBays } from '@server/generator/wholeThing'
import { expect, test } from 'vitest'

const [width, height] = [200, 120]
/**
 * The lamp's arm lies on a circle of radius 64 around (100, 80), which passes through this centre:
 * hypot(50, 40) is about 64. So the arm meets the shade.
 */
const isShade = (x: number, y: number) => Math.hypot(x - 150, y - 40) < 14

/** A dark lamp before a light wall. */
function lampWith(isThin: (x: number, y: number) => boolean) {
  const picture = emptyPicture(width, height)
  const thing = new Float32Array(width * height)
  const thin: number[] = []
  for (let at = 0; at < thing.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    thing[at] = isShade(x, y) ? 1 : 0
    // Pixels inside the shade are left out, so the share counts only what had to be found.
    if (!thing[at] && isThin(x, y)) thin.push(at)
    for (const plane of [picture.red, picture.green, picture.blue]) plane[at] = thing[at] || isThin(x, y) ? 0.1 : 0.8
  }
  const stems = stemsOf(picture, thing)
  return thin.filter((at) => stems[at]! > 0.5).length / thin.length
}

test.each([
  [
    'the bent arm of a lamp goes with its shade',
    (x: number, y: number) => Math.abs(Math.hypot(x - 100, y - 80) - 64) < 2 && y < 80 && x < 150,
    1,
  ],
  ['a cable elsewhere stays', (x: number, y: number) => Math.abs(y - 100) < 2 && x < 120, 0],
  ['a wide board behind it stays', (x: number, y: number) => Math.abs(y - 40) < 9 && x < 150, 0],
])('%s', (_, isThin, share) => {
  // One digit means a difference below 0.05: over 95% of the arm, under 5% of cable or board.
  expect(lampWith(isThin)).toBeCloseTo(share, 1)
})

test('faint whiskers go with an animal, and the ground beside them stays', () => {
  const picture = emptyPicture(width, height, [0.4, 0.5, 0.3])
  const animal = Float32Array.from(picture.red, (_, at) =>
    Math.hypot((at % width) - 90, Math.floor(at / width) - 60) < 30 ? 1 : 0,
  )
  const isWhisker = (at: number) =>
    Math.abs(Math.floor(at / width) - 60 - ((at % width) - 120) * 0.2) < 0.8 && at % width > 120 && at % width < 146
  for (const plane of [picture.red, picture.green, picture.blue])
    for (let at = 0; at < plane.length; at++) if (isWhisker(at)) plane[at]! += 0.15
  const found = whiskersOf(picture, animal)
  // The animal ends at x = 120; starting past 128 keeps its outline out of the count.
  const places = Array.from(found.keys()).filter((at) => at % width > 128)
  const whisker = places.filter(isWhisker)
  expect(whisker.filter((at) => found[at]).length / whisker.length).toBeGreaterThan(0.8)
  // Of 71 × 120 = 8520 places, fewer than 400 may be marked, so marking the ground fails.
  expect(places.filter((at) => found[at]).length).toBeLessThan(400)
})

test('a saucer is whole though a piece of its rim was not seen', () => {
  const isSaucer = (at: number) => Math.hypot((at % width) - 100, Math.floor(at / width) - 60) < 50
  const isMissing = (at: number) => Math.hypot((at % width) - 55, Math.floor(at / width) - 40) < 12
  const seen = Float32Array.from({ length: width * height }, (_, at) => (isSaucer(at) && !isMissing(at) ? 1 : 0))
  const whole = withoutBays(seen, width)
  const wrong = Array.from(whole.keys()).filter((at) => whole[at] !== (isSaucer(at) ? 1 : 0))
  // The missing piece is over 200 pixels, so an unfilled rim fails too.
  expect(wrong.length).toBeLessThan(100)
})
