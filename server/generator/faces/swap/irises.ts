import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import type { Point } from '@server/generator/pixels/warp'

const eyes = [
  { outline: leftEye, outer: 33, inner: 133, iris: 468 },
  { outline: rightEye, outer: 263, inner: 362, iris: 473 },
] as const

/** Ways to look for an iris, along the eye and across it, in shares of its width. */
const aside = Array.from({ length: 27 }, (_, step) => (step - 13) * 0.02)
const across = [-0.04, 0, 0.04]

/**
 * The face with its irises where they are seen. Landmarks find those of eyes that look aside too near the middle; moved from
 * there, both would look at the nose.
 */
export function withSeenIrises(face: FaceStudy, light: Values, width: number, height: number): FaceStudy {
  const landmarks = face.landmarks.slice()
  if (landmarks.length < 478 * 3) return face
  for (const { outline, outer, inner, iris } of eyes) {
    const [start, end, middle] = [face.at(outer), face.at(inner), face.at(iris)]
    const way = { x: end.x - start.x, y: end.y - start.y }
    // Lashes and painted lids are as dark as an iris.
    const lower = Math.hypot(way.x, way.y) * 0.04
    const inside = grown(pointsAt(face.landmarks, outline), 0.78).map(({ x, y }) => ({
      x: x + face.down.x * lower,
      y: y + face.down.y * lower,
    }))
    const open = filled(width, height, inside, 0)
    const rim = [1, 2, 3, 4].map((step) => face.at(iris + step))
    const radius = rim.reduce((sum, { x, y }) => sum + Math.hypot(x - middle.x, y - middle.y) / 4, 0)
    const reach = Math.hypot(way.x, way.y) * 0.6
    const centre = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
    const places: { x: number; y: number; value: number }[] = []
    for (let y = Math.max(0, Math.floor(centre.y - reach)); y < Math.min(height, centre.y + reach); y++)
      for (let x = Math.max(0, Math.floor(centre.x - reach)); x < Math.min(width, centre.x + reach); x++)
        if (open[y * width + x]! > 0.9) places.push({ x, y, value: light[y * width + x]! })
    /** How much darker a disc at a place is than the rest of the eye. */
    const darkerAt = ({ x, y }: Point) => {
      const [sums, counts] = [
        [0, 0],
        [1e-6, 1e-6],
      ] as [[number, number], [number, number]]
      for (const place of places) {
        const part = (place.x - x) ** 2 + (place.y - y) ** 2 < radius ** 2 ? 0 : 1
        sums[part] += place.value
        counts[part]++
      }
      return Math.min(...counts) < places.length * 0.1 ? 0 : sums[1] / counts[1] - sums[0] / counts[0]
    }
    const shifts = aside.flatMap((along) =>
      across.map((down) => ({ x: way.x * along - way.y * down, y: way.y * along + way.x * down })),
    )
    let [best, most] = [{ x: 0, y: 0 }, darkerAt(middle) * 1.05 + 0.005]
    for (const shift of shifts) {
      // The farther away, the less likely.
      const far = Math.hypot(shift.x, shift.y) / Math.hypot(way.x, way.y)
      const darker = darkerAt({ x: middle.x + shift.x, y: middle.y + shift.y }) * (1 - far)
      if (darker > most) [best, most] = [shift, darker]
    }
    for (let index = iris; index < iris + 5; index++) {
      landmarks[index * 3]! += best.x
      landmarks[index * 3 + 1]! += best.y
    }
  }
  return faceStudy(landmarks, face.clear)
}
