import { isFeltHat } from '@server/generator/faces/feltHat'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { ownHair } from '@server/generator/faces/neighbours'
import {
  type FaceParts,
  type FaceStudy,
  isOnHead,
  medianOf,
  outlinesOf,
  type Study,
  type Wearer,
} from '@server/generator/faces/study'
import { bodyPartsIn, lookCloser } from '@server/generator/models/bodyParts'
import { groupIn, personWith } from '@server/generator/models/people'
import { softened } from '@server/generator/models/photos'
import { connected } from '@server/generator/people/connected'
import { type Colour, cropped, cutValues, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, guided, merged, statisticsOf, stretchedValues } from '@server/generator/pixels/values'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/seen'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** The parts of one person as the trained model sees them, hair with every loose end. */
export interface SeenParts extends FaceParts {
  /** Glasses, a hat, headphones. */
  things: Values
  /** Skin and beard of the face, but neither the neck nor a hand before it. */
  facial: Values
}

export interface LooseParts extends SeenParts {
  /** With thin locks that hardly touch this head, some of which can be somebody else's. */
  allHair: Values
}

/** What the model sees of one person, before anybody asks how fine the hair has to be. */
interface PartsLook {
  area: Box
  /** Of `area` alone, as coarse as the model is. */
  hair: Values
  /** Skin and beard, also of neck, ears and hands. */
  flesh: Values
  facial: Values
  clothes: Values
  things: Values
  /** Where others stand near, only what belongs to this person counts. */
  own: Values | null
}

/** The two looks are laid together at this many pixels for a face. */
const seenSize = 160

export async function partsLook(study: Study, face: FaceStudy): Promise<PartsLook> {
  const { picture } = study
  const { width, height } = picture
  const area = boxAround(face, picture, 2.2, 2, 3.6)
  const looks = await twoLooks(picture, face, area)
  const own = await ownShare(study, face)
  const light = cutValues(study.light, width, height, area.x, area.y, area.width, area.height)
  const fine = (values: Values, reach?: number) => laidOut(fitted(values, light, area, face, reach), area, own, picture)
  const hair = withLostHair(study, face, looks, area, light)
  const above = (values: Values) =>
    sumOf(
      values.filter((value, at) => {
        const [x, y] = [
          area.x + (at % area.width) - face.centre.x,
          area.y + Math.floor(at / area.width) - face.centre.y,
        ]
        return value > 0.5 && Math.abs(x) < face.size * 0.5 && y < -0.45 * face.size
      }),
    )
  // Where a hat is seen, hair is hair.
  const isHat = above(hair) > 2 * above(looks.things) && (await isFeltHat(study, face, () => fine(hair)))
  return {
    area,
    own,
    hair: isHat ? new Float32Array(hair.length) : hair,
    flesh: fine(combine(looks.face, looks.body, (one, other) => one + other)),
    clothes: fine(looks.clothes),
    things: isHat ? merged(fine(looks.things, 0.01), fine(hair)) : fine(looks.things, 0.01),
    // A hand before the face is flesh, but not the face's.
    facial: fine(looks.face),
  }
}

/** So much lighter or darker than the hair that was seen, what was lost of it can be. */
const alike = 0.8

/** Black hair in the shade passes for the wall. But what belongs to a head and to no part of it is hair, if it looks like it. */
function withLostHair(study: Study, head: FaceStudy, looks: BodyKinds, area: Box, light: Values): Values {
  const { hair, face, body, clothes, things } = looks
  const { width, height } = study.picture
  const somebody = cutValues(study.person, width, height, area.x, area.y, area.width, area.height)
  const own = statisticsOf(
    light.map((value) => Math.log(value + 0.02)),
    hair,
  )
  return hair.map((value, at) => {
    const [x, y] = [area.x + (at % area.width), area.y + Math.floor(at / area.width)]
    if (somebody[at]! < 0.8 || !isOnHead(head, x, y)) return value
    const lost = somebody[at]! - Math.min(1, value + face[at]! + body[at]! + clothes[at]! + things[at]!)
    const away = Math.abs(Math.log(light[at]! + 0.02) - own.mean)
    return Math.max(value, lost * smoothStep(away, alike + own.spread, alike))
  })
}

/** A coarse mask with the edges that the photo shows. */
const fitted = (values: Values, light: Values, area: Box, { size }: FaceStudy, reach = 0.02): Values =>
  guided(values, light, area.width, area.height, Math.max(2, size * reach), 0.03).map((value) =>
    smoothStep(value, 0.15, 0.85),
  )

function laidOut(values: Values, area: Box, own: Values | null, { width, height }: Picture): Values {
  const whole = new Float32Array(width * height)
  for (let row = 0; row < area.height; row++)
    whole.set(values.subarray(row * area.width, (row + 1) * area.width), (area.y + row) * width + area.x)
  return own ? combine(whole, own, (value, share) => value * share) : whole
}

/** Hair with a plain edge. */
export function partsFrom(study: Study, face: FaceStudy, look: PartsLook): SeenParts {
  const { picture } = study
  const { width, height } = picture
  const { area, own, clothes, things, facial } = look
  const light = cutValues(study.light, width, height, area.x, area.y, area.width, area.height)
  const hair = laidOut(fitted(look.hair, light, area, face), area, own, picture)
  const outlines = outlinesOf(face, width, height)
  return { ...outlines, clothes, things, facial, ...besideHair(picture, face, look, outlines, hair) }
}

