import { dyed, type Hair, hairOf } from '@server/generator/faces/dye'
import { hasFringeLikeSkin, middleOfForehead } from '@server/generator/faces/fringe'
import { softOn } from '@server/generator/faces/hairMask'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { hangingHair, isUnderHat, noHaircut } from '@server/generator/hair/haircuts'
import { blended } from '@server/generator/pixels/blend'
import { brightness, mixed } from '@server/generator/pixels/colour'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { combine, statisticsOf } from '@server/generator/pixels/values'
import { GenerationError } from '@server/jobs/generator'
import { smoothStep } from '@/platform/numbers'

/** Hair gets at most so many times as light: beyond that no strand of it is left. */
const mostLightened = 12
/** Below this it shows none that could get lighter, and so much of the hair may lie there. */
const crushed = { light: 0.05, share: 0.85, colour: 0.3 }

/** Beside a face that is turned farther than this, the shade under a hat looks like hair. */
const mostTurned = 0.3
/** Seen from the side, cropped hair shows the skin of the temple, and no border between the two. */
const fromSide = { turned: 0.75, leastHanging: 0.1 }

/** Ear pads of so much, in squares of the face's size, hang on a band that nobody can tell from the hair below it. */
const leastPads = 0.1

async function wearsHeadphones(person: KnownPerson): Promise<boolean> {
  const { centre, right, down, size } = person.face
  const { width } = person.study.picture
  const { things } = await person.parts()
  const pads = things.reduce((sum, value, at) => {
    const [x, y] = [(at % width) - centre.x, Math.floor(at / width) - centre.y]
    const across = Math.abs(x * right.x + y * right.y) / size
    const below = (x * down.x + y * down.y) / size
    return value > 0.5 && across > 0.45 && across < 0.9 && Math.abs(below) < 0.4 ? sum + 1 : sum
  }, 0)
  return pads > leastPads * size ** 2
}

/** Why nobody can tell the hair in the photo from what lies on or beside it; `null` when it can be dyed. */
export async function hiddenHair(person: KnownPerson): Promise<GenerationError | null> {
  const turned = Math.abs(person.turn)
  const isHidden =
    (turned > mostTurned && (await person.headWear()).hat) ||
    (turned > fromSide.turned && (await hangingHair(person)) < fromSide.leastHanging) ||
    (await isUnderHat(person)) ||
    (await wearsHeadphones(person)) ||
    hasFringeLikeSkin(person.study, person.face, await person.looseParts())
  return isHidden ? noHaircut('hidden') : null
}

/**
 * A fringe through which most of the skin is seen, in squares of the face's size: pale tips cannot be told from that skin,
 * and dark ones would stay below pale hair. A forehead with less shade than `least` has no fringe.
 */
const thinFringe = { thin: 0.017, least: 0.01 }

async function hasThinFringe(person: KnownPerson): Promise<boolean> {
  const { study, face } = person
  const forehead = middleOfForehead(study, face)
  const countOn = (hair: Values, least: number, most: number) =>
    hair.reduce((sum, value, at) => (value > least && value < most && forehead[at]! > 0.5 ? sum + 1 : sum), 0) /
    face.size ** 2
  const usual = statisticsOf(study.light, (await person.looseParts()).skin).mean
  if (countOn(study.light, -1, 0.7 * usual) < thinFringe.least) return false
  return countOn((await person.hairOnHead()).share, 0.15, 0.75) > thinFringe.thin
}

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
  const mean = sum / all
  if (dark > all * crushed.share || wanted * 0.9 > mean * mostLightened) return false
  return wanted < 2 * mean || !(await hasThinFringe(person))
}

/** Hair in another colour, its `ends` perhaps in a second one. The beard keeps its own: whoever dyes the hair rarely means it. */
export async function withHair(person: KnownPerson, colour: Colour, ends?: Colour): Promise<Picture> {
  const hidden = await hiddenHair(person)
  if (hidden) throw hidden
  if (!(await takesColour(person, colour)))
    throw new GenerationError(422, 'dark_hair', 'The hair in this photo is too dark for such a light colour.')
  const hair = await hairOf(person)
  const { picture } = hair.study
  const { centre, down, size } = hair.face
  const [dye, endDye] = [naturalDye(colour), ends && naturalDye(ends)]
  const below = (at: number) =>
    (((at % picture.width) - centre.x) * down.x + (Math.floor(at / picture.width) - centre.y) * down.y) / size
  const coloured = dyed(
    hair,
    picture,
    endDye ? (at) => mixed(dye, endDye, smoothStep(below(at), -0.1, 0.75)) : () => dye,
  )
  return (await hasThinFringe(person)) ? coloured : blended(coloured, picture, bareSkin(hair))
}

/** Skin that lies in the shade of long hair looks like some of it, but none grows so far from the rest. */
function bareSkin({ study: { picture }, parts, mask, face }: Hair): Values {
  const near = softOn(picture.width, picture.height, face.size)(mask.hair, 0.035)
  return combine(parts.allSkin, near, (skin, hair) => skin * smoothStep(hair, 0.2, 0.02))
}

const copper: Colour = [0.52, 0.285, 0.18]

/** The blackest hair still shines, and red hair is the colour of copper: a pure red is only ever a wig. */
function naturalDye(colour: Colour): Colour {
  const [red, green, blue] = colour
  const pureRed = smoothStep(red - Math.max(green, blue), 0.35, 0.5) * smoothStep(green / (red + 0.01), 0.45, 0.3)
  const light = 0.299 * red + 0.587 * green + 0.114 * blue
  return mixed(mixed(colour, copper, pureRed), [0.3, 0.29, 0.29], 0.12 * smoothStep(light, 0.2, 0.05))
}
