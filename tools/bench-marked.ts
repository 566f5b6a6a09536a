// How long the device's tools for marked parts take on 12 megapixels: what the worker computes, on this processor.
import { sessions } from '@server/generator/models/sessions'
import { erased, withHair } from '@/engine/vision/fill/erase'
import { veilIn } from '@/engine/vision/fill/veil'
import { writingIn } from '@/engine/vision/fill/writing'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { matted } from '@/engine/vision/trained/matting'
import type { Pixels } from '@/platform/codec'

const [width, height] = [4000, 3000]
/**
 * The marks are half as wide and high as the picture, so one value here stands for two by two of
 * its pixels.
 */
const [across, down] = [2000, 1500]
/** A round thing of a tenth of the picture. */
const radius = Math.sqrt((0.1 * width * height) / Math.PI)
/**
 * The radius comes to about 618 pixels, so the disc lies well inside the picture and touches no
 * border.
 */
const isThing = (x: number, y: number) => Math.hypot(x - width / 2, y - height / 2) < radius

const picture: Pixels = { width, height, data: new Uint8ClampedArray(width * height * 4).fill(255) }
const mask = new Uint8ClampedArray(width * height)
for (let y = 0, at = 0; y < height; y++) {
  for (let x = 0; x < width; x++, at++) {
    const inside = isThing(x, y)
    // Math.imul keeps the product within 32 bits; its upper half, modulo 24, gives a grain of 0 to
    // 23 that is the same at every run, so times can be compared.
    const grain = (Math.imul(x * 7919 + y, 48_271) >>> 16) % 24
    // Of every 190 rows the first 12 are a dark stripe of 70; the others swing between 110 and 190
    // along x. With grain and offsets, the ground stays within 40 and 213, so nothing is clamped.
    const light = y % 190 < 12 ? 70 : 150 + Math.round(40 * Math.sin(x / 300))
    picture.data[at * 4] = inside ? 190 : light + grain
    picture.data[at * 4 + 1] = inside ? 40 : light + grain - 10
    picture.data[at * 4 + 2] = inside ? 60 : light + grain - 30
    if (inside) mask[at] = 255
  }
}
const values = new Float32Array(across * down)
// Index 2001 is column 1 of row 1, which asks for the picture's pixel (2, 2).
for (let at = 0; at < values.length; at++) if (isThing((at % across) * 2, Math.floor(at / across) * 2)) values[at] = 1
const marked = { width: across, height: down, values }

async function measure(name: string, work: () => unknown): Promise<void> {
  // The first run also compiles.
  await work()
  const start = performance.now()
  await work()
  console.log(`${name}, 12 megapixels: ${Math.round(performance.now() - start)} ms`)
}

const cut = async () => cutOut(picture, await matted(picture, mask, 16), 16)
await measure('eraser, a tenth of the picture', () => erased(picture, marked, sessions, { shadow: true }))
await measure('eraser, a person with hair', async () =>
  erased(picture, await withHair(picture, marked, 0.03), sessions, { shadow: true }),
)
// This way of erasing is for pictures without a veil. The throw ends the whole run rather than
// time a case that is not meant.
await measure('text eraser', () => {
  if (veilIn(picture, marked)) throw new Error('Nothing translucent lies over this picture')
  return erased(picture, writingIn(picture, marked), sessions, { exactly: true })
})
await measure('cut', cut)
await measure('move', async () => [await cut(), erased(picture, marked, sessions, { shadow: true })])
