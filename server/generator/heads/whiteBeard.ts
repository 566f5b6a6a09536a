import { middleOf } from '@server/generator/characters/colours'
import { place } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'

/** White hairs on a pale face: hardly a contrast, but lighter than the cheeks. */
export function whiteBeard(
  { picture, light }: Study,
  face: FaceStudy,
  { facial }: SeenParts,
): 'moustache' | 'full' | null {
  const { width, height } = picture
  const within = (plane: Values, start: number, [left, right]: [number, number], [top, low]: [number, number]) => {
    const found: number[] = []
    for (let u = left; u <= right; u += 0.015)
      for (let v = top; v <= low; v += 0.015) {
        const { x, y } = face.from(start, u, v)
        if (x >= 0 && y >= 0 && x < width && y < height) found.push(plane[Math.floor(y) * width + Math.floor(x)]!)
      }
    return found.length ? middleOf(found) : 0
  }
  const cheek = [50, 280].reduce((sum, index) => sum + within(light, index, [-0.05, 0.05], [-0.05, 0.05]) / 2, 0)
  const hangs = within(facial, place.chin, [-0.1, 0.1], [0.12, 0.35]) > 0.5
  if (hangs && within(light, place.chin, [-0.08, 0.08], [0.08, 0.3]) > cheek) return 'full'
  const lip = [
    within(light, 164, [-0.14, -0.03], [-0.01, 0.05]),
    within(light, 164, [0.03, 0.14], [-0.01, 0.05]),
  ] as const
  return Math.min(...lip) > cheek * 1.1 && lip[0] + lip[1] > cheek * 2.5 ? 'moustache' : null
}
