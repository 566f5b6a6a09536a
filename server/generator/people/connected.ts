import type { Values } from '@server/generator/pixels/picture'
import { blurred, clamp, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'

/** Keeps what hangs together with the middle of the face; crumbs of the background go. */
export function connected(mask: Values, width: number, height: number, centre: Point): Values {
  const step = Math.max(1, Math.round(Math.max(width, height) / 200))
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = reducedValues(mask, width, height, w, h)
  const kept = new Float32Array(w * h)
  const open = [Math.round(clamp(centre.y / step, 0, h - 1)) * w + Math.round(clamp(centre.x / step, 0, w - 1))]
  while (open.length) {
    const at = open.pop()!
    if (kept[at] || small[at]! < 0.45) continue
    kept[at] = 1
    const x = at % w
    if (x > 0) open.push(at - 1)
    if (x < w - 1) open.push(at + 1)
    if (at >= w) open.push(at - w)
    if (at + w < kept.length) open.push(at + w)
  }
  const soft = stretchedValues(blurred(kept, w, h, 1.6), w, h, width, height)
  return mask.map((value, at) => value * smooth(0.08, 0.4, soft[at]!))
}
