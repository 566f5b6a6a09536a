import type { Appearance } from '@server/generator/faces/appearance'
import type { Study } from '@server/generator/faces/study'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Skin as everybody sees it in the photo. What it is in white light can only be guessed, and a guess that is far from the
 * photo is the first thing that friends miss. Without `hasHair` nothing supports a guess.
 */
export function asShown(
  guessed: Colour,
  { light }: Pick<Study, 'light'>,
  { skin, skinColour, hairColour }: Pick<Appearance, 'skin' | 'skinColour' | 'hairColour'>,
  hasHair: boolean,
): Colour {
  const places = light.filter((_, at) => at % 3 === 0 && skin[at]! > 0.9).sort()
  if (places.length < 60) return guessed
  const [middle, high] = [0.5, 0.75].map((share) => places[Math.floor(places.length * share)]!) as [number, number]
  // Half a face can lie in deep shade.
  const seen = high > middle * 1.5 ? high * 0.85 : mix(middle, high, 0.35)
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
