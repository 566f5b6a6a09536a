import type { Role } from '@server/generator/characters/costumes'
import type { Appearance } from '@server/generator/faces/appearance'
import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { cutSubject, subjectOf } from '@server/generator/found'
import { groupIn, personWith } from '@server/generator/models/people'
import { cutOutOf, objectMasks } from '@server/generator/models/photos'
import { connected, joined } from '@server/generator/people/connected'
import { bodyDepth } from '@server/generator/people/lighting'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { naturalColours, withCleanEdges, withoutPlace, withoutRedEyes } from '@server/generator/portraits/mended'
import { smoothStep, sumOf } from '@/platform/numbers'

/** A person cut out of a photo with every hair, in natural colours: ready to stand in any scene. */
export interface Sitter {
  picture: Picture
  face: FaceStudy
  /** Bare, of face, neck and ears. */
  skin: Values
  /** With the beard. */
  hair: Values
  /** Heights in pixels, whose slopes tell where light falls. */
  depth: Values
  /** Where the photo itself cuts the person off; nothing of a scene may show there. */
  cut: { left: boolean; right: boolean; top: boolean; bottom: boolean }
  /** The own things, which nothing of the same kind is put on top of. */
  wears: { glasses: boolean; hat: boolean }
  /** What they are dressed as; its clothes are cut for a body that the photo may not show. */
  part?: { role: Role; isMan: boolean }
}

/** What cutting out tells; the rest of a sitter is known without it. */
export type CutOut = Pick<Sitter, 'picture' | 'depth' | 'cut'>

export async function cutOut(study: Study, face: FaceStudy, looks: Appearance): Promise<CutOut> {
  const { picture } = study
  const { width, height } = picture
  const cut = (await somebodyAlone(study, face)) ?? (await outOfGroup(study, face, looks))
  const clean = withCleanEdges(withoutPlace(cut, face, looks), face.size)
  const alpha = clean.alpha!
  return {
    picture: naturalColours(clean, looks.allSkin, looks.skinColour, face.size),
    depth: bodyDepth({ ...study, person: alpha }, face.size),
    cut: cutSides(alpha, width, height, face),
  }
}

/** Of what stands out in a photo of somebody, so much may be more than they are, and so much of them may be missing. */
const [mostMore, mostMissing] = [0.08, 0.05]
/** Less than this is a cushion or a flower pot that only touches them. What somebody holds is larger. */
const scraps = 0.04

/** Whoever is alone in the photo is what it is of. */
async function somebodyAlone(
  { picture, person, faces, profiles = [] }: Study,
  face: FaceStudy,
): Promise<Picture | null> {
  if (faces.length + profiles.length > 1) return null
  const subject = await subjectOf(picture)
  if (!subject) return null
  const { width, height } = picture
  const near = blurred(person, width, height, face.size * 0.1)
  const strange = subject.map((value, at) => (near[at]! < 0.05 ? value : 0))
  const more = sumOf(strange)
  const missing = sumOf(person.map((value, at) => (value > 0.9 && subject[at]! < 0.1 ? 1 : 0)))
  const size = sumOf(subject)
  if (more > mostMore * size || missing > mostMissing * size) return null
  const around = blurred(strange, width, height, face.size * 0.1)
  // Hats and loose hair are above.
  const isScrap = (at: number) =>
    more < scraps * size && at > face.centre.y * width && around[at]! > 0.01 && person[at]! < 0.5
  const own = subject.map((value, at) => (isScrap(at) ? 0 : value))
  return cutSubject(withoutRedEyes(picture, face), joined(own, width, height, face.centre))
}

async function outOfGroup(study: Study, face: FaceStudy, looks: Appearance): Promise<Picture> {
  const { picture } = study
  const { width, height } = picture
  const mask = completed(await personAt(study, face), study, face, looks)
  const loose = await cutOutOf(withoutRedEyes(picture, face), mask, face.size * 0.07)
  return { ...loose, alpha: connected(loose.alpha!, width, height, face.centre) }
}

/**
 * Hair, neck and clothes are there as a whole; lamps and walls beside the head are not. Dark places stay, as black hats
 * and jackets are easily taken for a dark room.
 */
