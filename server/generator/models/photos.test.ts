/*
 * Checks on one real group photo that `groupIn` gives three people separate masks, and that
 * `cutOutOf` then alters a mask only slightly. Masks, heads and `nobody` all refer to the pixels
 * of the same reduced picture.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { groupIn } from '@server/generator/models/people'
import { cutOutOf } from '@server/generator/models/photos'
import { openPicture, within } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

test('a group comes apart: everybody has the own face, nobody another one, and the room stays behind', async () => {
  const picture = await within(await openPicture(join(photos, 'sample1.jpg')), 960)
  const { people, nobody } = await groupIn(picture)
  expect(people).toHaveLength(3)
  for (const { head } of people) {
    // Row and column are rounded before they are joined, or the index would land elsewhere in the
    // row: a head at x 100, y 50, 40 wide and 60 high gives row 80, column 120.
    const at = Math.round(head.y + head.height / 2) * picture.width + Math.round(head.x + head.width / 2)
    expect(people.map(({ mask }) => Math.round(mask[at]!))).toEqual(people.map((one) => (one.head === head ? 1 : 0)))
    expect(nobody[at]).toBeLessThan(0.1)
  }
  expect(nobody[50 * picture.width + 50]).toBeGreaterThan(0.9)

  // Cut out, a person takes up about the same place as before, now with hair and without the others.
  const { mask, head } = people.at(-1)!
  const { alpha } = await cutOutOf(picture, mask, head.height * 0.1)
  // Absolute differences, so that hair gained and edges lost don't cancel out.
  const change = alpha!.reduce((sum, value, at) => sum + Math.abs(value - mask[at]!), 0)
  expect(change).toBeGreaterThan(0)
  expect(change / mask.reduce((sum, value) => sum + value, 0)).toBeLessThan(0.1)
})
