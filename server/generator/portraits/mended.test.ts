import { type FaceParts, faceStudy } from '@server/generator/faces/study'
import type { Colour } from '@server/generator/pixels/picture'
import { emptyPicture } from '@server/generator/pixels/picture'
import { withoutPlace, withoutRedEyes } from '@server/generator/portraits/mended'
import { expect, it } from 'vitest'
import { irises } from '@/engine/vision/faceDetails'

const side = 240
const black: Colour = [0.1, 0.08, 0.07]
const grey: Colour = [0.62, 0.61, 0.6]

/** A face in a wide disc of hair before a wall, with a spot of `spot` beside the chin and one above the forehead. */
function portrait(hairColour: Colour, wall: Colour, spot: Colour, isCloth = false) {
  const picture = { ...emptyPicture(side, side), alpha: new Float32Array(side * side) }
  const landmarks = new Float32Array(468 * 3)
  for (let at = 0; at < 468; at++) landmarks.set([120, 120, 0], at * 3)
  for (const [index, x, y] of [
    [33, 100, 110],
    [263, 140, 110],
    [10, 120, 85],
    [152, 120, 155],
    [234, 85, 120],
    [454, 155, 120],
  ] as const)
    landmarks.set([x, y, 0], index * 3)
  const hair = new Float32Array(side * side)
  const inner = new Float32Array(side * side)
  const clothes = new Float32Array(side * side)
  for (let at = 0; at < hair.length; at++) {
    const [x, y] = [at % side, Math.floor(at / side)]
    const inFace = Math.hypot(x - 120, (y - 120) / 1.2) < 32
    const inHair = Math.hypot(x - 120, y - 110) < 65
    const inSpot = Math.hypot(x - 170, y - 130) < 6 || Math.hypot(x - 120, y - 68) < 6
    const colour = inFace ? ([0.8, 0.6, 0.5] as const) : inSpot ? spot : inHair ? hairColour : wall
    picture.alpha[at] = inHair ? 1 : 0
    hair[at] = inHair && !inFace && !inSpot ? 1 : 0
    inner[at] = inFace ? 1 : 0
    clothes[at] = inSpot && isCloth ? 1 : 0
    for (const [channel, plane] of [picture.red, picture.green, picture.blue].entries()) plane[at] = colour[channel]!
  }
  const parts = {
    face: inner,
    allSkin: inner,
    hair,
    clothes,
    hairColour,
    skinColour: [0.8, 0.6, 0.5],
  } as unknown as FaceParts
  return withoutPlace(picture, faceStudy(landmarks), parts)
}

it.each([
  ['a piece of the wall that hair closes around', black, [0, 0.7, 0.65], [0, 0.7, 0.65], false, 0],
  ['a collar in the colour of the wall', black, [0, 0.7, 0.65], [0, 0.7, 0.65], true, 1],
  ['earrings before a wall of another colour', black, [0, 0.7, 0.65], [0.95, 0.9, 0.3], false, 1],
  ['grey hair before a grey wall', grey, [0.75, 0.76, 0.78], [0.72, 0.72, 0.74], false, 1],
] as const)('tells the person from the place behind: %s', (_, hair, wall, spot, isCloth, kept) => {
  const { alpha } = portrait(hair, wall, spot, isCloth)
  expect(alpha![130 * side + 170]).toBeCloseTo(kept, 1)
  // Badges on caps have the colour of many walls.
  expect(alpha![68 * side + 120]).toBeCloseTo(1, 1)
})

it.each([
  ['a glowing pupil', [0.35, 0.2, 0.12], [0.85, 0.2, 0.2], true],
  ['a pupil that glows in a blue iris', [0.35, 0.45, 0.55], [0.7, 0.15, 0.12], true],
  ['a reddish brown iris', [0.5, 0.26, 0.2], [0.08, 0.05, 0.05], false],
  ['a bright brown iris without a pupil to be seen', [0.55, 0.3, 0.2], [0.55, 0.3, 0.2], false],
] as const)('darkens only what a flash made red: %s', (_, iris, pupil, changes) => {
  const picture = emptyPicture(60, 30, [0.8, 0.6, 0.5])
  const landmarks = new Float32Array(478 * 3)
  for (const [places, x] of [
    [irises.right, 15],
    [irises.left, 45],
  ] as const) {
    for (const [index, [right, down]] of [
      [0, 0],
      [8, 0],
      [0, -8],
      [-8, 0],
      [0, 8],
    ].entries())
      landmarks.set([x + right!, 15 + down!, 0], places[index]! * 3)
    for (let at = 0; at < picture.red.length; at++) {
      const away = Math.hypot((at % 60) - x, Math.floor(at / 60) - 15)
      const colour = away < 4 ? pupil : away < 8 ? iris : null
      if (colour) [picture.red[at], picture.green[at], picture.blue[at]] = colour
    }
  }
  const { red } = withoutRedEyes(picture, faceStudy(landmarks))
  expect(red[15 * 60 + 45]! < pupil[0] * 0.5).toBe(changes)
  expect(red[15 * 60 + 45 + 6]).toBeCloseTo(iris[0], 5)
})
