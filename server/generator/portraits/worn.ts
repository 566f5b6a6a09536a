import { type Glasses, glassesOn } from '@server/generator/faces/glasses'
import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type Headwear, placed } from '@server/generator/headwear/headwear'
import { laidOver } from '@server/generator/headwear/shown'
import { over } from '@server/generator/pixels/blend'
import { emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { merged } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import type { Sitter } from '@server/generator/portraits/sitter'
import { meanInside } from '@server/generator/portraits/strokes'
import { mix } from '@/platform/numbers'

export type Worn = Exclude<Headwear, 'straw' | 'top' | 'felt' | 'cap'> | keyof typeof eyeWear

const eyeWear = {
  sunglasses: { frame: 'aviator', colour: [0.72, 0.6, 0.36], lens: [0.07, 0.07, 0.09] },
  round: { frame: 'round', colour: [0.24, 0.15, 0.1], lens: null },
  cat: { frame: 'cat', colour: [0.66, 0.12, 0.24], lens: null },
} satisfies Record<string, Glasses>
export const isEyeWear = (thing: Worn): thing is keyof typeof eyeWear => thing in eyeWear

/** Under these nobody sees whether the photo cut the hair off. */
export const coversHair = (thing: Worn): boolean =>
  !isEyeWear(thing) && !['crown', 'tiara', 'wreath', 'headphones', 'party'].includes(thing)

/** What stands above the head needs room in the frame. */
export const isTall = (thing: Worn): boolean => thing === 'crown' || thing === 'party' || coversHair(thing)

/** Nobody wears two hats, but a king his crown on any; and only dark glasses go over one's own. */
export const keepsOwn = (worn: Worn, { wears, part }: Pick<Sitter, 'wears' | 'part'>): boolean =>
  isEyeWear(worn)
    ? wears.glasses && worn !== 'sunglasses'
    : wears.hat && !(part && (worn === 'crown' || worn === 'tiara'))

/** Puts a thing from the wardrobe onto a person who is already lit: turned as the head is, with its shadow on skin and hair. */
export async function wearing(
  person: Picture,
  sitter: Sitter,
  worn: Worn,
  light: SceneLight,
  colour?: string,
): Promise<Picture> {
  const { face, hair, skin } = sitter
  if (keepsOwn(worn, sitter)) return person
  if (isEyeWear(worn)) {
    const glasses = eyeWear[worn]
    const soft = face.size * 0.002
    return glassesOn(glasses.lens ? withoutEyes(person, sitter) : person, face, { hair, skin, soft }, glasses)
  }
  const { width, height } = person
  const [red, green, blue] = light.fill
  const place = over(emptyPicture(width, height, [red * 0.6, green * 0.6, blue * 0.6]), person)
  const { shot, left, top, cover, alpha, scale } = await placed(
    { picture: person, face, hair },
    worn,
    light,
    place,
    colour,
  )
  return laidOver({ ...person, alpha }, shot, left, top, cover, scale, light)
}

/** Prints and drawings would show eyes through the darkest lenses. */
function withoutEyes(person: Picture, { face, skin }: Sitter): Picture {
  const { width, height } = person
  const mask = merged(
    ...[leftEye, rightEye].map((ring) =>
      filled(width, height, grown(pointsAt(face.landmarks, ring), 1.7), face.size * 0.02),
    ),
  )
  const bare = skin.map((value, at) => value * (1 - mask[at]!))
  return mapPlanes(person, (plane) => {
    const around = meanInside(plane, bare, width, height, face.size * 0.08)
    return plane.map((value, at) => mix(value, around[at]!, mask[at]!))
  })
}
