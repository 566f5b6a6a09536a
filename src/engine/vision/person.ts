import type { Box, Face } from '@/engine/vision/models'
import { type CoarseMask, refinedMask } from '@/engine/vision/refinedMask'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import { stretched } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

const segmenterSide = 256
/** Size of the mask that the looks are gathered in. */
const coarseSide = 640
/** The segmenter knows people from head to chest best: each face is looked at with this many times its height around it. */
const bust = { above: 1, below: 4, beside: 2.5 }
/** The outer share of a look, where it fades into the others. */
const fade = 0.15
const doubt = { low: 0.3, high: 0.7 }

/** The segmenter looks at the whole picture and at every person it could overlook there; the surest answer counts. */
export async function findPerson(
  picture: Pixels,
  faces: Face[],
  segmenter: Model,
  breathe: () => Promise<void>,
): Promise<Uint8ClampedArray> {
  const scale = Math.min(1, coarseSide / Math.max(picture.width, picture.height))
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  const mask: CoarseMask = { width, height, data: new Float32Array(width * height) }
  const whole = { x: 0, y: 0, width: picture.width, height: picture.height }
  for (const part of [whole, ...faces.map((face) => bustOf(face, picture))]) {
    await breathe()
    addLook(mask, await segmented(picture, part, segmenter), part, scale)
  }
  mask.data.forEach((value, at) => {
    mask.data[at] = decided(value)
  })
  await breathe()
  return refinedMask(picture, mask)
}

/** Doubt would show as haze over the background: it is settled here, and soft edges come from the picture. */
const decided = (value: number): number => smoothStep(value, doubt.low, doubt.high)

async function segmented(picture: Pixels, part: Box, segmenter: Model): Promise<CoarseMask> {
  const small = resized(picture, segmenterSide, segmenterSide, part)
  const input = new Float32Array(segmenterSide * segmenterSide * 3)
  for (let at = 0, to = 0; at < small.data.length; at += 4) {
    for (let channel = 0; channel < 3; channel++) input[to++] = small.data[at + channel]! / 255
  }
  const [data] = await segmenter(input, [1, segmenterSide, segmenterSide, 3])
  return { width: segmenterSide, height: segmenterSide, data: data! }
}

function bustOf({ box }: Face, picture: Pixels): Box {
  const side = Math.max(box.width, box.height)
  const centre = box.x + box.width / 2
  const x = Math.max(0, Math.floor(centre - bust.beside * side))
  const y = Math.max(0, Math.floor(box.y - bust.above * side))
  return {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(centre + bust.beside * side)) - x,
    height: Math.min(picture.height, Math.ceil(box.y + bust.below * side)) - y,
  }
}

function addLook(mask: CoarseMask, look: CoarseMask, part: Box, scale: number): void {
  const left = Math.round(part.x * scale)
  const top = Math.round(part.y * scale)
  const width = Math.min(mask.width - left, Math.max(1, Math.round(part.width * scale)))
  const height = Math.min(mask.height - top, Math.max(1, Math.round(part.height * scale)))
  const values = stretched(look.data, look.width, look.height, width, height)
  // No fading where the look ends with the picture.
  const across = edgeWeights(width, left > 0, left + width < mask.width)
  const down = edgeWeights(height, top > 0, top + height < mask.height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = (top + y) * mask.width + left + x
      mask.data[at] = Math.max(mask.data[at]!, values[y * width + x]! * across[x]! * down[y]!)
    }
  }
}

function edgeWeights(length: number, fadesIn: boolean, fadesOut: boolean): Float32Array {
  const reach = length * fade
  return Float32Array.from({ length }, (_, at) =>
    Math.min(1, fadesIn ? (at + 0.5) / reach : 1, fadesOut ? (length - at - 0.5) / reach : 1),
  )
}
