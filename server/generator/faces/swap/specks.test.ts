/*
 * Draws a bright strand and dark dots on a face of one colour and runs withoutSpecks over it. The
 * head to compare with is just as plain, so the detail that is let through falls to its lowest
 * bound. Flaws on bare skin must fade, while equally dark dots in eye and lip must stay.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { withoutSpecks } from '@server/generator/faces/swap/specks'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
const [none, all] = [0, 1].map((value) => new Float32Array(side * side).fill(value)) as [Float32Array, Float32Array]

it('leaves hardly anything of a bright strand and of dark specks on skin, and all of what eyes and lips show', () => {
  const picture = emptyPicture(side, side, [0.6, 0.5, 0.4])
  const placeOf = (index: number) => Math.round(face.at(index).y) * side + Math.round(face.at(index).x)
  // Two rows down from the lid and two up from the lip's edge put these dots inside the features
  // that are left alone.
  const [strand, speck, pupil, lip] = [placeOf(151), placeOf(205), placeOf(159) + 2 * side, placeOf(17) - 2 * side]
  for (const plane of planesOf(picture)) {
    for (let along = -12; along < 12; along++) plane[strand + along * side] = 0.9
    for (const dark of [speck, pupil, lip]) plane[dark] = 0.15
  }
  const plain = emptyPicture(side, side, [0.6, 0.5, 0.4])
  const head = { picture, face, covered: none, beard: none, guessed: none, glasses: none }
  const { green } = withoutSpecks(head, all, plain, all)
  // The skin's green is 0.5: the strand has to fall from 0.9 and the speck to rise from 0.15.
  expect(green[strand]).toBeLessThan(0.6)
  expect(green[speck]).toBeGreaterThan(0.4)
  for (const at of [pupil, lip]) expect(green[at]).toBeCloseTo(0.15, 2)
})
