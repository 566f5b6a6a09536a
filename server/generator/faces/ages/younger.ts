import type { Ageing } from '@server/generator/faces/ages/ages'
import { dyed } from '@server/generator/faces/dye'
import { pull, reshaped, swell, together } from '@server/generator/faces/reshape'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { type Colour, copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { spot } from '@server/generator/pixels/shapes'
import { blurred, guided, statisticsOf } from '@server/generator/pixels/values'
import { type Warp, warped } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** `young` from 0 to 1: how far back the way goes. */
export function younger(sitter: Ageing, young: number): Picture {
  return warped(youngHair(sitter, youngSkin(sitter, young), young), youngShape(sitter.study, sitter.face, young))
}

/** Folds and spots go, pores stay: only what is between the two in size is evened out. */
export function youngSkin(
  { study, face, parts, beard }: Pick<Ageing, 'study' | 'face' | 'parts' | 'beard'>,
  young: number,
): Picture {
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  const pores = blurred(light, width, height, size * 0.0035)
  const even = guided(light, light, width, height, Math.max(2, size * 0.04), 0.06)
  const hairs = beard ? blurred(beard.hairs, width, height, size * 0.015) : null
  const result = copyOf(picture)
  // Colour is evened more than light.
  const tints = planesOf(picture).map((plane) =>
    blurred(
      plane.map((value, at) => (value / (light[at]! + 0.02)) * parts.allSkin[at]!),
      width,
      height,
      size * 0.03,
    ),
  )
  const cover = blurred(parts.allSkin, width, height, size * 0.03)
  const cheeks = new Float32Array(light.length)
  for (const index of [50, 280]) {
    const soft = spot(width, height, face.from(index, index === 50 ? 0.07 : -0.07, 0.06), size * 0.13, size * 0.1)
    for (let at = 0; at < cheeks.length; at++) cheeks[at]! += soft[at]!
  }
  const fineSpread = statisticsOf(
    light.map((value, at) => value - pores[at]!),
    parts.skin,
  ).spread
  for (let at = 0; at < light.length; at++) {
    const share = parts.allSkin[at]! * (1 - (hairs ? smoothStep(hairs[at]!, 0.08, 0.4) : 0))
    if (share > 0.004) {
      const fold = pores[at]! - even[at]!
      const fine = light[at]! - pores[at]!
      // Thin deep lines are no pores.
      const pore = fineSpread * 1.6 * Math.tanh(fine / (fineSpread * 1.6))
      const value = even[at]! + fold * (fold < 0 ? 0.25 : 0.5) + pore * 0.85
      const gain = mix(1, (value + 0.01) / (light[at]! + 0.01), share * young) * (1 + 0.035 * young * share)
      for (const [index, plane] of planesOf(result).entries()) {
        const tint = tints[index]![at]! / Math.max(0.05, cover[at]!)
        const calm = mix(
          plane[at]!,
          tint * (light[at]! + 0.02),
          share * young * 0.55 * smoothStep(cover[at]!, 0.5, 0.9),
        )
        const rose = cheeks[at]! * parts.skin[at]! * young * [0.016, -0.014, -0.006][index]!
        plane[at] = clamp(calm * gain * (1 + rose))
      }
    }
    const lip = parts.lips[at]! * (1 - parts.mouth[at]!) * young
    const eye = parts.eyes[at]! * young * smoothStep(light[at]!, 0.3, 0.6)
    result.red[at] = clamp(result.red[at]! * (1 + lip * 0.06 + eye * 0.06))
    result.green[at] = clamp(result.green[at]! * (1 - lip * 0.05 + eye * 0.07))
    result.blue[at] = clamp(result.blue[at]! * (1 - lip * 0.02 + eye * 0.1))
  }
  return result
}

/** Grey hair gets the colour of the brows back; other hair only a little more of its own. */
function youngHair(sitter: Ageing, picture: Picture, young: number): Picture {
  const { study, parts, age } = sitter
  const [r, g, b] = parts.hairColour
  const light = 0.3 * r + 0.59 * g + 0.11 * b
  const grey =
    smoothStep((Math.max(r, g, b) - Math.min(r, g, b)) / (light + 0.05), 0.16, 0.06) * smoothStep(light, 0.28, 0.42)
  // Ash blond looks the same, but not on somebody of 25.
  if (grey > 0.3 && age > 42)
    return withYoungBeard(
      sitter,
      dyed(sitter, picture, () => youngTone, young),
      young,
    )
  const result = copyOf(picture)
  for (let at = 0; at < parts.hair.length; at++) {
    const share = parts.hair[at]! * young
    if (share < 0.004) continue
    const plain = study.light[at]!
    for (const plane of planesOf(result))
      plane[at] = clamp(plain + (plane[at]! - plain) * (1 + 0.08 * share) + 0.02 * share * plain)
  }
  return result
}

const youngTone: Colour = [0.27, 0.19, 0.14]

/** A beard lives on the gaps between its hairs: they stay as they are, and all of it gets the new tone. */
function withYoungBeard({ study: { light }, face, mask: { beard } }: Ageing, picture: Picture, young: number): Picture {
  if (!beard) return picture
  const even = blurred(light, picture.width, picture.height, face.size * 0.02)
  const usual = statisticsOf(even, beard).mean + 0.01
  for (let at = 0; at < light.length; at++) {
    if (beard[at]! < 0.01) continue
    const lit = clamp((even[at]! / usual) ** 0.7, 0.45, 1.15)
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = clamp(
        mix(plane[at]!, youngTone[index]! * 0.8 * lit + (light[at]! - even[at]!) * 1.15, beard[at]! * young * 0.85),
      )
  }
  return picture
}

/** Fuller cheeks and lips, a short firm jaw, open eyes. */
function youngShape({ picture }: Study, face: FaceStudy, young: number): Warp {
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    return [
      pull(face, of(150, 379), 0.12, -side * 0.022 * young, -0.026 * young),
      pull(face, of(172, 397), 0.1, -side * 0.014 * young, -0.012 * young),
      pull(face, of(205, 425), 0.12, side * 0.016 * young, -0.014 * young),
      pull(face, of(61, 291), 0.05, 0, -0.008 * young),
      pull(face, of(129, 358), 0.05, -side * 0.01 * young, 0),
      swell(face, of(159, 386), 0.12, 0.08, 1 + 0.045 * young, 1 + 0.075 * young),
    ]
  })
  return reshaped(
    face,
    picture.width,
    picture.height,
    together(
      ...sides,
      swell(face, 13, 0.16, 0.07, 1, 1 + 0.13 * young),
      pull(face, 152, 0.14, 0, -0.02 * young),
      pull(face, 4, 0.07, 0, -0.012 * young),
    ),
  )
}
