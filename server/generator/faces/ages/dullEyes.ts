import type { Ageing } from '@server/generator/faces/ages/ages'
import { tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf } from '@server/generator/pixels/picture'
import { blurred, combine, merged, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** What the years leave of white teeth. */
const ivory: Colour = [0.95, 0.91, 0.82]

/** Lashes get thin, eyes lose their glare, and lips come near to the skin's own colour. */
export function withDullEyes(
  { study: { light }, face: { size }, parts }: Ageing,
  picture: Picture,
  old: number,
): Picture {
  const ring = blurred(parts.eyes, picture.width, picture.height, size * 0.02)
  // A painted rim reaches a little over its lips.
  const lips = blurred(parts.lips, picture.width, picture.height, size * 0.008).map((value) =>
    smoothStep(value, 0.12, 0.6),
  )
  const inner = blurred(merged(parts.lips, parts.mouth), picture.width, picture.height, size * 0.014)
  const skinLight = statisticsOf(light, parts.skin).mean
  const bareLips = combine(parts.lips, parts.mouth, (value, inside) => value * (1 - inside))
  const lipLight = statisticsOf(light, bareLips).mean
  // All of them at once: their folds and the line between them stay.
  const paler = mix(lipLight, Math.max(lipLight, 0.78 * skinLight), clamp(0.2 * old))
  const lipIn = (own: number) => Math.min(paler * (own / (lipLight + 0.01)) ** 0.65, Math.max(own, 0.88 * skinLight))
  const tint = tintOf(parts.skinColour)
  // Lips in the colour of the skin alone would be orange.
  const rose = tintOf([tint[0] * 1.06, tint[1] * 0.95, tint[2] * 1.06])
  // Behind dark glasses an eye is only guessed.
  const eyes = combine(parts.eyes, parts.things, (value, worn) => value * (1 - worn))
  for (let at = 0; at < light.length; at++) {
    const lash =
      smoothStep(ring[at]!, 0.04, 0.3) *
      (1 - parts.eyes[at]!) *
      (1 - parts.things[at]!) *
      smoothStep(light[at]! / skinLight, 0.5, 0.15) *
      old *
      0.75
    const eye = eyes[at]! * old * 0.22
    // Lips get narrow as their rim fades.
    const rim = smoothStep(inner[at]!, 0.98, 0.65)
    const lip = lips[at]! * (1 - parts.mouth[at]!) * clamp(old * mix(0.6, 1, rim))
    // Teeth that are yellow already would turn green.
    const white = smoothStep(picture.blue[at]! / (light[at]! + 0.02), 0.72, 0.95)
    const tooth = parts.mouth[at]! * smoothStep(light[at]! / skinLight, 0.55, 0.9) * white * clamp(old * 0.7)
    if (lash + eye + lip + tooth < 0.01) continue
    const [dull, pale] = [mix(light[at]!, 0.42 * skinLight + 0.08, 0.2), lipIn(light[at]!)]
    for (const [index, plane] of planesOf(picture).entries()) {
      plane[at] = mix(plane[at]!, tint[index]! * skinLight * 0.62, lash)
      plane[at] = mix(plane[at]!, dull * [1.03, 1, 0.93][index]!, eye)
      plane[at] = plane[at]! * mix(1, ivory[index]!, tooth)
      plane[at] = mix(plane[at]!, mix(plane[at]! / (light[at]! + 0.01), rose[index]!, 0.4) * pale, lip)
    }
  }
  return picture
}
