import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { shaved } from '@server/generator/faces/shaving'
import type { FaceStudy } from '@server/generator/faces/study'
import { mirrored } from '@server/generator/faces/swap/fit'
import { mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { combine, luminanceOf, merged } from '@server/generator/pixels/values'

/** What a swap has to know of a head, whether its face is taken or makes room for another one. */
export interface Head {
  picture: Picture
  face: FaceStudy
  /** Where nothing of the face can be taken or changed: hair, hands, glasses. */
  covered: Values
}

/** Glasses and beards belong to a head as its hair does, so a face comes without its own. */
export async function takenHead(person: KnownPerson): Promise<Head> {
  const { study, face } = person
  const [bare, { beard }] = [await person.withoutGlasses(), await person.appearance()]
  const parts = await person.parts()
  return {
    picture: beard ? shaved({ ...study, picture: bare, light: luminanceOf(bare) }, face, parts, 5, beard) : bare,
    face,
    // An eye close to hair comes along as a whole: half of it would meet half of the other's.
    covered: besideEyes(person, await coveredIn(person)),
  }
}

export async function wearingHead(person: KnownPerson): Promise<Head> {
  const [covered, { beard }] = [await coveredIn(person), await person.appearance()]
  return { picture: person.study.picture, face: person.face, covered: beard ? merged(covered, beard.hairs) : covered }
}

async function coveredIn(person: KnownPerson): Promise<Values> {
  const [{ facial, hair, things }, { eyeWear }] = [await person.parts(), await person.appearance()]
  // Dark make-up passes for glasses.
  const worn = eyeWear ? things : besideEyes(person, things)
  return facial.map((value, at) => 1 - value * (1 - hair[at]!) * (1 - worn[at]!))
}

function besideEyes({ study, face }: KnownPerson, values: Values): Values {
  const { width, height } = study.picture
  const eyes = [leftEye, rightEye].map((eye) =>
    filled(width, height, grown(pointsAt(face.landmarks, eye), 1.6), face.size * 0.015),
  )
  return combine(values, merged(...eyes), (value, eye) => value * (1 - eye))
}

/** Seen in a mirror, a head that looks to the other side looks to this one. */
export function inMirror({ picture, face, covered }: Head): Head {
  const { width } = picture
  const flip = (values: Values) => values.map((_, at) => values[at + width - 1 - 2 * (at % width)]!)
  return { picture: mapPlanes(picture, flip), face: mirrored(face, width), covered: flip(covered) }
}