/** The same with each loose end of the hair, which takes most of the time: for whoever changes the hair. */
export async function withLooseHair(
  study: Study,
  face: FaceStudy,
  look: PartsLook,
  parts: SeenParts,
): Promise<LooseParts> {
  const { picture } = study
  const { area, own } = look
  const part = cropped(picture, area.x, area.y, area.width, area.height)
  // What is left of a haze around the hair would show as a rim in its new colour.
  const loose = (await softened(part, look.hair, face.size * 0.085)).map((value) => smoothStep(value, 0.08, 0.97))
  // A hat can be as dark as the hair under it: there the plain edge holds.
  const worn = blurred(parts.things, picture.width, picture.height, face.size * 0.06)
  const hair = laidOut(loose, area, own, picture).map((value, at) =>
    mix(value, Math.min(value, parts.hair[at]!), smoothStep(worn[at]!, 0.15, 0.4)),
  )
  const allHair = ownHair(study, face, hair, parts.facial)
  return { ...parts, ...besideHair(picture, face, look, parts, allHair), allHair }
}

/** Somebody whose face the photo leaves out still has hair in it, which hardly touches this head. */
function onHead(hair: Values, { width, height }: Picture, { landmarks, size, centre }: FaceStudy): Values {
  // With the forehead, above which short hair begins.
  const face = filled(width, height, grown(pointsAt(landmarks, oval), 1.3))
  const thick = blurred(merged(hair, face), width, height, size * 0.035).map((value) => smoothStep(value, 0.62, 0.78))
  const own = connected(thick, width, height, centre)
  return blurred(own, width, height, size * 0.06).map((value) => smoothStep(value, 0.02, 0.14))
}

function besideHair(
  picture: Picture,
  head: FaceStudy,
  { flesh, facial, things }: PartsLook,
  { face, eyes, brows, lips }: Pick<FaceParts, 'face' | 'eyes' | 'brows' | 'lips'>,
  allHair: Values,
): Pick<SeenParts, 'skin' | 'allSkin' | 'hair' | 'skinColour' | 'hairColour'> {
  const hair = combine(allHair, onHead(allHair, picture, head), (value, own) => value * own)
  const free = hair.map(
    (value, at) => (1 - value) * (1 - eyes[at]!) * (1 - brows[at]! * 0.9) * (1 - lips[at]!) * (1 - things[at]!),
  )
  const skin = facial.map((value, at) => value * free[at]! * face[at]!)
  return {
    skin,
    allSkin: combine(flesh, free, (value, share) => value * share),
    hair,
    skinColour: colourOf(picture, skin) ?? [0.6, 0.45, 0.38],
    // The brows of a bald head tell what would grow there.
    hairColour: colourOf(picture, hair, head.size ** 2 * 0.02) ?? darkOf(picture, brows),
  }
}

/** A box around a face, in shares of its size, as far as the picture goes. */
export function boxAround(
  { centre, size }: Pick<Wearer, 'centre' | 'size'>,
  picture: Picture,
  beside: number,
  above: number,
  below: number,
): Box {
  const [x, y] = [Math.max(0, Math.floor(centre.x - beside * size)), Math.max(0, Math.floor(centre.y - above * size))]
  return {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(centre.x + beside * size)) - x,
    height: Math.min(picture.height, Math.ceil(centre.y + below * size)) - y,
  }
}

/** One look at the person tells what is what, a second one at the head sees locks and ears. */
async function twoLooks(picture: Picture, face: FaceStudy, area: Box): Promise<BodyKinds> {
  const scale = Math.min(1, seenSize / face.size)
  const [width, height] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)]
  const person = await bodyPartsIn(picture, area, width, height)
  const head = { box: boxAround(face, picture, 1.15, 1.2, 1.2), trust: 0.65, fade: face.size * 0.25 }
  await lookCloser(person, picture, area, scale, head)
  for (const kind of Object.keys(person) as (keyof BodyKinds)[])
    person[kind] = stretchedValues(person[kind], width, height, area.width, area.height)
  return person
}

/** Where others stand near, only what belongs to this person counts. */
async function ownShare(study: Study, face: FaceStudy): Promise<Values | null> {
  const { faces, profiles = [], picture } = study
  const heads = [
    ...faces.filter((other) => other !== face).map(({ centre }) => centre),
    ...profiles.map(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 })),
  ]
  const isNear = ({ x, y }: { x: number; y: number }) =>
    Math.abs(x - face.centre.x) < face.size * 3.2 && Math.abs(y - face.centre.y) < face.size * 4.5
  if (!heads.some(isNear)) return null
  const { people } = await groupIn(picture)
  return personWith(people, face)?.mask ?? null
}

function colourOf(picture: Picture, mask: Values, least = 30): Colour | null {
  const sure: number[] = []
  for (let at = 0; at < mask.length; at++) if (mask[at]! > 0.9) sure.push(at)
  if (sure.length < least) return null
  const step = Math.max(1, Math.floor(sure.length / 4000))
  return medianOf(
    sure
      .filter((_, index) => index % step === 0)
      .map((at): Colour => [picture.red[at]!, picture.green[at]!, picture.blue[at]!]),
  )
}

/** The darker half of what the mask holds: hairs, without the skin between them. */
function darkOf(picture: Picture, mask: Values): Colour {
  const found: Colour[] = []
  for (let at = 0; at < mask.length; at++)
    if (mask[at]! > 0.8) found.push([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
  found.sort((one, other) => one[0] + one[1] + one[2] - other[0] - other[1] - other[2])
  return found.length > 8 ? medianOf(found.slice(0, found.length >> 1)) : [0.25, 0.18, 0.13]
}
