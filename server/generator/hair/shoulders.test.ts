/*
 * A flat, hand-made head with nothing but hair on its right checks that `bodyBehind` carries the
 * visible left shoulder over to that side. `outlineOf` builds the masks and coordinates in pixels,
 * with y growing downwards, and returns the outline's height in each column, which the test
 * compares at equal distances from the middle.
 */
import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Head } from '@server/generator/hair/head'
import { bodyBehind } from '@server/generator/hair/shoulders'
import { expect, test } from 'vitest'

const [width, height, size, middle, chin] = [200, 160, 50, 100, 60]
const plane = (valueAt: (x: number, y: number) => number) =>
  Float32Array.from({ length: width * height }, (_, at) => valueAt(at % width, Math.floor(at / width)))
const none = plane(() => 0)

/** The outline of somebody whose left shoulder is seen at this height, `raised` above its usual one, and whose right one hair hides. */
function outlineOf(raised: number): Float32Array {
  const centre = { x: middle, y: chin - size / 2 }
  const sides = new Map<number, number>([
    [place.leftSide, -size / 2],
    [place.rightSide, size / 2],
  ])
  // Only the sides of the face get places of their own, equally far from the centre; other
  // landmarks fall on it.
  const at = (index: number) => ({ ...centre, x: middle + (sides.get(index) ?? 0) })
  const axes = { right: { x: 1, y: 0 }, down: { x: 0, y: 1 } }
  const face = { size, centre, chin: { x: middle, y: chin }, at, ...axes } as unknown as FaceStudy
  // The cloth drops 0.4 pixels per column outwards: unraised from y 80 in column 70 to 88 in
  // column 50, raised by 0.4 from the chin's own 60.
  const top = (x: number) => chin + size * (0.4 - raised) + 0.4 * (middle - x - 30)
  const hair = plane((x, y) => (x > 80 && y > 20 ? 1 : 0))
  const clothes = plane((x, y) => (x <= 70 && x > 45 && y > top(x) ? 1 : 0))
  const parts = { hair, allHair: hair, face: none, facial: none, allSkin: none, things: none, clothes }
  const picture = { width, height, red: none, green: none, blue: none }
  const across = plane((x) => (x - middle) / size)
  const down = plane((_, y) => (y - centre.y) / size)
  const head = { picture, face, parts, across, down, chin: 0.5, sides: [0.5, 0.5] } as unknown as Head
  return bodyBehind(head, hair).outline
}

test.each([
  ['hangs', 0],
  ['is drawn up to the chin', 0.4],
])('where one shoulder %s, the hidden one falls from the neck outwards like it', (_, raised) => {
  const outline = outlineOf(raised)
  for (const away of [30, 40, 50]) expect(Math.abs(outline[middle + away]! - outline[middle - away]!)).toBeLessThan(2)
  // A positive difference is a fall: over 30 columns more than 6 pixels, half the slope of the
  // cloth.
  expect(outline[middle + 50]! - outline[middle + 20]!).toBeGreaterThan(0.2 * 30)
})
