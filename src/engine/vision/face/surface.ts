import { bodyKindsIn, bodyKindsSide as side } from '@/engine/vision/bodyKinds'
import { valueAt } from '@/engine/vision/face/geometry'
import type { Model } from '@/engine/vision/runtime'
import { modelInput } from '@/engine/vision/sampling'
import type { Face, Surface } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** For a face that nothing covers, as far as is known. */
export const uncovered: Surface = { bareAt: () => 1, wornAt: () => 0 }

/** What the model sees, in lengths of the face. */
const room = 1.5

export async function surfaceOf(picture: Pixels, face: Face, model: Model): Promise<Surface> {
  const { box, angle } = face
  const size = Math.max(box.width, box.height) * room
  const middle = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  const kinds = await bodyKindsIn(modelInput(picture, { ...middle, size, angle }, side, 0, 1), model)
  const [cos, sin] = [(Math.cos(angle) * side) / size, (Math.sin(angle) * side) / size]
  const read = (plane: Float32Array) => (x: number, y: number) => {
    const [u, v] = [x - middle.x, y - middle.y]
    const [column, row] = [u * cos + v * sin, v * cos - u * sin]
    // The model is never quite sure.
    return smoothStep(valueAt(plane, side, column + side / 2 - 0.5, row + side / 2 - 0.5), 0.05, 0.88)
  }
  return { bareAt: read(kinds.face), wornAt: read(kinds.things) }
}
