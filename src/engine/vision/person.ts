import type { Bodies } from '@/engine/vision/bodies'
import { bodiesIn } from '@/engine/vision/bodies'
import { type CoarseMask, refinedMask } from '@/engine/vision/refinedMask'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import type { Box, Face } from '@/engine/vision/seen'
import { stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { largestPieces, mainPieces, piecesOn } from '@/engine/vision/trained/pieces'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

const segmenterSide = 256
/** Size of the mask that the looks are gathered in. */
const coarseSide = 640
/** The segmenter knows people from head to chest best: each face is looked at with this many times its height around it. */
const bust = { above: 1, below: 4, beside: 2.5 }
/** A look that takes in more of the picture than this tells nothing new. */
const closer = 0.8
/** The outer share of a look, where it fades into the others. */
const fade = 0.15
/** Of the two models the one that knows bodies counts this much more. */
const trust = 1.5
/** Larger differences between them than this share of a look are settled as a whole, and at most so many. */
const leastPiece = 0.003
const mostPieces = 6
/** A hat is nothing to the one, but never as surely as a wall is; the other one has no doubt about a hat. */
const wall = 0.0885
const noDoubt = 0.99
/** Nor has it about walls, but what it takes for somebody there is larger than this share of a look. */
const brim = 0.04
/** Whoever shows no face takes up at least this share of the picture. */
const leastFaceless = 0.03
/** How wide a soft edge is at most, in pixels of the gathered mask. */
const edge = 8
const doubt = { low: 0.3, high: 0.7 }

/** The segmenter looks at the whole picture and at every person it could overlook there; the surest answer counts. */
export async function findPerson(
  picture: Pixels,
  faces: Face[],
  segmenter: Model,
  bodies: Model,
  breathe: () => Promise<void>,
): Promise<Uint8ClampedArray> {
  const whole = { x: 0, y: 0, width: picture.width, height: picture.height }
  const isCloser = (part: Box) => part.width * part.height < closer * picture.width * picture.height
  const parts = [whole, ...faces.map((face) => bustOf(face, picture)).filter(isCloser)]
  const mask = await lookedAt(picture, parts, faces, segmenter, bodies, breathe)
  // A deer far away, or a hand that comes into the picture, is nobody.
  if (!faces.length && sumOf(mask.data) < leastFaceless * mask.data.length) mask.data.fill(0)
  await breathe()
  return refinedMask(picture, mask)
}

/** The same for a frame of a film whose neighbours tell where everybody is: only these parts are looked at. */
export const findPersonIn = async (
  picture: Pixels,
  parts: Box[],
  segmenter: Model,
  bodies: Model,
): Promise<Uint8ClampedArray> =>
  refinedMask(picture, await lookedAt(picture, parts, [], segmenter, bodies, async () => {}))

async function lookedAt(
  picture: Pixels,
  parts: Box[],
  faces: Face[],
  segmenter: Model,
  bodies: Model,
  breathe: () => Promise<void>,
): Promise<CoarseMask> {
  const { mask, scale } = gathering(picture)
  for (const part of parts) {
    await breathe()
    addLook(mask, await looked(picture, part, segmenter, bodies), part, scale)
  }
  const { width, height, data } = mask
  const inside = Uint8Array.from(data, (value) => (value > 0.5 ? 1 : 0))
  // Crumbs go, but nobody who shows a face, however small.
  const people = new Uint8Array(data.length)
  for (const { box } of faces) {
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    people[Math.floor(y * scale) * width + Math.floor(x * scale)] = 1
  }
  const known = piecesOn(inside, people, width, height)
  const main = mainPieces(inside, width, height).map((value, at) => value | known[at]!)
  const near = windowMeans(Float32Array.from(main), width, height, edge)
  data.forEach((value, at) => {
    data[at] = near[at]! > 0 ? decided(value) : 0
  })
  return mask
}

/** An empty mask for looks at a picture, and its size in shares of the picture's. */
function gathering(picture: Pixels): { mask: CoarseMask; scale: number } {
  const scale = Math.min(1, coarseSide / Math.max(picture.width, picture.height))
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  return { mask: { width, height, data: new Float32Array(width * height) }, scale }
}

/** Where the hair of some people is. */
export async function hairOf(
  picture: Pixels,
  faces: readonly Pick<Face, 'box'>[],
  models: { findBodies(picture: Pixels, box: Box): Promise<Bodies> },
): Promise<CoarseMask> {
  const { mask, scale } = gathering(picture)
  for (const face of faces) {
    const part = bustOf(face, picture)
    const { hair, width, height } = await models.findBodies(picture, part)
    addLook(mask, { width, height, data: hair }, part, scale)
  }
  return mask
}

/** Doubt would show as haze over the background: it is settled here, and soft edges come from the picture. */
const decided = (value: number): number => smoothStep(value, doubt.low, doubt.high)

/** One model knows hats and dark clothes, the other one hair, hands and the room under an arm. */
async function looked(picture: Pixels, part: Box, segmenter: Model, bodies: Model): Promise<CoarseMask> {
  const { width, height, data } = await segmented(picture, part, segmenter)
  const seen = await bodiesIn(picture, part, bodies)
  const both = data.map((share, at) => {
    const together = odds(share) + trust * odds(seen.data[at]!)
    return Math.max(1 / (1 + Math.exp(-together)), seen.hair[at]!)
  })
  const only = Uint8ClampedArray.from(data, (share, at) => (share > 0.5 && seen.data[at]! < 0.5 ? 255 : 0))
  for (const piece of largestPieces(only, width, height, mostPieces + 1).slice(0, mostPieces)) {
    const places = Array.from(piece.keys()).filter((at) => piece[at])
    if (places.length < leastPiece * data.length) break
    const middle = (values: Float32Array) =>
      places.map((at) => values[at]!).sort((one, other) => one - other)[places.length >> 1]!
    const isWorn = middle(data) > noDoubt && (middle(seen.data) > wall || places.length < brim * data.length)
    for (const at of places) both[at] = isWorn ? data[at]! : seen.data[at]!
  }
  return { width, height, data: both }
}

function odds(share: number): number {
  const sure = clamp(share, 0.001, 0.999)
  return Math.log(sure / (1 - sure))
}

async function segmented(picture: Pixels, part: Box, segmenter: Model): Promise<CoarseMask> {
  const small = resized(picture, segmenterSide, segmenterSide, part)
  const input = new Float32Array(segmenterSide * segmenterSide * 3)
  for (let at = 0, to = 0; at < small.data.length; at += 4) {
    for (let channel = 0; channel < 3; channel++) input[to++] = small.data[at + channel]! / 255
  }
  const [data] = await segmenter(input, [1, segmenterSide, segmenterSide, 3])
  return { width: segmenterSide, height: segmenterSide, data: data! }
}

function bustOf({ box }: Pick<Face, 'box'>, picture: Pixels): Box {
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
