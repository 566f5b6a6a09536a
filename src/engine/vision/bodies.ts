import type { Box } from '@/engine/vision/models'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

const seenSide = 256
/** Background first, then hair, skin, clothes and what is worn or carried. */
const kinds = 6

/** How much each place of a box shows somebody, with hat, bag and shoes; nobody's face has to be seen. */
export async function findBodies(picture: Pixels, box: Box, model: Model): Promise<CoarseMask> {
  const { data } = resized(picture, seenSide, seenSide, box)
  const input = Float32Array.from({ length: seenSide * seenSide * 3 }, (_, at) => {
    return data[Math.floor(at / 3) * 4 + (at % 3)]! / 255
  })
  const [answer] = await model(input, [1, seenSide, seenSide, 3])
  const shares = new Float32Array(seenSide * seenSide)
  let [shown, carried] = [0, 0]
  for (let at = 0; at < shares.length; at++) {
    let sum = 0
    for (let kind = 0; kind < kinds; kind++) sum += Math.exp(answer![at * kinds + kind]!)
    shares[at] = 1 - Math.exp(answer![at * kinds]!) / sum
    if (shares[at]! < 0.5) continue
    shown++
    carried += Math.exp(answer![at * kinds + kinds - 1]!) / sum
  }
  // Things that nobody wears or carries, such as berries on a plate, show nobody.
  return { width: seenSide, height: seenSide, data: carried > shown / 3 ? shares.fill(0) : shares }
}
