import { peopleSeen } from '@server/generator/faces/seenPeople'
import { type FaceStudy, outlinesOf, type Study } from '@server/generator/faces/study'
import { tinted } from '@server/generator/pixels/blend'
import { hex, recoloured } from '@server/generator/pixels/colour'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { spot } from '@server/generator/pixels/shapes'
import { product } from '@server/generator/pixels/values'

/** Lipstick, blush and eye shadow in one range of colours. */
export async function madeUp(
  study: Study,
  face: FaceStudy,
  lips: Colour = hex('#b8324a'),
  eyes: Colour = hex('#7a4a68'),
): Promise<Picture> {
  const { width, height } = study.picture
  const outlines = outlinesOf(face, width, height)
  // Hair, glasses and hands before the face stay as they are.
  const seen = (await peopleSeen(study)).face
  const skin = seen.map((value, at) => value * (1 - outlines.eyes[at]!) * (1 - outlines.brows[at]! * 0.9))
  const angle = Math.atan2(face.right.y, face.right.x)
  const onSkin = (mask: Values) => product(mask, skin)
  let picture = recoloured(
    study.picture,
    lips,
    outlines.lips.map((value, at) => value * (1 - outlines.mouth[at]!) * seen[at]!),
    0.72,
  )
  for (const side of [-1, 1]) {
    const cheek = face.from(side < 0 ? 50 : 280, side * -0.03, 0.03)
    picture = tinted(
      picture,
      hex('#d9606a'),
      onSkin(spot(width, height, cheek, face.size * 0.13, face.size * 0.085, angle - side * 0.5)),
      0.24,
    )
    const lid = face.from(side < 0 ? 159 : 386, side * 0.012, -0.022)
    picture = tinted(picture, eyes, onSkin(spot(width, height, lid, face.size * 0.1, face.size * 0.034, angle)), 0.5)
  }
  return picture
}
