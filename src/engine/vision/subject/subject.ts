import type { VisionModels } from '@/engine/vision/models'
import type { People } from '@/engine/vision/people'
import { hairOf } from '@/engine/vision/person'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import { resized } from '@/engine/vision/sampling'
import type { Breathe, Face } from '@/engine/vision/seen'
import { withFirmEdges } from '@/engine/vision/subject/firmEdges'
import { matteOf, type Told } from '@/engine/vision/subject/matte'
import { withAllOnPlainGround } from '@/engine/vision/subject/plainGround'
import { realFaces } from '@/engine/vision/subject/realFaces'
import { withoutScraps } from '@/engine/vision/subject/scraps'
import {
  facesOn,
  fineShape,
  firstShape,
  nobodyIn,
  type SubjectFinder,
  withSitters,
  withWholePeople,
} from '@/engine/vision/subject/shape'
import { withStrands } from '@/engine/vision/subject/strands'
import { withWholeParts } from '@/engine/vision/subject/wholeParts'
import { planesOf, reducedMask, stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Place } from '@/engine/vision/trained/shapes'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** The softest edge of a subject, in shares of the picture's longer side. */
export const subjectEdge = 0.02
/** A subject takes up at least this share of the picture. */
const leastSubject = 0.004
/** More than this share of a subject is more than an edge. */
const mostOverlooked = 0.01

/** Whose face is so large beside the largest one belongs to the group, and is no passer-by. */
const sitter = 0.6

interface Help {
  /** The first shape, when it is known. */
  first?: CoarseMask
  breathe?: Breathe
  /** Places right before the fingers of people who show their faces. */
  held?: (faces: readonly Face[]) => Promise<readonly Place[]>
}

/**
 * What a picture is of: people with all that belongs to them, an animal, a thing. One value per pixel, with loose hair and
 * soft edges; nothing when nothing stands out.
 */
export async function subjectIn(
  picture: Pixels,
  people: Pick<People, 'faces' | 'everybody'>,
  models: Pick<VisionModels, 'findBodies'>,
  finder: SubjectFinder,
  { first, breathe, held }: Help = {},
): Promise<Uint8ClampedArray | null> {
  const rough = first ?? (await firstShape(picture, finder))
  const faces = await realFaces(picture, await people.faces(), models)
  const heads = faces.map(({ box }) => box)
  await breathe?.()
  const fine = await fineShape(picture, rough, heads, finder)
  const everybody = heads.length ? await people.everybody() : null
  const hair = heads.length ? await hairOf(picture, faces, models) : null
  const seen = everybody && reducedMask(everybody, picture.width, wholeOf(picture), fine.width, fine.height)
  const largest = Math.max(...heads.map(({ height }) => height))
  const sitters = faces.filter(({ box }) => box.height > sitter * largest)
  const group = seen ? withSitters(fine, seen, facesOn(fine, sitters, picture.width / fine.width)) : fine
  const clothed = seen ? withWholePeople(group, seen, planesOf(resized(picture, fine.width, fine.height))) : fine
  // Whose hand was missed may hold something that was missed with it.
  const missed = sumOf(clothed.data) - sumOf(fine.data) > mostOverlooked * sumOf(fine.data)
  const known = { bodies: seen, hair, held: seen && missed ? await held?.(faces) : [] }
  const whole = finder.size === 'large' ? await withWholeParts(picture, clothed, finder.sessions, known) : null
  let shape = whole?.shape ?? clothed
  const told: Told = {}
  if (seen && hair) {
    told.hair = hair
    // The finder of people overlooks a pale hat before a pale wall.
    const isSure = (at: number) => fine.data[at]! > 0.95 && (whole?.sure?.[at] ?? 0) > 0.5
    const bodies = seen.map((value, at) => (isSure(at) ? 1 : value))
    told.nobody = nobodyIn(shape, bodies, heads, picture.width / shape.width)
    const locks = stretched(hair.data, hair.width, hair.height, shape.width, shape.height)
    if (told.nobody) shape = withoutScraps(shape, told.nobody, locks)
    // Only of those who belong to the subject.
    const meant = faces.filter((face) => {
      const own = facesOn(shape, [face], picture.width / shape.width)
      return sumOf(shape.data.map((value, at) => value * own[at]!)) > sumOf(own) / 2
    })
    const shown = facesOn(shape, meant, picture.width / shape.width)
    // A white print before a white wall is no hole in a shirt, but between curls there are some.
    const inside = windowMeans(seen, shape.width, shape.height, 6)
    const { data } = shape
    const isMeant = meant.length > 0
    for (let at = 0; at < data.length; at++)
      if (inside[at]! > 0.98 && data[at]! > 0.4 && locks[at]! < 0.05) shown[at] = 1
    if (isMeant) shape = { ...shape, data: data.map((value, at) => Math.max(value, shown[at]!)) }
    if (isMeant) told.shown = { ...shape, data: Float32Array.from(shown) }
  }
  if (isEmpty(shape)) return null
  // Where each strand is told by itself, the hair needs no looser outline before.
  const isFine = finder.size === 'large'
  const matte = await matteOf(picture, shape, isFine ? { ...told, hair: undefined } : told, breathe)
  if (!hair) return withAllOnPlainGround(picture, matte)
  const firm = withFirmEdges(matte, picture.width, picture.height, hair)
  return isFine ? withStrands(picture, firm, shape, hair, told.shown) : firm
}

export const isEmpty = ({ data }: CoarseMask): boolean =>
  data.reduce((count, value) => count + (value > 0.5 ? 1 : 0), 0) < leastSubject * data.length
