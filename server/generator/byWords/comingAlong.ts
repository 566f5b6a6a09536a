import type { Bench } from '@server/generator/byWords/bench'
import { personOf } from '@server/generator/faces/knownPerson'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { needSubject } from '@server/generator/found'
import { togetherIn, withTable } from '@server/generator/people/together'
import { blended } from '@server/generator/pixels/blend'
import type { Values } from '@server/generator/pixels/picture'
import type { Sitter } from '@server/generator/portraits/sitter'
import { clamp, sumOf } from '@/platform/numbers'

/** What is to be seen in another place. */
interface Travellers {
  subject: Values
  /** How high the eyes of the largest face are, as a share of the photo. */
  eyes?: number
  sitter?: Sitter
}

export async function comingAlong(bench: Bench): Promise<Travellers> {
  const { study } = bench
  const { picture, faces, profiles = [] } = study
  const [face, ...others] = faces.toSorted((one, other) => other.size - one.size)
  if (!face) return { subject: await needSubject(picture) }
  const eyes = clamp(face.centre.y / picture.height, 0.35, 0.62)
  if (others.length) return { subject: await togetherIn(picture, await bench.people()), eyes }
  const found = await needSubject(picture)
  const subject = withTable(found, picture, [headOf(face)])
  return { subject, eyes, sitter: profiles.length ? undefined : await sitterIn(study, face, found) }
}

const headOf = ({ centre: { x, y }, size }: FaceStudy) => ({
  x: x - size / 2,
  y: y - size * 0.65,
  width: size,
  height: size * 1.3,
})

/** Whoever is alone in a photo is cut out with more care, unless they have something with them. */
async function sitterIn(study: Study, face: FaceStudy, subject: Values): Promise<Sitter | undefined> {
  const sitter = await personOf(study, face).cutOut()
  const own = sitter.picture.alpha!
  const apart = sumOf(own.map((value, at) => Math.abs(value - subject[at]!)))
  if (apart > sumOf(subject) * 0.08) return undefined
  const alpha = withTable(own, study.picture, [headOf(face)])
  return alpha === own ? sitter : { ...sitter, picture: { ...blended(study.picture, sitter.picture, own), alpha } }
}
