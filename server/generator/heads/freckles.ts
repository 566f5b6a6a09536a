import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** How many somebody has, from 0 to 1: round, small and brown spots on cheeks and nose. */
export function frecklesIn(
  { light, picture }: Pick<Study, 'light' | 'picture'>,
  face: FaceStudy,
  skin: Values,
): number {
  const { width, height, red, blue } = picture
  const fine = blurred(light, width, height, face.size * 0.004)
  const wide = blurred(light, width, height, face.size * 0.018)
  const at = (right: number, down: number) => {
    const { x, y } = face.from(place.betweenBrows, right, down)
    return x < 0 || y < 0 || x >= width || y >= height ? -1 : Math.floor(y) * width + Math.floor(x)
  }
  const darkAt = (right: number, down: number) => {
    const pixel = at(right, down)
    return pixel < 0 || skin[pixel]! < 0.8 ? 1 : 1 - fine[pixel]! / (wide[pixel]! + 0.01)
  }
  const around = (away: number) =>
    Array.from({ length: 8 }, (_, index) => [Math.cos(index * 0.785) * away, Math.sin(index * 0.785) * away] as const)
  const [near, far] = [around(0.006), around(0.02)]
  let count = 0
  for (let down = 0.22; down < 0.48; down += 0.006)
    for (let right = -0.36; right < 0.36; right += 0.006) {
      // Nostrils and the folds beside them.
      if (down > 0.36 && Math.abs(right) < 0.2) continue
      const dark = darkAt(right, down)
      if (dark < 0.045 || dark > 0.4) continue
      if (near.some(([x, y]) => darkAt(right + x, down + y) > dark)) continue
      if (far.some(([x, y]) => darkAt(right + x, down + y) > dark * 0.45)) continue
      const [spot, beside] = [at(right, down), at(right + 0.02, down)]
      if (blue[spot]! / (red[spot]! + 0.01) < blue[beside]! / (red[beside]! + 0.01)) count++
    }
  // A mole or two are none.
  return smoothStep(count, 5, 13)
}
