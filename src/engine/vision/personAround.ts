import type { Model } from '@/engine/vision/runtime'
import { modelInput, type Region } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

const segmenterSide = 256
/** How much of a face's surroundings the model sees, in sizes of the face. */
const rooms = [3, 4]

/** How much of a face's place belongs to a person, from 0 to 1. Wheels and lamps look like faces too, but nobody is there. */
export async function personAround(picture: Pixels, face: Region, segmenter: Model): Promise<number> {
  let sum = 0
  for (const room of rooms) {
    const input = modelInput(picture, { ...face, size: face.size * room }, segmenterSide, 0, 1)
    const [mask] = await segmenter(input, [1, segmenterSide, segmenterSide, 3])
    const half = Math.round((0.4 * segmenterSide) / room)
    const middle = segmenterSide / 2
    for (let row = middle - half; row < middle + half; row++)
      for (let column = middle - half; column < middle + half; column++)
        sum += mask![row * segmenterSide + column]! / (4 * half * half * rooms.length)
  }
  return sum
}