function completed(mask: Values, { picture, light, person }: Study, face: FaceStudy, looks: Appearance): Values {
  const { width, height } = picture
  const { allSkin, hair, clothes, things, face: inner } = looks
  const own = mask.map((_, at) => Math.min(1, allSkin[at]! + hair[at]! + clothes[at]! + things[at]! + inner[at]!))
  const near = blurred(own, width, height, face.size * 0.03)
  const [top, chin] = [face.at(place.top), face.at(place.chin)]
  const below = (at: number, from: Point) =>
    (((at % width) - from.x) * face.down.x + (Math.floor(at / width) - from.y) * face.down.y) / face.size
  return mask.map((value, at) => {
    const beside = looks.hat ? smoothStep(below(at, top), 0.25, 0.35) : 1
    const strange = beside * smoothStep(near[at]!, 0.1, 0.02) * smoothStep(light[at]!, 0.25, 0.4)
    const body =
      smoothStep(Math.min(near[at]!, allSkin[at]! + clothes[at]!), 0.9, 0.98) * smoothStep(below(at, chin), 0, 0.05)
    // Short curls can look like a thing of their own to whoever outlines the person.
    const hairy = smoothStep(Math.min(hair[at]!, person[at]!), 0.5, 0.9)
    return Math.max(value * (1 - strange), body, hairy)
  })
}

/** Neighbours in the photo are left out. */
async function personAt(study: Study, face: FaceStudy): Promise<Values> {
  const { picture, person, faces, profiles = [] } = study
  const { width, height } = picture
  const { centre, size } = face
  let mask: Values | undefined
  if (faces.length + profiles.length > 1) {
    const { people } = await groupIn(picture)
    mask = personWith(people, face)?.mask
  } else {
    const chest = { x: centre.x, y: Math.min(height - 5, centre.y + size * 1.3), inside: true }
    const left = Math.max(0, centre.x - size * 2.2)
    const top = Math.max(0, centre.y - size * 1.5)
    const box = { x: left, y: top, width: Math.min(width, centre.x + size * 2.2) - left, height: height - top }
    const readings = await objectMasks(picture, [{ ...centre, inside: true }, chest], box)
    // The likeliest reading comes first; another one has to fit the person clearly better.
    const fit = readings.map((reading, index) => overlap(reading, person) - index * 0.06)
    const best = readings[fit.indexOf(Math.max(...fit))]
    // Where a photo ends just below the chin, the head alone can be what is found.
    if (best && chestIn(best, width, face) > chestIn(person, width, face) * 0.5) mask = best
  }
  if (!mask) return person
  // What the segmenter sees no person in is furniture that one leans on.
  const around = blurred(person, width, height, size * 0.03)
  // Dark clothes before a dark wall get holes; below the chin the segmenter knows where somebody surely is.
  const sure = blurred(person, width, height, size * 0.08)
  const shoulders = Math.round(face.at(place.chin).y + size * 0.15) * width
  return mask.map((value, at) =>
    Math.max(value * smoothStep(around[at]!, 0.2, 0.3), at > shoulders ? smoothStep(sure[at]!, 0.93, 0.98) : 0),
  )
}

/** How much of the picture's lowest rows below a face belongs to a mask. */
function chestIn(mask: Values, width: number, { centre, size }: FaceStudy): number {
  let sum = 0
  const [left, right] = [Math.max(0, Math.round(centre.x - size * 0.9)), Math.min(width, centre.x + size * 0.9)]
  for (let row = Math.floor((mask.length / width) * 0.9) * width; row < mask.length; row += width)
    for (let column = left; column < right; column++) sum += mask[row + column]!
  return sum
}

function overlap(one: Values, other: Values): number {
  let [both, either] = [0, 1]
  for (let at = 0; at < one.length; at += 3) {
    const [a, b] = [one[at]! > 0.5, other[at]! > 0.5]
    if (a && b) both++
    if (a || b) either++
  }
  return both / either
}

/** Where the photo ends before the person does, or a part of them. */
function cutSides(alpha: Values, width: number, height: number, face: FaceStudy): Sitter['cut'] {
  /** How many pixels of the person lie on a line along the edge. */
  const touching = (length: number, place: (step: number) => number) => {
    let count = 0
    for (let step = 0; step < length; step++) if (alpha[place(step)]! > 0.5) count++
    return count > face.size * 0.08
  }
  return {
    left: touching(height, (y) => y * width + 2),
    right: touching(height, (y) => y * width + width - 3),
    top: touching(width, (x) => 2 * width + x),
    bottom: touching(width, (x) => (height - 3) * width + x),
  }
}
