/*
 * Checks hair edges on painted pictures of 240 by 240 pixels, where the true share of hair is
 * known at a given pixel. The first case blends skin into hair by a known ramp and hands
 * `thinnedAtSkin` a mask that is wrong on both sides. The second hands `withWisps` a mask that
 * stops short of half-transparent hair, before two kinds of wall. Bounds are loose, since soft
 * edges give no exact values.
 */
import { canon } from '@server/generator/characters/face'
import { thinnedAtSkin } from '@server/generator/faces/hairline'
import { faceStudy } from '@server/generator/faces/study'
import { withWisps } from '@server/generator/faces/wisps'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'
import { clamp, mix } from '@/platform/numbers'

const [width, height, size] = [240, 240, 150]
/**
 * Rows count downwards, so y is turned over; the landmarks lie flat as x, y, z triples.
 */
const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [120 + x * 10, 190 - y * 10, -z * 10])))
const [skinColour, hairColour] = [
  [0.8, 0.6, 0.5],
  [0.1, 0.07, 0.06],
]

it('lets hair thin out into the skin, whatever line the mask ends by', () => {
  // Hair down to row 110, skin from row 126, and a brow.
  const isBrow = (x: number, y: number) => y > 150 && y < 158 && x > 90 && x < 150
  // Row 118 gives (126 - 118) / 16 = 0.5, half hair and half skin.
  const hairAt = (x: number, y: number) => (isBrow(x, y) ? 1 : clamp((126 - y) / 16))
  // The mask takes a piece of the forehead on the left, and misses hair on the right.
  const maskedTo = (x: number) => (x < 80 ? 134 : x < 160 ? 118 : 100)
  const picture = emptyPicture(width, height)
  const plane = (value: (x: number, y: number) => number) =>
    new Float32Array(width * height).map((_, at) => value(at % width, Math.floor(at / width)))
  for (const [index, values] of planesOf(picture).entries())
    values.set(plane((x, y) => mix(skinColour[index]!, hairColour[index]!, hairAt(x, y))))
  const share = plane((x, y) => (y < maskedTo(x) ? 1 : 0))
  const skin = plane((x, y) => (y < maskedTo(x) || isBrow(x, y) ? 0 : 1))
  const thinned = thinnedAtSkin(
    picture,
    face,
    share,
    skin,
    plane((x, y) => (isBrow(x, y) ? 1 : 0)),
  )
  const at = (x: number, y: number) => thinned[y * width + x]!
  // At x = 200 the mask ends at row 100, so hair at row 108 must be added; at x = 40 it reaches
  // row 134, so row 130 must be cleared.
  for (const x of [40, 120, 200]) {
    expect(at(x, 80)).toBeGreaterThan(0.95)
    expect(at(x, 108)).toBeGreaterThan(0.8)
    expect(at(x, 130)).toBeLessThan(0.1)
  }
  // The ramp holds 10 / 16 = 0.625 here, so neither a full nor an empty share would do.
  expect(at(120, 116)).toBeGreaterThan(0.2)
  expect(at(120, 116)).toBeLessThan(0.9)
  // The brow has the full hair colour: only the last argument tells it apart.
  expect(at(120, 154)).toBeLessThan(0.05)
})

it('takes wisps before a calm wall along, but no pattern that looks like hair', () => {
  const plane = (value: (x: number, y: number) => number) =>
    new Float32Array(width * height).map((_, at) => value(at % width, Math.floor(at / width)))
  const share = plane((_, y) => (y > 100 ? 1 : 0))
  /** Half-transparent hair stands off to row 92. */
  const seenBefore = (wallAt: (x: number, y: number) => number) => {
    const picture = emptyPicture(width, height)
    for (const [index, values] of planesOf(picture).entries())
      values.set(plane((x, y) => mix(wallAt(x, y), hairColour[index]!, y > 100 ? 1 : y > 92 && x < 120 ? 0.6 : 0)))
    return withWisps(
      picture,
      size,
      share,
      plane(() => 0),
    )
  }
  const calm = seenBefore(() => 0.8)
  expect(calm[96 * width + 60]).toBeGreaterThan(0.4)
  expect(calm[96 * width + 180]).toBeLessThan(0.05)
  // Here 22 + 12 is even, so the pixel lies in a dark square of 0.1, close to the hair's colour.
  expect(seenBefore((x, y) => (((x >> 3) + (y >> 3)) % 2 ? 0.8 : 0.1))[96 * width + 180]).toBeLessThan(0.05)
})
