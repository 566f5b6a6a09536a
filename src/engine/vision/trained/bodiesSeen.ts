import type { VisionModels } from '@/engine/vision/models'
import type { Box } from '@/engine/vision/seen'
import { stretched } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'

/**
 * How much each place of a picture shows somebody, as far as looks at some boxes of it tell. The answer is `width` ×
 * `height` places large.
 */
export async function bodiesSeen(
  picture: Pixels,
  boxes: readonly Box[],
  models: Pick<VisionModels, 'findBodies'>,
  width: number,
  height: number,
): Promise<Float32Array> {
  const scale = width / picture.width
  const share = new Float32Array(width * height)
  for (const box of boxes) {
    const [left, top] = [Math.floor(box.x * scale), Math.floor(box.y * scale)]
    const across = Math.min(width - left, Math.max(1, Math.round(box.width * scale)))
    const down = Math.min(height - top, Math.max(1, Math.round(box.height * scale)))
    const seen = await models.findBodies(picture, box)
    const values = stretched(seen.data, seen.width, seen.height, across, down)
    for (let y = 0, from = 0; y < down; y++)
      for (let x = 0, at = (top + y) * width + left; x < across; x++, at++, from++)
        share[at] = Math.max(share[at]!, values[from]!)
  }
  return share
}

/** Nine parts of a picture that overlap by half: small people are only found in these. */
export function overlappingParts(picture: Pick<Pixels, 'width' | 'height'>): Box[] {
  const half = { width: picture.width / 2, height: picture.height / 2 }
  const steps = [0, 0.5, 1]
  return steps.flatMap((down) => steps.map((across) => ({ x: across * half.width, y: down * half.height, ...half })))
}
