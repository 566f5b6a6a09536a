import { between, type FaceFrame, type Point, valueAt } from '@/engine/vision/face/geometry'

const cells = 40

/** How far the parts of a face stand out towards the viewer, over a square around it. */
export interface Relief {
  readonly middle: Point
  readonly size: number
  /** In pixels, 0 on the outline of the face and beside it. */
  heightAt(x: number, y: number): number
}

export function reliefOf(frame: FaceFrame): Relief {
  const { landmarks, width, height } = frame
  const middle = between(frame.at(234), frame.at(454))
  const count = landmarks.length / 3
  const near = Float32Array.from({ length: count }, (_, index) => -landmarks[index * 3 + 2]!)
  const rim = [10, 152, 234, 454].reduce((sum, landmark) => sum + near[landmark]!, 0) / 4
  const size = 1.6 * Math.max(width, height)
  const heights = new Float32Array(cells * cells)
  const soft = 2 * (0.07 * width) ** 2
  for (let cell = 0; cell < heights.length; cell++) {
    const x = middle.x + ((cell % cells) / (cells - 1) - 0.5) * size
    const y = middle.y + (Math.floor(cell / cells) / (cells - 1) - 0.5) * size
    // The small constant lets the relief end where no landmarks are.
    let [sum, whole] = [0, 0.3]
    for (let index = 0; index < count; index++) {
      const away = (landmarks[index * 3]! - x) ** 2 + (landmarks[index * 3 + 1]! - y) ** 2
      if (away > soft * 5) continue
      const weight = Math.exp(-away / soft)
      sum += weight * Math.max(0, near[index]! - rim)
      whole += weight
    }
    heights[cell] = sum / whole
  }
  return {
    middle,
    size,
    heightAt(x, y) {
      const column = ((x - middle.x) / size + 0.5) * (cells - 1)
      const row = ((y - middle.y) / size + 0.5) * (cells - 1)
      if (column < 0 || row < 0 || column >= cells - 1 || row >= cells - 1) return 0
      return valueAt(heights, cells, column, row)
    },
  }
}
