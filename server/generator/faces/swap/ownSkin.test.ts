/*
 * Lays a flat grey face over flat skin with one darkened pixel, and checks which picture wins at
 * the cheek and at the eye.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { onOwnSkin } from '@server/generator/faces/swap/ownSkin'
import { type Colour, emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
const none = new Float32Array(side * side)
const headWith = (picture: Picture) => ({ picture, face, covered: none, beard: none, guessed: none, glasses: none })
const skin: Colour = [0.8, 0.62, 0.52]

it('leaves cheeks their freckles and takes the eyes, and plain skin where a laugh was', () => {
  const old = emptyPicture(side, side, skin)
  const { x, y } = face.at(205)
  const cheek = Math.round(y) * side + Math.round(x)
  // Landmark 205 is one of the points around the mouth, so this pixel lies in the part that gives
  // way as the smiles differ.
  for (const plane of planesOf(old)) plane[cheek]! *= 0.7
  const fresh = emptyPicture(side, side, [0.3, 0.3, 0.3])
  // Measured against skin six columns further on, an untouched mark gives about 0.7 and plain skin
  // 1.
  const freckleAt = ({ green }: Picture, at: number) => green[at]! / green[at + 6]!
  const [alike, unlike] = [0, 1].map((smiles) =>
    onOwnSkin(fresh, headWith(fresh), headWith(old), emptyPicture(side, side, skin), smiles),
  ) as [Picture, Picture]
  expect(freckleAt(alike, cheek)).toBeLessThan(0.85)
  expect(freckleAt(unlike, cheek)).toBeGreaterThan(0.95)
  const eye = face.at(159)
  expect(alike.green[Math.round(eye.y) * side + Math.round(eye.x)]).toBeCloseTo(0.3)
  // One digit allows 0.05 either way, so the cheek must keep the 0.62 of the skin and not the grey
  // 0.3.
  expect(alike.green[cheek + 6]).toBeCloseTo(skin[1], 1)
})
