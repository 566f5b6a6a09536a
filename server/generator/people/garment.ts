import { findingsOn } from '@server/generator/faces/knownPerson'
import type { Study, Wearer } from '@server/generator/faces/study'
import { meanColour } from '@server/generator/found'
import { groupIn, personWith } from '@server/generator/models/people'
import { fitted } from '@server/generator/models/photos'
import { withoutBrightThings } from '@server/generator/people/brightThings'
import { shareOfCloth } from '@server/generator/people/edges'
import { exposureOf, lightOn } from '@server/generator/people/folds'
import { lightOnForm, sideOfLight } from '@server/generator/people/form'
import { chestIn, type Meant, shapeOf } from '@server/generator/people/shape'
import { type TappedClothes, tappedClothes } from '@server/generator/people/taps'
import { type Colour, cropped, cutValues, type Picture, type Values } from '@server/generator/pixels/picture'
import { stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'

/*
 * New clothes for people in photos:
 *
 *   const garment = await garmentOf(study, wearer)             // null when the photo shows nothing to dye
 *   const picture = await dressed(study.picture, garment, { colour, pattern: 'checks' })
 */

/** Something that somebody in a photo wears, with all that new cloth has to know of it. Plain data, kept with the photo. */
export interface Garment {
  /** The part of the photo that holds it; all planes have its size. */
  area: Box
  /** How much of each pixel is cloth, also between strands of hair. */
  mask: Values
  /** The logarithm of the light on the cloth, 0 where it is usual. */
  light: Values
  /** The same for the body below, where it turns away: black cloth does not tell. */
  form: Values
  wearer: Wearer
  /** How bright white cloth would be here. */
  exposure: number
}

/** Beside and below the face, in its sizes: for most clothes, for a dress or a coat, and for whoever leans far aside. */
const frames = [
  [2.6, 5.5],
  [4, 8.4],
  [9, 12],
] as const
/**
 * One garment of one person, without other clothes over or under it; `null` when hardly any can be seen. The next job with
 * the same photo finds it still there.
 */
export function garmentOf(study: Study, wearer: Wearer, meant: Meant = {}): Promise<Garment | null> {
  const { x, y } = wearer.centre
  return findingsOn(study.picture, Math.round(x), Math.round(y), meant).get('garment', () =>
    findGarment(study, wearer, meant),
  )
}

async function findGarment(study: Study, wearer: Wearer, meant: Meant): Promise<Garment | null> {
  const { people } = await groupIn(study.picture)
  const person = personWith(people, wearer)
  if (!person) return null
  const found = await garmentOn(study, wearer, person.mask, meant)
  // In a group a black shirt easily passes for a neighbour's: then it is what lies on the chest, whoever has it.
  return found || people.length < 2 ? found : garmentOn(study, wearer, study.person, meant, true)
}

async function garmentOn(
  study: Study,
  wearer: Wearer,
  person: Values,
  meant: Meant,
  isShared = false,
): Promise<Garment | null> {
  for (const frame of frames) {
    const tapped = await tappedClothes(study, wearer, person, frame)
    const shape = isShared ? chestIn(tapped, study, wearer) : shapeOf(tapped, study, wearer, meant)
    if (!shape) return null
    if (frame === frames.at(-1) || !isCut(tapped, shape, study))
      return garmentFrom(study, wearer, person, tapped, shape)
  }
  return null
}

async function garmentFrom(
  study: Study,
  wearer: Wearer,
  person: Values,
  { box, part, width, height, skin, hair }: TappedClothes,
  shape: Uint8Array,
): Promise<Garment> {
  const share = Float32Array.from(shape, (value) => (value ? 0.95 : 0.05))
  const soft = fitted(part, share, width, height)
  const inPart = (values: Values) => stretchedValues(values, width, height, box.width, box.height)
  const own = cutValues(person, study.picture.width, study.picture.height, box.x, box.y, box.width, box.height)
  const around = { person: own, skin: inPart(skin), hair: inPart(hair) }
  const chin = { x: wearer.chin.x - box.x, y: wearer.chin.y - box.y }
  const mask = withoutBrightThings(
    part,
    await shareOfCloth(part, soft, around, { unit: wearer.size, chin }),
    wearer.size,
    chin.x,
  )
  return {
    ...{ area: box, mask, light: lightOn(part, mask, wearer.size) },
    form: lightOnForm(own, box.width, box.height, wearer.size, sideOfLight(study, wearer)),
    wearer: { size: wearer.size, centre: wearer.centre, chin: wearer.chin },
    exposure: exposureOf(study.light, study.person),
  }
}

/** The garment's own colour in the photo. */
export const colourOf = (picture: Picture, { area, mask }: Garment): Colour =>
  meanColour(cropped(picture, area.x, area.y, area.width, area.height), mask)

/** Whether a garment goes on beyond what was looked at. */
function isCut({ box, width, height, unit }: TappedClothes, shape: Uint8Array, { picture }: Study): boolean {
  let cut = 0
  for (let at = 0; at < shape.length; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const isLast =
      (x === 0 && box.x > 0) ||
      (x === width - 1 && box.x + box.width < picture.width) ||
      (y === height - 1 && box.y + box.height < picture.height)
    if (isLast) cut += shape[at]!
  }
  return cut > unit * 0.3
}
