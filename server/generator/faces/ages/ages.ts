import { grownUp } from '@server/generator/childhood/parent'
import { older } from '@server/generator/faces/ages/older'
import { younger } from '@server/generator/faces/ages/younger'
import { type Hair, hairOf } from '@server/generator/faces/dye'
import { closeUp, type KnownPerson } from '@server/generator/faces/knownPerson'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { inToneOf, isGrey } from '@server/generator/repair/colourise'
import { GenerationError } from '@server/jobs/generator'
import { mix, smoothStep } from '@/platform/numbers'

/** All that ages in a person. */
export interface Ageing extends Hair {
  isMan: boolean
  /** Only of men. */
  beard: OwnBeard | null
  /** Where a beard would grow; only of men. */
  grows: Pick<OwnBeard, 'zone' | 'front'> | null
  /** What a stranger would guess. */
  age: number
  creases: Values
}

/** Below this there is no skin to be seen that could grow old, and on a profile half of the face is missing. */
const smallestFace = 55
const mostTurned = 0.78
/** Nobody who looks younger than this can look younger still and be grown up. */
const youngest = 16

/** The person at another age. Where the two fade into each other, every outline has to stay: `keepsShape`. */
export async function aged(person: KnownPerson, years: number, keepsShape = false): Promise<Picture> {
  const { age } = await person.impression()
  if (age < grownUp) throw new GenerationError(422, 'no_grown_up', 'Only grown people can be shown at another age.')
  if (person.photoSize < smallestFace)
    throw new GenerationError(422, 'face_small', 'This face is too small to be aged.')
  if (Math.abs(person.turn) > mostTurned) throw new GenerationError(422, 'turned_face', 'This face looks aside.')
  const target = keepsShape ? years : stepFor(likely(age), years)
  const isYounger = !keepsShape && target < age
  if (isYounger && age < youngest)
    throw new GenerationError(422, 'looks_that_young', 'This face looks that young already.')
  const sitter = await sitterOf(person)
  const picture = isYounger ? younger(sitter, target) : older(sitter, target, keepsShape)
  return isGrey(person.study.picture) ? inToneOf(person.study.picture, picture) : picture
}

async function sitterOf(person: KnownPerson): Promise<Ageing> {
  const { age } = await person.impression()
  const isMan = await person.isMan()
  const own = isMan ? await person.beard() : null
  // The folds of an old face can look like a thin beard, and old women are often taken for men.
  const beard = own && own.cover > mix(0.02, 0.3, smoothStep(age, 50, 65)) ? own : null
  return { ...(await hairOf(person)), isMan, beard, grows: own, age, creases: await person.creases() }
}

/** A guess far from 30 is more often wrong than one near it, as most who ask are young. */
const likely = (age: number): number => age - 0.25 * Math.max(0, age - 30) * smoothStep(age, 65, 50)

/** Nobody who asks for this age wants to see wrinkles. */
const alwaysYounger = 20

/**
 * Which age to show where one is asked for: always a clear step from how old somebody looks, which is only a guess. Whoever
 * looks about as old already wants to look fresher at 20 or 30; at 35 most are younger than their guess, and grow up.
 */
export function stepFor(age: number, years: number): number {
  const doubt = years < 40 ? mix(3, -4, smoothStep(years, 28, 35)) : 0
  if (years <= alwaysYounger || years <= age + doubt) return Math.min(years, age - 4 - 0.6 * Math.max(0, 30 - years))
  return Math.max(years, age + (years < 40 ? 8 : 14 + (years - 45) * 0.5))
}

/** The same in a picture that shows more than this face. */
export async function agedIn(
  { picture }: Study,
  { centre }: FaceStudy,
  years: number,
  keepsShape = false,
): Promise<Picture> {
  const point = { x: centre.x / picture.width, y: centre.y / picture.height }
  const look = async (person: KnownPerson) => ({ picture: await aged(person, years, keepsShape) })
  return (await closeUp(picture, point, 'mane', look)).picture
}

/** Everybody older who can be, in the same outlines, so that a film can fade there; when nobody can, the reason ends it. */
export async function allAged(study: Study, faces: readonly FaceStudy[], years: number): Promise<Picture> {
  let picture = study.picture
  let refusal: unknown
  for (const face of faces) {
    try {
      picture = await agedIn({ ...study, picture }, face, years, true)
    } catch (error) {
      if (!(error instanceof GenerationError)) throw error
      refusal = error
    }
  }
  if (refusal && picture === study.picture) throw refusal
  return picture
}
