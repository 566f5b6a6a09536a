/*
 * Takes the colours out of a photo, has them put back, and measures the result at places found by
 * face landmarks or given as shares of the picture. The faces are studied in the coloured photo,
 * and their positions hold for the result because its size is the same. Comparisons are mostly
 * relative to a cheek, so the exact tints may change.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { centreOf, place } from '@server/generator/faces/landmarks'
import { studied } from '@server/generator/faces/study'
import { greyOf } from '@server/generator/pixels/colour'
import { openPicture, within } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { colourised } from '@server/generator/repair/colourise'
import { expect, it } from 'vitest'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

it('gives face, neck and arm one skin, and lips, clothes and the room colours of their own', async () => {
  const photo = await within(await openPicture(join(photos, 'sample1.jpg')), 600)
  const { faces } = await studied(photo)
  const picture = await colourised(greyOf(photo), 1)
  const colourAt = ({ x, y }: Point) => {
    const at = Math.round(y) * picture.width + Math.round(x)
    const [red, green, blue] = [picture.red[at]!, picture.green[at]!, picture.blue[at]!]
    // Dividing by the sum makes rose independent of brightness: 0.6 and 0.4 give 0.2, and so do
    // 0.3 and 0.2. Warmth is a plain difference.
    return { warm: red - blue, rose: (red - green) / (red + green) }
  }
  expect(faces).toHaveLength(3)
  for (const face of faces) {
    const cheek = colourAt(face.at(place.leftCheek))
    expect(cheek.warm).toBeGreaterThan(0.15)
    const lower = centreOf([face.at(14), face.at(place.lowerLip)])
    expect(colourAt(lower).rose).toBeGreaterThan(cheek.rose)
  }
  // The one on the right has a bare neck and arm.
  const right = faces.toSorted((one, other) => other.centre.x - one.centre.x)[0]!
  const cheek = colourAt(right.at(place.leftCheek)).warm
  for (const bare of [right.from(place.chin, 0, 0.12), { x: picture.width * 0.745, y: picture.height * 0.8 }])
    expect(colourAt(bare).warm / cheek).toBeGreaterThan(0.6)
  const shirt = colourAt({ x: picture.width * 0.72, y: picture.height * 0.58 })
  expect(shirt.warm).toBeLessThan(cheek / 2)
  // The absolute value also rules out a bluish cast on this spot of the room.
  expect(Math.abs(colourAt({ x: picture.width * 0.52, y: picture.height * 0.2 }).warm)).toBeLessThan(0.08)
})
