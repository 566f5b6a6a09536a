/*
 * Checks `softBehind` on an artificial photo: even stripes make sharpness measurable as contrast,
 * and a block stands in for the person, so each row's blur can be compared with its height above
 * the feet.
 */
import { softBehind } from '@server/generator/people/depthOfField'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

it('leaves the ground sharp at the feet, and softens it more towards the horizon', async () => {
  const [width, height] = [240, 320]
  const picture = emptyPicture(width, height)
  // Everywhere stripes; somebody stands in the middle, with the feet in row 290.
  for (const plane of [picture.red, picture.green, picture.blue])
    for (let at = 0; at < plane.length; at++) plane[at] = (at % width) % 8 < 4 ? 0.7 : 0.3
  const person = picture.red.map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return Math.abs(x - 120) < 20 && y > 60 && y <= 290 ? 1 : 0
  })
  const { red } = await softBehind({ picture, person, faces: [] })
  // Forty columns hold five whole stripes, so a sharp row gives the full 0.4. Starting at 20, the
  // window ends well before the person at column 101.
  const contrastAt = (row: number, from = 20) => {
    const part = red.subarray(row * width + from, row * width + from + 40)
    return Math.max(...part) - Math.min(...part)
  }
  expect(contrastAt(290)).toBeGreaterThan(0.36)
  expect(contrastAt(240)).toBeLessThan(contrastAt(290))
  expect(contrastAt(100)).toBeLessThan(0.15)
  // Starting at 102 the window lies almost wholly on the person, who has to stay sharp.
  expect(contrastAt(100, 102)).toBeCloseTo(0.4, 2)
})
