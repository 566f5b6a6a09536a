import { boundsOf, type FaceFrame, roomAround } from '@/engine/vision/face/geometry'
import type { Pixels } from '@/platform/codec'

/** Where the sharpest edges of a face lie: brows and lids. */
const aroundEyes = [46, 276, 105, 334, 145, 374]

/** How soft what is drawn on a face has to be, in pixels, to be no sharper than the photo itself. */
export function softnessOf(picture: Pixels, frame: FaceFrame): number {
  const box = roomAround(
    boundsOf(aroundEyes.map((one) => frame.at(one))),
    { left: 0, top: 0, right: 0, bottom: 0 },
    picture,
  )
  const lights = new Uint32Array(256)
  const steps = new Uint32Array(256)
  const { width, data } = picture
  for (let y = box.y; y < box.y + box.height - 1; y++) {
    for (let x = box.x; x < box.x + box.width - 1; x++) {
      const at = (y * width + x) * 4 + 1
      lights[data[at]!]!++
      steps[Math.max(Math.abs(data[at + 4]! - data[at]!), Math.abs(data[at + width * 4]! - data[at]!))]!++
    }
  }
  const range = percentile(lights, 0.98) - percentile(lights, 0.02)
  // In a sharp photo an edge goes over two or three pixels.
  const edge = range / Math.max(1, percentile(steps, 0.99))
  return Math.max(0, 0.4 * (edge - 2))
}

function percentile(counts: Uint32Array, share: number): number {
  let left = counts.reduce((sum, count) => sum + count, 0) * share
  return counts.findIndex((count) => {
    left -= count
    return left < 0
  })
}
