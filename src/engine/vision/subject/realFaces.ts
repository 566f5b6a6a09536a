import type { VisionModels } from '@/engine/vision/models'
import type { Face } from '@/engine/vision/seen'
import { within } from '@/engine/vision/subject/shape'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** So much of the middle of a face is somebody; of one that is seen in a cushion or in the folds of a blouse hardly anything is. */
const leastReal = 0.65

/** Looked at with so much around it, in shares of its height: a hand before a face hides it from one look, not from both. */
const rooms = [0.5, 1.5]

/** Faces of people: those on paintings and in the folds of an armchair make nobody the subject. */
export async function realFaces(
  picture: Pixels,
  faces: readonly Face[],
  models: Pick<VisionModels, 'findBodies'>,
): Promise<Face[]> {
  const real: Face[] = []
  for (const face of faces)
    for (const room of rooms) {
      const around = room * face.box.height
      const { width, height, data } = await models.findBodies(picture, within(picture, face.box, 1, around, around))
      const half = 0.3 / (1 + 2 * room)
      const isMiddle = (place: number, length: number) => Math.abs(place / length - 0.5) < half
      const middle = data.filter((_, at) => isMiddle(at % width, width) && isMiddle(Math.floor(at / width), height))
      if (sumOf(middle) < leastReal * middle.length) continue
      real.push(face)
      break
    }
  return real
}
