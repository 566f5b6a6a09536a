/*
 * Paints a red disc before a wall of grey stripes, warps the picture to the right and downwards,
 * and looks at three places: one that the disc reaches, a column beyond it and one that it left.
 */
import { warpedBeforePlace } from '@server/generator/faces/steadyPlace'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { emptyPicture } from '@server/generator/pixels/picture'
import { warpFrom } from '@server/generator/pixels/warp'
import { expect, it } from 'vitest'

it('moves somebody before a wall, keeps each line of the wall and goes on with it where nobody stands any more', async () => {
  const [side, shift] = [160, 10]
  const wall = (y: number) => (y % 20 < 10 ? 0.7 : 0.5)
  const picture = emptyPicture(side, side)
  const person = new Float32Array(side * side)
  for (let at = 0; at < person.length; at++) {
    const [x, y] = [at % side, Math.floor(at / side)]
    if (Math.hypot(x - 80, y - 80) < 35) person[at] = 1
    const light = wall(y)
    picture.red[at] = person[at] ? 1 : light
    picture.green[at] = picture.blue[at] = person[at] ? 0 : light
  }
  // Everything near the middle goes to the right and downwards.
  const warp = warpFrom(side, side, 4, (x, y) => {
    const share = Math.exp(-((Math.hypot(x - 80, y - 80) / 60) ** 4))
    // A warp tells where each place takes its colour from, so subtracting moves things right and
    // down. At (136, 80) the share is still about 0.47, enough to shift the stripes by two rows.
    return { x: x - shift * share, y: y - shift * 0.5 * share }
  })
  const { red, green } = warpedBeforePlace({ person } as Study, { size: 90 } as FaceStudy, picture, warp)
  const at = (x: number, y: number) => y * side + x
  // Its colour comes from about (111, 81), inside the disc, where green is 0.
  expect(green[at(119, 85)]).toBeLessThan(0.1)
  for (let y = 40; y < 120; y++) expect(red[at(136, y)]).toBeCloseTo(wall(y), 5)
  // Where the left edge was.
  expect(Math.abs(red[at(48, 78)]! - green[at(48, 78)]!)).toBeLessThan(0.15)
})
