// Clothes with flowers, checks or letters: another colour changes their tones, and the print stays.
import { type Cloth, dressed } from '@server/generator/people/cloth'
import { calmWithin } from '@server/generator/people/folds'
import { colourOf, type Garment } from '@server/generator/people/garment'
import { type Colour, copyOf, cropped, type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

const lightOf = ([red, green, blue]: Colour): number => 0.299 * red + 0.587 * green + 0.114 * blue
const strengthOf = (colour: Colour): number => 1 - Math.min(...colour) / Math.max(...colour, 0.02)

/** In much brighter colours the dark tones of a print turn brown. */
const mostBright = 1.15

/** Clothes in another colour: a print keeps its tones as far as the new colour has some, all else gets new cloth. */
export async function inColour(picture: Picture, garment: Garment, cloth: Cloth): Promise<Picture> {
  const { colour, fabric, pattern } = cloth
  const isBrighter = lightOf(colour) > lightOf(colourOf(picture, garment)) * mostBright
  const isNew = pattern || fabric || isColourless(colour) || isBrighter || !hasTones(picture, garment)
  return isNew ? dressed(picture, garment, cloth) : inNewTones(picture, garment, colour)
}

/** Black and white leave no tones. */
export const isColourless = (colour: Colour): boolean => strengthOf(colour) < 0.3

/** Each part of red, green and blue, whatever the light. */
function shares([red, green, blue]: Colour): Colour {
  const sum = red + green + blue + 0.06
  return [red / sum, green / sum, blue / sum]
}

/** Less of another colour is a shadow or a chain on plain cloth. */
const leastPrint = 0.1

/** Whether it has tones that another colour can take over; plain grey, black and white cloth has none. */
export function hasTones(picture: Picture, garment: Garment): boolean {
  const { area, mask } = garment
  const part = cropped(picture, area.x, area.y, area.width, area.height)
  const { red, green, blue } = part
  const usual = shares(colourOf(picture, garment))
  const other = mask.map((share, at) => {
    const own = shares([red[at]!, green[at]!, blue[at]!])
    return share * smoothStep(Math.hypot(own[0] - usual[0], own[1] - usual[1], own[2] - usual[2]), 0.07, 0.13)
  })
  if (sumOf(other) > sumOf(mask) * leastPrint) return true
  // A print in shades of one colour is seen by its fine changes of light.
  const light = luminanceOf(part)
  const calm = blurred(light, area.width, area.height, garment.wearer.size * 0.04)
  const detail = mask.map((share, at) => (share > 0.97 ? Math.abs(light[at]! - calm[at]!) : 0))
  return sumOf(detail) > sumOf(mask) * 0.06
}

/** Every tone of the cloth in the new colour, as light and as strong as it was: white petals stay white. */
export function inNewTones(picture: Picture, garment: Garment, colour: Colour): Picture {
  const { area, mask } = garment
  const usual = colourOf(picture, garment)
  const strength = strengthOf(usual)
  const wanted = lightOf(colour)
  // A dark dress becomes a light one only in part, or its folds would turn to noise; and in a dim room nothing glows.
  const seen = wanted * garment.exposure ** (1 / 2.2)
  const gain = clamp((seen / Math.max(0.05, lightOf(usual))) ** 0.85, 0.4, 2.2)
  const result = copyOf(picture)
  const planes = planesOf(result)
  const part = planesOf(cropped(picture, area.x, area.y, area.width, area.height))
  // The threads of denim have colour by turns; petals are larger.
  const tinted = calmWithin(
    mask.map((_, at) => strengthOf([part[0][at]!, part[1][at]!, part[2][at]!])),
    mask,
    area.width,
    area.height,
    garment.wearer.size * 0.04,
  )
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.01) continue
    const to = (Math.floor(at / area.width) + area.y) * picture.width + (at % area.width) + area.x
    const own: Colour = [planes[0][to]!, planes[1][to]!, planes[2][to]!]
    // Of grey cloth all is dyed, of coloured cloth only what has colour.
    const dyed = strength < 0.15 ? 1 : smoothStep(tinted[at]! / strength, 0.06, 0.26)
    const light = lightOf(own) * mix(1, gain, dyed)
    const fresh = colour.map((value) => (value * light) / Math.max(0.05, wanted))
    // What can't get any lighter in its colour gets whiter.
    const over = Math.max(0, Math.max(...fresh) - 1)
    for (const [index, plane] of planes.entries()) {
      const tone = mix(light, Math.min(1, fresh[index]! + over * 0.5), dyed)
      plane[to] = mix(own[index]!, clamp(tone), mask[at]!)
    }
  }
  return result
}
