import { nailLooks } from '@server/generator/nails/looks'
import { nailsOn, nailsWith } from '@server/generator/nails/nails'
import { withAllPaint } from '@server/generator/nails/paint'
import { polished } from '@server/generator/nails/polish'
import { type Nail, rays } from '@server/generator/nails/shape'
import { openPicture, toPixels } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { expect, test } from 'vitest'

/** A dark finger with a long yellow nail that shines. */
const finger = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="500">
  <rect width="300" height="500" fill="#cfc4ba"/><rect x="90" y="160" width="120" height="400" rx="60" fill="#5d3a2a"/>
  <rect x="110" y="40" width="80" height="240" rx="38" fill="#e8c63a"/><rect x="128" y="70" width="8" height="140" fill="#fff"/></svg>`

/** Only its tip was found. */
const tip: Nail = { x: 150, y: 80, long: 40, wide: 36, angle: 0, edge: new Float32Array(rays).fill(1), worth: 0.9 }

test('of a painted nail that was found by half, all gets the new polish, and the finger none', async () => {
  const picture = await openPicture(await sharp(Buffer.from(finger)).png().toBuffer())
  const nail = withAllPaint(toPixels(picture), tip)
  expect(Math.abs(nail.y - 160)).toBeLessThan(8)
  expect(Math.abs(nail.long - 120)).toBeLessThan(16)
  const { green } = await polished(picture, [nail], nailLooks['red-polish']!)
  const [top, bottom, skin] = [60, 255, 320].map((row) => green[row * picture.width + 160]!)
  expect([top! < 0.4, bottom! < 0.4, skin]).toEqual([true, true, picture.green[320 * picture.width + 160]])
})

test('in a photo without colours polish is grey', async () => {
  const picture = await openPicture(await sharp(Buffer.from(finger)).greyscale().png().toBuffer())
  const { red, green, blue } = await polished(picture, [tip], nailLooks['red-polish']!)
  const at = 80 * picture.width + 150
  expect(green[at]).not.toBeCloseTo(picture.green[at]!, 1)
  expect(Math.max(red[at]!, green[at]!, blue[at]!) - Math.min(red[at]!, green[at]!, blue[at]!)).toBeLessThan(0.01)
})

test('a tapped nail stays as it is, the next tap brings it back, and beside the nails there is none', async () => {
  const hand = await openPicture('public/packages/funnel_stylmo/assets/nails/chrome.webp')
  const nails = await nailsOn(hand)
  expect(nails).toHaveLength(4)
  const tap = { x: nails[0]!.x / hand.width, y: nails[0]!.y / hand.height }
  expect(await nailsWith(hand, [tap])).toEqual(nails.slice(1))
  expect(await nailsWith(hand, [tap, tap])).toEqual([...nails.slice(1), nails[0]])
  await expect(nailsWith(hand, [{ x: 0.02, y: 0.02 }])).rejects.toMatchObject({ errorCode: 'no_nail_there' })
})
