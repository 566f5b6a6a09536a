import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { unitOf } from '@server/generator/repair/damage'
import { clamp } from '@/platform/numbers'

/** What is finer than this, in pixels of a photo of 1000, is texture; edges that stand out by more are no part of it. */
const [texture, mostTexture] = [3, 0.07]
/** The same surface is hardly lighter or darker there. */
const sameSurface = 0.1

/** What closed has no grain and no grass: it gets those of the nearest place on the same surface. */
export function withTexture(picture: Picture, mask: Values): Picture {
  const { width, height } = picture
  const unit = unitOf(width, height)
  const near = blurred(mask, width, height, texture * unit)
  const light = blurred(luminanceOf(picture), width, height, texture * unit)
  const steps = [6, 10, 16, 26, 40].flatMap((far) =>
    Array.from({ length: 8 }, (_, way) => {
      const angle = (way / 8) * 2 * Math.PI
      return [Math.round(Math.cos(angle) * far * unit), Math.round(Math.sin(angle) * far * unit)] as const
    }),
  )
  const sources = new Int32Array(mask.length).fill(-1)
  for (let at = 0; at < mask.length; at++) {
    if (!mask[at]) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    const step = steps.find(([right, down]) => {
      const [column, row] = [x + right, y + down]
      const source = row * width + column
      const isInside = column >= 0 && row >= 0 && column < width && row < height
      return isInside && near[source]! < 0.02 && Math.abs(light[source]! - light[at]!) < sameSurface
    })
    if (step) sources[at] = at + step[1] * width + step[0]
  }
  return mapPlanes(picture, (plane) => {
    const soft = blurred(plane, width, height, texture * unit)
    return plane.map((value, at) => {
      const source = sources[at]!
      return source < 0 ? value : clamp(value + clamp(plane[source]! - soft[source]!, -mostTexture, mostTexture))
    })
  })
}
