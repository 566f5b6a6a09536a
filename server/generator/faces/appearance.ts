import { type EyeWear, eyeWearOf } from '@server/generator/faces/bareEyes'
import { place } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { type FaceStudy, isOnHead, medianOf, type Study } from '@server/generator/faces/study'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, merged } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

interface Hat {
  mask: Values
  colour: Colour
  /** Stands out beside the head. */
  hasBrim: boolean
}

/** What somebody wears on their head. */
export interface HeadWear {
  eyeWear: EyeWear | null
  hat: Hat | null
}

export const headWearOf = (study: Study, face: FaceStudy, parts: SeenParts): HeadWear => ({
  eyeWear: reachesBelowEyes(study, face, parts) ? eyeWearOf(study, face, parts) : null,
  hat: hatOf(study, face, parts),
})

/** What somebody looks like: `skin` and `allSkin` are bare, without the beard. */
export interface Appearance extends SeenParts, HeadWear {
  /** Null for a shadow as well. */
  beard: OwnBeard | null
}

export function appearanceOf(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  own: OwnBeard,
  headWear: HeadWear,
): Appearance {
  const beard = own.cover > 0.16 ? own : null
  const bare = (skin: Values) => (beard ? combine(skin, beard.hairs, (value, hairs) => value * (1 - hairs)) : skin)
  const skin = bare(parts.skin)
  return {
    ...parts,
    ...headWear,
    skin,
    allSkin: bare(parts.allSkin),
    skinColour: colourIn(study.picture, skin) ?? parts.skinColour,
    beard,
    clothes: clothesOf(study, face, parts),
  }
}

/** Glasses do on both sides; the brim of a hat does not. */
function reachesBelowEyes({ picture: { width } }: Study, face: FaceStudy, { things }: SeenParts): boolean {
  const bridge = face.at(168)
  let [left, right] = [0, 0]
  for (let at = 0; at < things.length; at++) {
    if (things[at]! < 0.1) continue
    const [dx, dy] = [((at % width) - bridge.x) / face.size, (Math.floor(at / width) - bridge.y) / face.size]
    const [aside, below] = [dx * face.right.x + dy * face.right.y, dx * face.down.x + dy * face.down.y]
    if (Math.abs(aside) > 0.42 || below < 0.02 || below > 0.25) continue
    if (aside < 0) left += things[at]!
    else right += things[at]!
  }
  return Math.min(left, right) > face.size * face.size * 0.0008
}

/** Below the chin all of a person that is neither skin nor hair: black jackets are only seen in parts. */
function clothesOf({ picture, person }: Study, face: FaceStudy, { clothes, hair, allSkin, things }: SeenParts): Values {
  const chin = face.at(place.chin)
  return clothes.map((value, at) => {
    const [dx, dy] = [(at % picture.width) - chin.x, Math.floor(at / picture.width) - chin.y]
    if (dx * face.down.x + dy * face.down.y < face.size * 0.25) return value
    return Math.max(value, smoothStep(person[at]! - hair[at]! - allSkin[at]! - things[at]!, 0.5, 0.9))
  })
}

