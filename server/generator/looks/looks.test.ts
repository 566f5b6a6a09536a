/*
 * Runs looks on computed pictures of 400 by 500 and measures the green plane of what comes back.
 * No stored pictures are compared: the limits are on darkness, on contrast and on the difference
 * between two frames.
 */
import { canon } from '@server/generator/characters/face'
import { faceStudy } from '@server/generator/faces/study'
import { type Look, looked } from '@server/generator/looks/looks'
import { type Colour, emptyPicture, mapPlanes, type Picture, planesOf } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { expect, it } from 'vitest'

const [width, height] = [400, 500]

/**
 * The colour function is asked once for each plane, three times a pixel, so it must give the same
 * answer for the same place.
 */
function pictureOf(colourAt: (x: number, y: number) => Colour): Picture {
  const picture = emptyPicture(width, height)
  for (let at = 0; at < picture.red.length; at++)
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = colourAt(at % width, Math.floor(at / width))[index]!
  return picture
}

/** The darkest place of a look around a point. */
function darkest({ green }: Picture, x: number, y: number): number {
  let least = 1
  for (let row = y - 6; row <= y + 6; row++)
    for (let column = x - 6; column <= x + 6; column++) least = Math.min(least, green[row * width + column]!)
  return least
}

it('inks what a comic shows of somebody, but no folds of the face', () => {
  const face = faceStudy(Float32Array.from(canon.points.flatMap(([x, y, z]) => [200 + x * 16, 200 - y * 16, -z * 16])))
  const cheek = face.from(205, 0, 0.05)
  const [foldX, foldY] = [Math.round(cheek.x), Math.round(cheek.y)]
  const picture = pictureOf((x, y) => {
    // The fold and the lower line share one colour, so what sets them apart for the look is their
    // place: on the cheek, or below the face.
    const isLine = (Math.abs(x - foldX) < 2 && Math.abs(y - foldY) < 14) || (Math.abs(x - 200) < 2 && y > 430)
    return isLine ? [0.42, 0.3, 0.24] : [0.82, 0.62, 0.52]
  })
  const comic = looked(picture, 'comic', 1, { faces: [face] })
  expect(darkest(comic, 200, 460)).toBeLessThan(0.15)
  expect(darkest(comic, foldX, foldY)).toBeGreaterThan(0.3)
})

it.each<Look>(['oil', 'watercolour', 'sketch', 'comic', 'anime', 'pop'])(
  '%s does not flicker from one frame of a film to the next',
  (look) => {
    const shape = pictureOf((x, y) => {
      const isNear = Math.hypot(x - 200, y - 230) < 110
      return isNear ? [0.75, 0.5 + y / 2000, 0.4] : [0.2 + x / 1000, 0.35, 0.55]
    })
    const random = randomFrom(5)
    // Both frames draw from one running generator, so they carry different noise, up to 0.025
    // either way, on the same shape.
    const frame = () => mapPlanes(shape, (plane) => plane.map((value) => value + (random() - 0.5) * 0.05))
    const [one, other] = [frame(), frame()]
    const between = (a: Picture, b: Picture) =>
      a.green.reduce((sum, value, at) => sum + Math.abs(value - b.green[at]!), 0) / a.green.length
    expect(between(looked(one, look, 3), looked(other, look, 3))).toBeLessThan(between(one, other) * 0.7)
  },
)

it('keeps people in a toy world sharp from head to foot', () => {
  const stripes = pictureOf((x) => (x % 8 < 4 ? [0.3, 0.3, 0.3] : [0.7, 0.7, 0.7]))
  const person = Float32Array.from({ length: width * height }, (_, at) =>
    at % width > 150 && at % width < 250 ? 1 : 0,
  )
  const { green } = looked(stripes, 'toy', 1, { person })
  // Bands are 4 wide, so a pixel and the one 4 further on lie in opposite bands, 0.4 apart before
  // the look.
  const contrastAt = (x: number, y: number) => Math.abs(green[y * width + x]! - green[y * width + x + 4]!)
  expect(contrastAt(202, 20)).toBeGreaterThan(0.4)
  // The mask reaches the last row, so the sharp strip falls back to 0.52 of the height. Row 20
  // lies at 0.04, which is 0.48 away and past the 0.38 where the blur is complete.
  expect(contrastAt(50, 20)).toBeLessThan(0.15)
})
