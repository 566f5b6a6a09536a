import { dyed, hairOf } from '@server/generator/faces/dye'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import { smoothStep } from '@/platform/numbers'

/** Hair in another colour, its `ends` perhaps in a second one. The beard keeps its own: whoever dyes the hair rarely means it. */
export async function withHair(person: KnownPerson, colour: Colour, ends?: Colour): Promise<Picture> {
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
