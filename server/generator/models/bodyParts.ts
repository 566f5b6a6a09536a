import { visionModels } from '@server/generator/models/visionModels'
import { cropped, type Picture, planesOf } from '@server/generator/pixels/picture'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { type BodyKinds, bodyKinds, bodyKindsSide as side } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/seen'
import { smoothStep } from '@/platform/numbers'

/**
 * How surely each place of a box shows something, in the size `width` × `height`; all kinds together make 1. `twice` asks
 * the mirrored picture too.
 */
export async function bodyPartsIn(
  picture: Picture,
  box: Box,
  width: number,
  height: number,
  twice = false,
): Promise<BodyKinds> {
  const part = cropped(picture, box.x, box.y, box.width, box.height)
  const planes = planesOf(part).map((plane) => {
    const [w, h] = [Math.min(side, box.width), Math.min(side, box.height)]
    return stretchedValues(reducedValues(plane, box.width, box.height, w, h), w, h, side, side)
  })
  const seen = new Float32Array(side * side * 3)
  for (let at = 0; at < seen.length; at++) seen[at] = planes[at % 3]![Math.floor(at / 3)]!
  const shares = await visionModels.bodyKinds(seen)
  if (twice) {
    const place = (at: number) => at - 2 * (at % side) + side - 1
    const mirrored = await visionModels.bodyKinds(seen.map((_, at) => seen[place(Math.floor(at / 3)) * 3 + (at % 3)]!))
    for (const kind of bodyKinds)
      shares[kind] = shares[kind].map((value, at) => (value + mirrored[kind][place(at)]!) / 2)
  }
  return Object.fromEntries(
    bodyKinds.map((kind) => [kind, stretchedValues(shares[kind], side, side, width, height)]),
  ) as BodyKinds
}

export interface CloserLook {
  box: Box
  /** How much it counts against what was seen before. */
  trust: number
  /** At its rim it does not know what goes on outside: there it counts less, over so many pixels of the picture. */
  fade: number
}

/** Lays a closer look at one box into `parts`, which show `area` in the given scale. */
export async function lookCloser(
  parts: BodyKinds,
  picture: Picture,
  area: Box,
  scale: number,
  { box, trust, fade }: CloserLook,
  twice = false,
): Promise<void> {
  const [width, height] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)]
  const [w, h] = [Math.ceil(box.width * scale), Math.ceil(box.height * scale)]
  const closer = await bodyPartsIn(picture, box, w, h, twice)
  const [left, top] = [Math.floor((box.x - area.x) * scale), Math.floor((box.y - area.y) * scale)]
  const reach = fade * scale
  for (const kind of bodyKinds) {
    for (let y = 0; y < h && top + y < height; y++) {
      for (let x = 0; x < w && left + x < width; x++) {
        const rim = Math.min(
          box.x > area.x ? x : reach,
          box.y > area.y ? y : reach,
          box.x + box.width < area.x + area.width ? w - x : reach,
          box.y + box.height < area.y + area.height ? h - y : reach,
        )
        const at = (top + y) * width + left + x
        parts[kind][at]! += (closer[kind][y * w + x]! - parts[kind][at]!) * trust * smoothStep(rim, 0, reach)
      }
    }
  }
}
