import type { Values } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { clamp, smoothStep } from '@/platform/numbers'

/** Keeps what hangs together with the middle of the face; crumbs of the background go. */
export function connected(mask: Values, width: number, height: number, centre: Point): Values {
  const step = Math.max(1, Math.round(Math.max(width, height) / 200))
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = reducedValues(mask, width, height, w, h)
  const middle = new Uint8Array(w * h)
  middle[Math.round(clamp(centre.y / step, 0, h - 1)) * w + Math.round(clamp(centre.x / step, 0, w - 1))] = 1
  const inside = Uint8Array.from(small, (value) => (value < 0.45 ? 0 : 1))
  const kept = Float32Array.from(piecesOn(inside, middle, w, h))
  const soft = stretchedValues(blurred(kept, w, h, 1.6), w, h, width, height)
  return mask.map((value, at) => value * smoothStep(soft[at]!, 0.08, 0.4))
}

/** The same for masks whose single hairs are true: all that leads to the face stays, however thin it is. */
export function joined(mask: Values, width: number, height: number, centre: Point): Values {
  const middle = new Uint8Array(mask.length)
  middle[Math.round(clamp(centre.y, 0, height - 1)) * width + Math.round(clamp(centre.x, 0, width - 1))] = 1
  const seen = Uint8Array.from(mask, (value) => (value > 0.02 ? 1 : 0))
  const kept = piecesOn(seen, middle, width, height)
  return mask.map((value, at) => value * kept[at]!)
}
