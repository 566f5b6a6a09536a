import type { Box } from '@/engine/vision/seen'
import type { Sessions } from '@/engine/vision/trained/session'

/** The network sees a square of so many pixels, and answers and remembers squares of so many places. */
export const seenSide = 1024
export const answerSide = 256
export const featureSide = 64
/** So many numbers tell what lies at one place. */
export const featureDepth = 256

const colourMean = [123.675, 116.28, 103.53]
const colourSpread = [58.395, 57.12, 57.375]

/** A colour from 0 to 255 as the network was taught to see it. */
export const seenColour = (value: number, channel: number): number =>
  (value - colourMean[channel]!) / colourSpread[channel]!

/** Looks at a square of seen colours, one plane after the other. This takes by far the longest. */
export async function featuresOf(data: Float32Array, sessions: Sessions): Promise<Float32Array> {
  const encoder = await sessions('sam-encoder')
  const [features] = await encoder({ input: { data, shape: [1, 3, seenSide, seenSide] } })
  return features!
}

/** What is asked about a seen square, in its pixels. */
export interface Question {
  points: readonly { x: number; y: number; inside: boolean }[]
  box?: { left: number; top: number; right: number; bottom: number }
  /** What is known already, above 0 inside, in the size of the answer. */
  before?: Float32Array
}

/** Above 0 is inside, and the further from 0 the surer. */
export interface NetworkAnswer {
  values: Float32Array
  quality: number
}

/**
 * The four answers to a question, cut to the `part` of the answer that matters: first the one for questions that leave no
 * doubt about the size, then from a part to the whole thing.
 */
export async function answersFrom(
  features: Float32Array,
  { points, box, before }: Question,
  part: Box,
  sessions: Sessions,
): Promise<NetworkAnswer[]> {
  const decoder = await sessions('sam-decoder')
  const earlier = new Float32Array(answerSide * answerSide)
  const startOf = (line: number) => (part.y + line) * answerSide + part.x
  if (before) {
    // Around the part there is nothing.
    earlier.fill(-10)
    for (let line = 0; line < part.height; line++)
      earlier.set(before.subarray(line * part.width, (line + 1) * part.width), startOf(line))
  }
  const places = points.map(({ x, y, inside }) => [x, y, inside ? 1 : 0])
  if (box) places.push([box.left, box.top, 2], [box.right, box.bottom, 3])
  else places.push([0, 0, -1])
  const [masks, qualities] = await decoder({
    image_embeddings: { data: features, shape: [1, featureDepth, featureSide, featureSide] },
    point_coords: { data: Float32Array.from(places.flatMap(([x, y]) => [x!, y!])), shape: [1, places.length, 2] },
    point_labels: { data: Float32Array.from(places, ([, , label]) => label!), shape: [1, places.length] },
    mask_input: { data: earlier, shape: [1, 1, answerSide, answerSide] },
    has_mask_input: { data: Float32Array.of(before ? 1 : 0), shape: [1] },
  })
  return Array.from(qualities!, (quality, index) => {
    const values = new Float32Array(part.width * part.height)
    for (let line = 0; line < part.height; line++) {
      const from = index * answerSide * answerSide + startOf(line)
      values.set(masks!.subarray(from, from + part.width), line * part.width)
    }
    return { values, quality }
  })
}
