import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import { type Picture, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { notBehind } from '@server/generator/repair/inpaint'
import { firstShape } from '@/engine/vision/subject/shape'
import { bodiesSeen, overlappingParts } from '@/engine/vision/trained/bodiesSeen'
import { stretched, wholeOf } from '@/engine/vision/trained/colourFit'
import { piecesOf } from '@/engine/vision/trained/pieces'

/** People and things are looked for in a copy of this size. */
const side = 640
/** So surely somebody is seen. */
const surely = 0.6

/**
 * Who and what stands beside a place that will be filled, and must not be copied into it. What the place lies on goes on there,
 * and what touches it without being somebody does as well, such as a bench.
 */
export async function standingBeside(picture: Picture, place: Values): Promise<Values> {
  const small = await within(picture, side)
  const { width, height } = small
  const pixels = toPixels(small)
  const hole = reducedValues(place, picture.width, picture.height, width, height)
  const boxes = [wholeOf(pixels), ...overlappingParts(pixels)]
  const seen = await bodiesSeen(pixels, boxes, visionModels, width, height)
  const people = seen.map((value, at) => (value > surely && hole[at]! < 0.5 ? 1 : 0))
  const shape = await firstShape(pixels, { sessions, size: 'large' })
  const standing = stretched(shape.data, shape.width, shape.height, width, height)
  const near = blurred(hole, width, height, side / 100)
  const apart = new Float32Array(hole.length)
  const things = Uint8Array.from(standing, (value) => (value > 0.5 ? 1 : 0))
  for (const piece of piecesOf(things, width, height))
    if (!piece.some((at) => near[at]! > 0.1)) for (const at of piece) apart[at] = 1
  const others = merged(notBehind(people, hole, width, height), apart)
  return stretchedValues(others, width, height, picture.width, picture.height)
}
