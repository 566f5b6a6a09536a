import type { VisionModels } from '@/engine/vision/models'
import type { People } from '@/engine/vision/people'
import { hairOf } from '@/engine/vision/person'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Breathe } from '@/engine/vision/seen'
import { matteOf, type Told } from '@/engine/vision/subject/matte'
import {
  facesOn,
  fineShape,
  firstShape,
  nobodyIn,
  type SubjectFinder,
  withWholePeople,
} from '@/engine/vision/subject/shape'
import { reducedMask, wholeOf } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** The softest edge of a subject, in shares of the picture's longer side. */
export const subjectEdge = 0.02
/** A subject takes up at least this share of the picture. */
const leastSubject = 0.004

/**
 * What a picture is of: people with all that belongs to them, an animal, a thing. One value per pixel, with loose hair and
 * soft edges; nothing when nothing stands out.
 */
export async function subjectIn(
  picture: Pixels,
  people: Pick<People, 'faces' | 'everybody'>,
  models: Pick<VisionModels, 'findBodies'>,
  finder: SubjectFinder,
  { first, breathe }: { first?: CoarseMask; breathe?: Breathe } = {},
): Promise<Uint8ClampedArray | null> {
  const rough = first ?? (await firstShape(picture, finder))
  const faces = await people.faces()
  const heads = faces.map(({ box }) => box)
  await breathe?.()
  let shape = await fineShape(picture, rough, heads, finder)
  const told: Told = {}
  if (heads.length) {
    const small = reducedMask(await people.everybody(), picture.width, wholeOf(picture), shape.width, shape.height)
    shape = withWholePeople(shape, small)
    told.hair = await hairOf(picture, faces, models)
    told.nobody = nobodyIn(shape, small, heads, picture.width / shape.width)
    const shown = facesOn(shape, faces, picture.width / shape.width)
    // Only of those who belong to the subject.
    const known = shape.data
    const isMeant = sumOf(known.map((value, at) => value * shown[at]!)) > sumOf(shown) / 2
    if (isMeant) shape = { ...shape, data: known.map((value, at) => Math.max(value, shown[at]!)) }
    if (isMeant) told.shown = { ...shape, data: Float32Array.from(shown) }
  }
  return isEmpty(shape) ? null : matteOf(picture, shape, told, breathe)
}

export const isEmpty = ({ data }: CoarseMask): boolean =>
  data.reduce((count, value) => count + (value > 0.5 ? 1 : 0), 0) < leastSubject * data.length