/** Whatever belongs to the person above the brows and is neither hair nor skin: dark brims are hardly seen as things. */
function hatOf(study: Study, face: FaceStudy, parts: SeenParts): Hat | null {
  const { picture, person, faces } = study
  const { things, hair, allSkin, face: inner } = parts
  const neighbours = faces.filter((other) => other !== face)
  const hat = new Float32Array(person.length)
  const top = face.at(place.top)
  let [whole, above, left, right] = [0, 0, 0, 0]
  // On the crown itself: cloth and hair.
  let [covered, free] = [0, 0]
  for (let at = 0; at < hat.length; at++) {
    const [dx, dy] = [(at % picture.width) - top.x, Math.floor(at / picture.width) - top.y]
    const aside = (dx * face.right.x + dy * face.right.y) / face.size
    const below = (dx * face.down.x + dy * face.down.y) / face.size
    if (Math.abs(aside) > 1.2 || below > 0.3) continue
    // Heads of others stand there as well.
    if (neighbours.some((other) => isOnHead(other, at % picture.width, Math.floor(at / picture.width)))) continue
    const other = smoothStep(person[at]! - hair[at]! - allSkin[at]! - inner[at]!, 0.5, 0.8)
    hat[at] = Math.max(other, things[at]! * smoothStep(below, 0.15, 0.05))
    whole += hat[at]!
    if (Math.abs(aside) < 0.35 && below < 0) {
      covered += hat[at]!
      free += hair[at]!
    }
    if (Math.abs(aside) < 0.5) above += hat[at]!
    if (aside < -0.6) left += hat[at]!
    if (aside > 0.6) right += hat[at]!
  }
  const area = face.size * face.size
  // Beside a head stand others in dark coats; a hat is on it.
  if (whole < area * 0.3 || above < Math.max(area * 0.06, whole * 0.2)) return null
  // Headphones, flowers and bows leave most of the hair free.
  if (covered < free) return null
  // Of a brim before a dark wall one side can be lost.
  const hasBrim = Math.min(left, right) > area * 0.012 || Math.max(left, right) > area * 0.05
  const colour = colourIn(picture, hat)!
  return { mask: merged(hat, brimOf(study, face, parts, colour)), colour, hasBrim }
}

/** Beside the face a brim hangs lower than the rest of its hat. */
function brimOf({ picture, person }: Study, face: FaceStudy, { hair, allSkin }: SeenParts, colour: Colour): Values {
  const top = face.at(place.top)
  const { red, green, blue } = picture
  return person.map((value, at) => {
    const [dx, dy] = [(at % picture.width) - top.x, Math.floor(at / picture.width) - top.y]
    const aside = Math.abs(dx * face.right.x + dy * face.right.y) / face.size
    const below = (dx * face.down.x + dy * face.down.y) / face.size
    if (aside < 0.5 || aside > 1.2 || below < 0.25 || below > 1.15) return 0
    const away = Math.hypot(red[at]! - colour[0], green[at]! - colour[1], blue[at]! - colour[2])
    return smoothStep(value - hair[at]! - allSkin[at]!, 0.5, 0.8) * smoothStep(away, 0.16, 0.1)
  })
}

/** How much hair runs in one direction wherever one looks closely: 0.9 is smooth, 0.4 is curly, 0 is no hair at all. */
export function straightnessOf(
  { picture: { width, height }, light }: Study,
  { size }: FaceStudy,
  hair: Values,
): number {
  const fine = blurred(light, width, height, size * 0.006)
  const [across, along, both] = [0, 1, 2].map(() => new Float32Array(light.length)) as [Values, Values, Values]
  for (let at = width; at < light.length - width; at++) {
    if (hair[at]! < 0.9) continue
    const shade = fine[at]! + 0.04
    const [x, y] = [(fine[at + 1]! - fine[at - 1]!) / shade, (fine[at + width]! - fine[at - width]!) / shade]
    across[at] = x * x
    along[at] = y * y
    both[at] = x * y
  }
  const [xx, yy, xy] = [across, along, both].map((values) => blurred(values, width, height, size * 0.035)) as [
    Values,
    Values,
    Values,
  ]
  let [directed, all] = [0, 1e-6]
  for (let at = 0; at < light.length; at += 7) {
    if (hair[at]! < 0.9) continue
    directed += Math.hypot(xx[at]! - yy[at]!, 2 * xy[at]!)
    all += xx[at]! + yy[at]!
  }
  return directed / all
}

function colourIn(picture: Picture, mask: Values): Colour | null {
  const found: Colour[] = []
  for (let at = 0; at < mask.length; at += 5)
    if (mask[at]! > 0.9) found.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
  return found.length > 10 ? medianOf(found) : null
}
