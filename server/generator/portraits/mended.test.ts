/*
 * Checks two repairs on small painted pictures whose right answers can be worked out by hand. One
 * half mixes the rim of a hair disc with the wall behind it and reads one rim pixel after
 * withoutPlace; the other paints two round eyes and reads one after withoutRedEyes. Both halves
 * include cases that must stay unchanged, so a repair that does too much fails too.
 */
import { type FaceParts, faceStudy } from '@server/generator/faces/study'
import type { Colour } from '@server/generator/pixels/picture'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { withoutPlace, withoutRedEyes } from '@server/generator/portraits/mended'
import { expect, it } from 'vitest'
import { irises } from '@/engine/vision/faceDetails'

const side = 240

/** The rim of a disc of hair that is half of the colour of the wall, as it comes out. */
function rimOf(hairColour: Colour, wall: Colour): number[] {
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
  for (let at = 0; at < hair.length; at++) {
    const away = Math.hypot((at % side) - 120, Math.floor(at / side) - 110)
    // One mask serves as alpha and hair: beyond 65 pixels alpha is 0, and from there withoutPlace
    // gathers the colour of the wall.
    picture.alpha[at] = hair[at] = away < 65 ? 1 : 0
    const share = away < 58 ? 0 : away < 65 ? 0.5 : 1
    for (const [channel, plane] of planesOf(picture).entries())
      plane[at] = hairColour[channel]! * (1 - share) + wall[channel]! * share
  }
  const parts = { face: new Float32Array(side * side), hair, hairColour } as unknown as FaceParts
  const clean = withoutPlace(picture, faceStudy(landmarks), parts)
  // Column 182 is 62 pixels from the centre, within the mixed band from 58 to 65.
  return planesOf(clean).map((plane) => plane[110 * side + 120 + 62]!)
}

it('gives brown hair before a yellow wall its own brown back, and no purple', () => {
  const [red, green, blue] = rimOf([0.3, 0.16, 0.12], [0.85, 0.65, 0.2]) as [number, number, number]
  // It came in with 0.7, and a pure lock has 0.53.
  expect(green / red).toBeLessThan(0.65)
  expect(blue).toBeLessThan(green)
})

// The rim starts as (0.62 + 0.75) / 2 = 0.685, and this wall's tint is too weak for withoutPlace
// to act on.
it('leaves grey hair before a grey wall as it is', () => {
  expect(rimOf([0.62, 0.61, 0.6], [0.75, 0.76, 0.78])[0]).toBeCloseTo(0.685, 3)
})

// By rednessAt the glowing pupils reach 0.65 and about 0.5; the brown irises stay at 0.15 and 0.1,
// under the 0.17 that redPupil asks for.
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
  // The disc found has a reach of about 3.8 and darkening ends at 1.35 times that, so six pixels
  // out the iris must keep its colour.
  expect(red[15 * 60 + 45 + 6]).toBeCloseTo(iris[0], 5)
})
