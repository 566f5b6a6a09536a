import { dyed, hairOf } from '@server/generator/faces/dye'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { brightness, mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { GenerationError } from '@server/jobs/generator'
import { smoothStep } from '@/platform/numbers'

/** Hair gets at most so many times as light: beyond that no strand of it is left. */
const mostLightened = 12
/** Below this it shows none that could get lighter, and so much of the hair may lie there. */
const crushed = { light: 0.05, share: 0.9, colour: 0.45 }

/** Whether the hair in the photo can have such a light colour; any can get a deep one. */
export async function takesColour(person: KnownPerson, colour: Colour): Promise<boolean> {
  const wanted = brightness(colour)
  if (wanted < crushed.colour) return true
  const { hair } = await person.looseParts()
  const { light } = person.study
  let [all, dark, sum] = [1e-6, 0, 0]
  for (let at = 0; at < hair.length; at++) {
    if (hair[at]! < 0.9) continue
    all++
    sum += light[at]!
    if (light[at]! < crushed.light) dark++
  }
  return dark <= all * crushed.share && wanted * 0.9 <= (sum / all) * mostLightened
}

/** Hair in another colour, its `ends` perhaps in a second one. The beard keeps its own: whoever dyes the hair rarely means it. */
export async function withHair(person: KnownPerson, colour: Colour, ends?: Colour): Promise<Picture> {
  if (!(await takesColour(person, colour)))
    throw new GenerationError(422, 'dark_hair', 'The hair in this photo is too dark for such a light colour.')
  const hair = await hairOf(person)
  const { picture } = hair.study
  const { centre, down, size } = hair.face
  const [dye, endDye] = [naturalDye(colour), ends && naturalDye(ends)]
  const below = (at: number) =>
    (((at % picture.width) - centre.x) * down.x + (Math.floor(at / picture.width) - centre.y) * down.y) / size
  return dyed(hair, picture, endDye ? (at) => mixed(dye, endDye, smoothStep(below(at), -0.1, 0.75)) : () => dye)
}

const copper: Colour = [0.58, 0.27, 0.13]

/** The blackest hair still shines, and red hair is the colour of copper: a pure red is only ever a wig. */
function naturalDye(colour: Colour): Colour {
  const [red, green, blue] = colour
  const pureRed = smoothStep(red - Math.max(green, blue), 0.35, 0.5) * smoothStep(green / (red + 0.01), 0.45, 0.3)
  const light = 0.299 * red + 0.587 * green + 0.114 * blue
  return mixed(mixed(colour, copper, pureRed), [0.3, 0.29, 0.29], 0.12 * smoothStep(light, 0.2, 0.05))
}
