/*
 * Checks the neck on a face built from the canonical points, seen straight from the front, so that
 * sizes and places are known in advance. The first test cuts the photo off at the chin and looks
 * at what withThroat puts below it and leaves alone above it. The second varies only the skin that
 * shows under the chin and asks neckOf for nearly the same neck each time.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { neckOf, withThroat } from '@server/generator/portraits/neck'
import { poseOf } from '@server/generator/portraits/pose'
import { expect, it } from 'vitest'

it('a head whose photo ends at the chin stands on a neck of its own colour, and keeps its teeth', () => {
  const [width, height] = [300, 400]
  // Ten pixels stand for one unit of the canon; y is turned round because rows count downwards.
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [150 + x * 10, 150 - y * 10, -z * 10])))
  const chin = Math.round(face.chin.y)
  const lip = face.landmarks[13 * 3 + 1]!
  const isTooth = (x: number, y: number) => Math.abs(x - 150) < 15 && Math.abs(y - lip) < 5
  const mask = (isSet: (x: number, y: number) => boolean) =>
    new Float32Array(width * height).map((_, at) => (isSet(at % width, Math.floor(at / width)) ? 1 : 0))
  const alpha = mask((x, y) => Math.abs(x - 150) < 70 && y < chin)
  // Teeth belong to the person but not to the skin, so they are in alpha and missing here.
  const skin = mask((x, y) => Math.abs(x - 150) < 70 && y < chin && !isTooth(x, y))
  const head = { ...emptyPicture(width, height, [0.8, 0.6, 0.5]), alpha }
  for (const plane of planesOf(head)) for (const at of plane.keys()) if (alpha[at] && !skin[at]) plane[at] = 0.95
  const hair = new Float32Array(width * height)
  const sitter = {
    ...{ picture: head, face, skin, hair, depth: hair, wears: { glasses: false, hat: false } },
    cut: { left: false, right: false, top: false, bottom: true },
  }
  const throat = mask((x, y) => Math.abs(x - 150) < 50 && y > 100 && y < 300)
  const drawn = emptyPicture(width, height, [0.5, 0.5, 0.5])
  const whole = withThroat(head, sitter, hair, drawn, throat, poseOf(face.landmarks))
  const colourAt = (x: number, y: number) => planesOf(whole).map((plane) => plane[y * width + x]!)
  expect(colourAt(150, Math.round(lip))[2]).toBeCloseTo(0.95, 2)
  const [red, green, blue] = colourAt(150, chin + 30) as [number, number, number]
  expect(whole.alpha![(chin + 30) * width + 150]).toBe(1)
  expect(red).toBeLessThan(0.75)
  // The drawn throat is plain grey, with red equal to green, while the skin has 0.8 / 0.6 = 1.33:
  // a ratio above 1.2 must come from the photo.
  expect(red).toBeGreaterThan(green * 1.2)
  expect(green).toBeGreaterThan(blue)
})

it.each([
  ['a high pullover', 0, 0],
  ['a collar that is open on one side', 20, 75],
  ['a narrow collar', 25, 25],
])('%s makes no neck thin or crooked', (_, left, right) => {
  const [width, height] = [300, 400]
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [150 + x * 10, 150 - y * 10, -z * 10])))
  const hair = new Float32Array(width * height)
  const skin = hair.map((_, at) => {
    const [x, y] = [(at % width) - 150, at / width]
    // With 20 and 75 the strip of bare skin has its middle 27.5 pixels to the right, which must
    // not pull the neck along.
    return y < face.chin.y ? Number(Math.abs(x) < 70) : Number(x > -left && x < right)
  })
  const sitter = {
    ...{ picture: emptyPicture(width, height), face, skin, hair, depth: hair, wears: { glasses: false, hat: false } },
    cut: { left: false, right: false, top: false, bottom: false },
  }
  const { wide, aside } = neckOf(sitter, poseOf(face.landmarks), true)
  expect(wide).toBeGreaterThan(5.5)
  expect(wide).toBeLessThan(7)
  expect(Math.abs(aside)).toBeLessThan(1)
})
