import { lipsIn } from '@server/generator/characters/colours'
import type { Appearance } from '@server/generator/faces/appearance'
import type { Study } from '@server/generator/faces/study'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/**
 * Skin as everybody sees it in the photo. What it is in white light can only be guessed, and a guess that is far from the
 * photo is the first thing that friends miss. Without `hasHair` nothing supports a guess.
 */
export function asShown(
  guessed: Colour,
  { picture: { width }, light }: Pick<Study, 'picture' | 'light'>,
  { skin, skinColour, hairColour }: Pick<Appearance, 'skin' | 'skinColour' | 'hairColour'>,
  hasHair: boolean,
): Colour {
  const places = light.filter((_, at) => at % 3 === 0 && skin[at]! > 0.9).sort()
  if (places.length < 60) return guessed
  const [middle, high] = [0.5, 0.75].map((share) => places[Math.floor(places.length * share)]!) as [number, number]
  // Half a face can lie in deep shade.
  const evenly = mix(mix(middle, high, 0.35), high * 0.85, smoothStep(high / middle, 1.25, 1.5))
  // Light from the side shows a tone on one half of the face only.
  const [less, more] = halves(light, skin, width)
  const seen = mix(evenly, Math.max(evenly, more * 0.97), 0.7 * smoothStep(more / less, 1.35, 1.7))
  // Hair that is nearly as light as the skin is fair, and so is the skin, however dim the place.
  const fair = hasHair ? smoothStep(brightness(hairColour) / (brightness(skinColour) + 0.01), 0.62, 0.78) : 0
  const level = clamp(Math.max(seen * 1.04, 0.7 * fair), 0.3, 0.8)
  const shown = scaled(skinColour, level / Math.max(0.05, brightness(skinColour)))
  const guess = brightness(guessed)
  // Dark skin shines, and looks lighter than it is. Else cameras light faces well: only in dim places a lighter guess counts.
  const trust =
    guess < level
      ? mix(0.38, 0.6, smoothStep(guess, 0.54, 0.7))
      : hasHair
        ? mix(0.9, 0.65, smoothStep(level, 0.47, 0.33))
        : 0.9
  return mixed(guessed, shown, trust)
}

/** The usual light on the darker and on the brighter half of the skin. */
function halves(light: Values, skin: Values, width: number): [less: number, more: number] {
  const places: number[] = []
  for (let at = 0; at < light.length; at += 3) if (skin[at]! > 0.9) places.push(at)
  const middle = sumOf(places.map((at) => at % width)) / places.length
  const medians = [true, false].map((isLeft) => {
    const half = places.filter((at) => at % width < middle === isLeft).map((at) => light[at]!)
    return half.sort((one, other) => one - other)[half.length >> 1] ?? 1
  })
  return [Math.min(...medians), Math.max(...medians)]
}

/**
 * Who is fair in white light is not as dark as a dim or warm photo shows them, unless that is far darker. Tanned skin gives
 * back less blue: there the photo is nearer to the truth.
 */
export function outOfDimLight(shown: Colour, guessed: Colour, seen: Colour): Colour {
  const [own, guess] = [brightness(shown), brightness(guessed)]
  const pale = smoothStep(seen[2] / (seen[1] + 0.01), 0.7, 0.78)
  const fair = smoothStep(guess, 0.7, 0.8) * smoothStep(own, 0.42, 0.52)
  const level = mix(own, Math.max(own, guess), mix(0.3, 0.8, pale) * fair)
  // Between a fair guess and a dark photo the middle is the smallest mistake.
  return scaled(shown, mix(level, Math.max(level, 0.66), smoothStep(fair, 0.3, 0.55)) / Math.max(0.05, own))
}

/** Where one part of a face lies in deep shade, nobody is darker than both the lit part and the guess for white light. */
export function besideShade(
  tone: Colour,
  guessed: Colour,
  { light }: Pick<Study, 'light'>,
  { skin, face }: Pick<Appearance, 'skin' | 'face'>,
): Colour {
  const places = light.filter((_, at) => skin[at]! > 0.9 && face[at]! > 0.9).sort()
  if (places.length < 60) return tone
  const [shade, lit] = [0.25, 0.85].map((share) => places[Math.floor(places.length * share)]!) as [number, number]
  const own = brightness(tone)
  const least = Math.min(brightness(guessed), lit)
  return scaled(tone, mix(1, Math.max(1, least / (own + 0.01)), smoothStep(lit / (shade + 0.01), 1.45, 1.65)))
}

/** How light skin is, from what lies around it: a weight for each sign, measured on photos of people of all tones. */
const signs = { guess: 0.551, neck: 0.199, teeth: 0.338, lips: 0.183, middle: -0.12, bright: 0.141, always: 0.475 }
/** Between usual skin and teeth that nobody sees. */
const usualTeeth = -0.33

/**
 * The same tone, weighed against what tells more than the face alone: the neck, the teeth, how red the lips are beside the
 * skin, and how bright the place is.
 */
export function besideOthers(
  tone: Colour,
  { picture, light }: Pick<Study, 'picture' | 'light'>,
  looks: Pick<Appearance, 'face' | 'allSkin' | 'skinColour' | 'lips' | 'mouth'>,
): Colour {
  const { skinColour, allSkin, face } = looks
  // Without colours lips say nothing.
  if (Math.max(...skinColour) - Math.min(...skinColour) < 0.03) return tone
  const logOf = (value: number) => Math.log(value + 0.02)
  const amongst = (isIn: (at: number) => boolean, share: number, step: number, least = 50) => {
    const seen = light.filter((_, at) => at % step === 0 && isIn(at)).sort()
    return seen.length > least ? seen[Math.floor(seen.length * share)]! : null
  }
  const [own, skin] = [brightness(tone), brightness(skinColour)]
  const white = amongst((at) => looks.mouth[at]! > 0.9, 0.85, 1, 60) ?? 0
  const lips = lipsIn(picture, looks.lips, looks.mouth) ?? skinColour
  const redness = ([red, green]: Colour) => logOf(red) - logOf(green)
  const rosy = redness(lips) - redness(skinColour)
  const around = amongst(() => true, 0.5, 61)!
  const level =
    signs.always +
    signs.guess * own +
    signs.neck * logOf(amongst((at) => allSkin[at]! > 0.9 && face[at]! < 0.1, 0.25, 3) ?? skin) +
    signs.teeth * (white > skin * 1.05 ? logOf(skin) - logOf(white) : usualTeeth) +
    signs.lips * Math.min(0.4, rosy) +
    signs.middle * logOf(around) +
    signs.bright * logOf(amongst(() => true, 0.75, 61)!)
  // Fair people in the shade are hurt as much as dark ones in hard light: without more signs neither gets far from the photo.
  const weighed = clamp(clamp(level, own - 0.06, own + 0.15), 0.26, 0.8)
  // Only on the darkest skin lips are less red than what is around them, but a dark room takes the red from all lips.
  const darkest = smoothStep(rosy, -0.04, -0.1) * smoothStep(skin, 0.64, 0.54) * smoothStep(around, 0.24, 0.3)
  return scaled(tone, mix(weighed, Math.min(weighed, 0.38), darkest) / Math.max(0.05, own))
}
