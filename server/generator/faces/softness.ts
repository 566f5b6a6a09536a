import type { Values } from '@server/generator/pixels/picture'
import { blurred, combine, statisticsOf } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

/** The blur, in pixels, that makes drawn things as soft as what the camera or an earlier enlargement left of the face. */
export function softnessOf(light: Values, face: Values, width: number, height: number): number {
  const [fine, coarse] = [0.7, 1.6].map((spread) => blurred(light, width, height, spread)) as [Values, Values]
  const detail = (one: Values, other: Values) =>
    statisticsOf(
      combine(one, other, (a, b) => a - b),
      face,
    ).spread
  return mix(0.3, 1.4, smoothStep(detail(light, fine) / (detail(fine, coarse) + 1e-4), 0.7, 0.2))
}
