import type { KnownPerson, PlacedPerson } from '@server/generator/faces/knownPerson'
import { bodyPartsIn } from '@server/generator/models/bodyParts'
import { brightness } from '@server/generator/pixels/colour'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { guided, luminanceOf, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/seen'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Two photos of one person differ by as much: smaller steps are left to the light. */
const leastStep = 0.27
/** Skin that gets darker than this share is that of a face in a shadow. */
const darkest = 0.5

/**
 * A dark face keeps its own colour, so neck, ears, arms and hands of a fair head that gets it take that on: in the photo, and
 * in what was looked at closely, by `close`. A fair face takes on the colour of a dark head, which stays as it is: lightened
 * skin looks like chalk. Among others, where nobody can tell whose arms and hands these are, every face does.
 */
export async function inSkinOf(
  taken: KnownPerson,
  { person: wearer, box, isAlone }: PlacedPerson,
  photo: Picture,
): Promise<{ photo: Picture; close: (picture: Picture) => Picture }> {
  const [own, there] = [(await taken.colours()).skin, (await wearer.colours()).skin]
  const lighter = Math.max(darkest, brightness(own) / brightness(there))
  if (Math.log(lighter) > -leastStep || !isAlone || (await isColourless(taken)) || (await isColourless(wearer)))
    return { photo, close: (picture) => picture }
  const { allSkin, skinColour } = await wearer.parts()
  // Black and white stay: a curve that bends between them leaves gleams and shades natural.
  const seen = clamp(brightness(skinColour), 0.05, 0.95)
  const wanted = clamp(seen * lighter, 0.04, 0.82)
  const bend = (wanted * (1 - seen)) / (seen * (1 - wanted))
  // Darker skin is no greyer.
  const [red, green, blue] = own.map((value, channel) => value / there[channel]! / lighter) as [number, number, number]
  const hues = [Math.max(1, red), green, Math.min(1, blue)]
  const toned = (picture: Picture, skin: Values): Picture => {
    const light = luminanceOf(picture)
    const result = copyOf(picture)
    for (const [channel, plane] of planesOf(result).entries())
      for (let at = 0; at < plane.length; at++)
        if (skin[at]! > 0.03)
          plane[at] = clamp(plane[at]! * mix(1, (hues[channel]! * bend) / (1 + light[at]! * (bend - 1)), skin[at]!))
    return result
  }
  return { photo: toned(photo, await skinIn(photo, wearer, allSkin, box)), close: (picture) => toned(picture, allSkin) }
}

/** A photo without colours says little about them. */
async function isColourless(person: KnownPerson): Promise<boolean> {
  const { skinColour } = await person.parts()
  return Math.max(...skinColour) - Math.min(...skinColour) < 0.04
}

/** All skin of one person in the photo: finely where they were looked at closely, in `close`, and roughly beyond that. */
async function skinIn(photo: Picture, { study }: KnownPerson, fine: Values, close: Box): Promise<Values> {
  const { width, height } = study.picture
  const resizedTo = width > close.width ? reducedValues : stretchedValues
  const near = resizedTo(fine, width, height, close.width, close.height)
  const result = await roughSkinIn(photo)
  const fade = close.height * 0.06
  const [right, bottom] = [close.x + close.width, close.y + close.height]
  for (let y = close.y, from = 0; y < bottom; y++) {
    for (let x = close.x; x < right; x++, from++) {
      const rim = Math.min(
        close.x > 0 ? x - close.x : fade,
        right < photo.width ? right - x : fade,
        bottom < photo.height ? bottom - y : fade,
      )
      const at = y * photo.width + x
      result[at] = mix(result[at]!, near[from]!, smoothStep(rim, 0, fade))
    }
  }
  return result
}

/** All skin down to the feet, as finely as one look at the whole photo shows it. */
async function roughSkinIn(photo: Picture): Promise<Values> {
  const { width, height } = photo
  const scale = Math.min(1, 800 / Math.max(width, height))
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const { body } = await bodyPartsIn(photo, { x: 0, y: 0, width, height }, w, h)
  const light = reducedValues(luminanceOf(photo), width, height, w, h)
  const edged = guided(body, light, w, h, 4, 0.03).map((value) => smoothStep(value, 0.15, 0.85))
  return scale < 1 ? stretchedValues(edged, w, h, width, height) : edged
}
