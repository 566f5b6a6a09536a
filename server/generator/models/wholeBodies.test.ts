/*
 * Puts the same person, small and large, on a plain background and checks that `wholeBodies` finds
 * exactly one mask, which covers them down to the shoes but not the ground beside them.
 */
import { wholeBodies } from '@server/generator/models/wholeBodies'
import { openPicture } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { expect, test } from 'vitest'

const [width, height] = [900, 600]

test.each([
  ['in the distance', 110],
  ['close by', 500],
])('somebody %s is seen from head to shoes', async (_, high) => {
  const somebody = await sharp('tools/content/people/leyla/outdoors.jpg').resize({ height: high }).toBuffer()
  const { width: wide = 0 } = await sharp(somebody).metadata()
  // Both sizes end at row 560 and are centred on column 550: a height of 110 starts at row 450,
  // one of 500 at row 60.
  const [left, top] = [550 - Math.round(wide / 2), 560 - high]
  const photo = sharp({ create: { width, height, channels: 3, background: '#7d8560' } })
  const picture = await openPicture(
    await photo
      .composite([{ input: somebody, left, top }])
      .png()
      .toBuffer(),
  )
  const found = await wholeBodies(picture)
  expect(found).toHaveLength(1)
  const shows = (across: number, down: number) =>
    found[0]!.mask[Math.round(top + down * high) * width + Math.round(left + across * wide)]! > 0.5
  // Forehead, belt and shoes, and the lawn between the hand and the border.
  expect([shows(0.5, 0.16), shows(0.5, 0.45), shows(0.43, 0.93), shows(0.1, 0.5)]).toEqual([true, true, true, false])
})
