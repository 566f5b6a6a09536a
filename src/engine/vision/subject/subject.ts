import type { VisionModels } from '@/engine/vision/models'
import type { People } from '@/engine/vision/people'
import { hairOf } from '@/engine/vision/person'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Breathe } from '@/engine/vision/seen'
import { seenCloser } from '@/engine/vision/subject/closer'
import { matteOf, type Told } from '@/engine/vision/subject/matte'
import { withAllOnPlainGround } from '@/engine/vision/subject/plainGround'
import { realFaces } from '@/engine/vision/subject/realFaces'
import {
  facesOn,
  fineShape,
  firstShape,
  nobodyIn,
  type SubjectFinder,
  withWholePeople,
} from '@/engine/vision/subject/shape'
import { planesOf, reducedMask, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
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
  const faces = await realFaces(picture, await people.faces(), models)
  const heads = faces.map(({ box }) => box)
  await breathe?.()
  let shape = await fineShape(picture, rough, heads, finder)
  const told: Told = {}
  if (heads.length) {
    const small = reducedMask(await people.everybody(), picture.width, wholeOf(picture), shape.width, shape.height)
    shape = withWholePeople(shape, small, planesOf(resized(picture, shape.width, shape.height)))
    const hair = await hairOf(picture, faces, models)
    told.hair = hair
    told.nobody = nobodyIn(shape, small, heads, picture.width / shape.width)
    const shown = facesOn(shape, faces, picture.width / shape.width)
    // Only of those who belong to the subject.
    // A white print before a white wall is no hole in a shirt, but between curls there are some.
    const locks = stretched(hair.data, hair.width, hair.height, shape.width, shape.height)
    const inside = windowMeans(small, shape.width, shape.height, 6)
    const known = shape.data
    const isMeant = sumOf(known.map((value, at) => value * shown[at]!)) > sumOf(shown) / 2
    for (let at = 0; at < known.length; at++)
      if (inside[at]! > 0.98 && known[at]! > 0.4 && locks[at]! < 0.05) shown[at] = 1
    if (isMeant) shape = { ...shape, data: known.map((value, at) => Math.max(value, shown[at]!)) }
    if (isMeant) told.shown = { ...shape, data: Float32Array.from(shown) }
  } else if (finder.size === 'large') shape = await seenCloser(picture, shape, finder.sessions)
  if (isEmpty(shape)) return null
  const matte = await matteOf(picture, shape, told, breathe)
  return heads.length ? matte : withAllOnPlainGround(picture, matte)
}

export const isEmpty = ({ data }: CoarseMask): boolean =>
  data.reduce((count, value) => count + (value > 0.5 ? 1 : 0), 0) < leastSubject * data.length
