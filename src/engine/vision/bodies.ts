import type { Box } from '@/engine/vision/models'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** How much each place shows somebody, from 0 to 1, and how much of that is hair. */
export interface Bodies extends CoarseMask {
  hair: Float32Array
}

const seenSide = 256
/** Background first, then hair, skin, clothes and what is worn or carried. */
const kinds = 6
/** Without colours the model does not know skin. */
const skinTint = [1, 0.82, 0.7] as const

/** Looks for people in a box, with hat, bag and shoes; nobody's face has to be seen. */
export async function findBodies(picture: Pixels, box: Box, model: Model): Promise<Bodies> {
  const { data } = resized(picture, seenSide, seenSide, box)
  const input = Float32Array.from({ length: seenSide * seenSide * 3 }, (_, at) => {
    return data[Math.floor(at / 3) * 4 + (at % 3)]! / 255
  })
  if (input.every((value, at) => at % 3 === 0 || Math.abs(value - input[at - 1]!) < 0.03))
    for (let at = 0; at < input.length; at++) input[at]! *= skinTint[at % 3]!
  // A black suit in a dark room is nothing to it, until the shadows are lifted.
  const dark = input.reduce((count, value) => count + (value < 0.12 ? 1 : 0), 0) / input.length
  const lift = 1 - smoothStep(dark, 0.08, 0.35) / 2
  if (lift < 1) for (let at = 0; at < input.length; at++) input[at] = input[at]! ** lift
  const [answer] = await model(input, [1, seenSide, seenSide, 3])
  const [shares, hair] = [new Float32Array(seenSide * seenSide), new Float32Array(seenSide * seenSide)]
  for (let at = 0; at < shares.length; at++) {
    let sum = 0
    for (let kind = 0; kind < kinds; kind++) sum += Math.exp(answer![at * kinds + kind]!)
    shares[at] = 1 - Math.exp(answer![at * kinds]!) / sum
    hair[at] = Math.exp(answer![at * kinds + 1]!) / sum
  }
  return { width: seenSide, height: seenSide, data: shares, hair }
}
