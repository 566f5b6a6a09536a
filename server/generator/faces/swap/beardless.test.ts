/*
 * Runs `slimmed` on a model face with a dark block of beard on one side, and reads single pixels
 * to see where the light background has moved in.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { slimmed } from '@server/generator/faces/swap/beardless'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('closes the place behind up to the jaw where a beard stood out, and only there', () => {
  const side = 320
  // The model's y grows upwards and that of a picture downwards, hence the minus.
  const face = faceStudy(
    Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
  )
  const [ear, jaw] = [face.at(93), face.at(172)]
  // A beard on the left side alone, as wide as the ear.
  const isHairy = (x: number, y: number) => y > ear.y + 10 && y < jaw.y + 40 && x < side / 2 && x > ear.x - 8
  const picture = emptyPicture(side, side, [0.9, 0.9, 0.9])
  const hairs = new Float32Array(side * side)
  for (let at = 0; at < hairs.length; at++) {
    if (!isHairy(at % side, Math.floor(at / side))) continue
    hairs[at] = 1
    for (const plane of planesOf(picture)) plane[at] = 0.1
  }
  // The picture goes in unshaved, so dark pixels that remain show what was not moved.
  const after = slimmed(picture, face, hairs)
  const greenAt = (x: number, y: number) => after.green[Math.round(y) * side + Math.round(x)]!
  const beside = Math.round((ear.y + jaw.y) / 2) + 12
  // At this height the ear's column lies outside the narrowing jaw, so it is filled from farther
  // out.
  expect(greenAt(ear.x, beside)).toBeGreaterThan(0.8)
  expect(greenAt(side / 2 - 10, beside)).toBeCloseTo(0.1)
  // Without hairs on this side every way is 0, and its pixels are skipped.
  expect(after.green.filter((_, at) => at % side > side / 2).every((value) => value > 0.89)).toBe(true)
})
