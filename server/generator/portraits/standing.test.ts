/*
 * Checks where a made-up person lands in a 300 by 400 frame when the photo cuts the body off. The
 * sitter is an opaque block with an ellipse for a face, so the expected rows and columns follow
 * from the arithmetic in standing and gathered.
 */
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import type { Sitter } from '@server/generator/portraits/sitter'
import { gathered, standing } from '@server/generator/portraits/standing'
import { expect, it } from 'vitest'

/** Somebody who fills the photo from its left to its right edge and down to the lower one. */
function sitter(width: number, height: number, x: number, y: number): Sitter {
  // The first 30 rows stay empty, as room above the head.
  const alpha = new Float32Array(width * height).fill(1, width * 30)
  const landmarks = new Float32Array(468 * 3)
  for (let at = 0; at < 468; at++) {
    const turn = (at / 468) * 2 * Math.PI
    landmarks[at * 3] = x + Math.cos(turn) * 50
    landmarks[at * 3 + 1] = y + Math.sin(turn) * 65
  }
  const mask = new Float32Array(width * height)
  const cut = { left: true, right: true, top: false, bottom: true }
  // Size and centre come after the spread, so they replace what faceStudy makes of the ellipse.
  return {
    ...{ picture: { ...emptyPicture(width, height), alpha }, skin: mask, hair: mask, depth: mask, cut },
    face: { ...faceStudy(landmarks), size: 100, centre: { x, y } },
    wears: { glasses: false, hat: false },
  }
}

it.each([
  ['wide photos', 400, 400, 200, 150],
  ['photos that end below the chin', 300, 240, 150, 140],
  ['people at the edge of a photo', 320, 420, 90, 160],
])('shows nothing behind a body that ends with the photo: %s', (_, width, height, x, y) => {
  const { picture, face } = standing(sitter(width, height, x, y), 300, 400, { face: 0.37, x: 0.5, y: 0.46 })
  const alphaAt = (column: number, row: number) => picture.alpha![row * 300 + column]!
  for (const row of [300, 350, 398]) expect([alphaAt(1, row), alphaAt(298, row)]).toEqual([1, 1])
  // With the face at column 90 the frame would begin at 90 - 135 = -45; it is held at 0, which
  // puts the face near column 100.
  expect(face.centre.x).toBeGreaterThan(60)
  expect(face.centre.x).toBeLessThan(240)
})

it.each([
  ['a little room stays above the hair', false],
  ['hair that the photo cuts off ends with the frame', true],
])('fills the frame with people whose photos end below the chin: %s', (_, top) => {
  const one = sitter(500, 330, 250, 220)
  const [person] = gathered(
    [{ ...one, cut: { ...one.cut, top } }],
    [{ face: 0.3, x: 0.5, y: 0.46, beside: 'left' }],
    300,
    400,
  )
  const { alpha } = person!.picture
  const first = Array.from({ length: 400 }, (_, row) => alpha![row * 300 + 200]!).findIndex((value) => value > 0.5)
  // Before closing in, the head starts near row 62. Coming about 1.07 times closer moves it to row
  // 40, a tenth of the frame; for hair that is cut off, about 1.19 times moves it to row 0. A -1
  // would mean an empty column.
  expect(first).toBeLessThan(top ? 12 : 60)
  expect(first).toBeGreaterThan(top ? -1 : 20)
})
