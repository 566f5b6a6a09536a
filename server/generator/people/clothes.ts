/*
 * Changes what a person in a photo wears, in one of two ways. `recloaked` recolours the pixels
 * under the clothes mask and keeps the light and shade found there. `newOutfit` has a garment
 * rendered and lays it over the photo after `withoutPerson` has filled the person's place with
 * background.
 */
import { appearanceOf } from '@server/generator/faces/appearance'
import { place } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Costume } from '@server/generator/people/costumes'
import { headOf } from '@server/generator/people/head'
import { bust } from '@server/generator/people/portrait'
import { over } from '@server/generator/pixels/blend'
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, clamp, luminanceOf, smooth, statisticsOf } from '@server/generator/pixels/values'

export type Pattern = 'plain' | 'stripes' | 'dots' | 'checks' | 'flowers' | 'leopard' | 'sequins'

/** The clothes in another colour or cloth; folds and shadows stay those of the photo. */
export function recloaked(study: Study, face: FaceStudy, colour: Colour, pattern: Pattern, clothes: Values): Picture {
  const { picture } = study
  const { width, height } = picture
  const light = luminanceOf(picture)
  const { mean } = statisticsOf(light, clothes)
  const broad = blurred(light, width, height, face.size * 0.5)
  const noise = noiseFrom(7)
  // The planes are copied because the loop writes into them through `planes`, while the study
  // keeps its own.
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const planes = planesOf(result)
  // Colours averaging above 0.55 are paired with near-black, darker ones with white, so a pattern
  // shows on either: [0.8, 0.7, 0.6] averages 0.7 and gets the dark partner.
  const second = mixed(colour, (colour[0] + colour[1] + colour[2]) / 3 > 0.55 ? [0.08, 0.08, 0.12] : [1, 1, 1], 0.78)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const share = clothes[at]!
      if (share < 0.01) continue
      // Folds bend the pattern a little.
      const bend = (light[at]! - broad[at]!) * 0.5
      // One pattern unit is a seventh of the face size, so motifs grow with the person: 20 pixels
      // at a size of 140.
      const [u, v] = [(x / face.size) * 7 + bend, (y / face.size) * 7 + bend]
      const tone = mixed(colour, second, patternAt(pattern, u, v, noise))
      // Brightness against the clothes' mean becomes a factor: light 0.5 over mean 0.25 gives
      // about 1.31, light at the mean 0.82. The added 0.04 avoids a division by zero on black
      // clothes.
      const fold = clamp(0.82 * ((light[at]! + 0.04) / (mean + 0.04)) ** 0.75, 0.1, 1.7)
      const spark = pattern === 'sequins' ? smooth(0.78, 0.95, noise(u * 6, v * 6)) * 0.75 * fold : 0
      for (let index = 0; index < 3; index++)
        planes[index]![at]! += (clamp(tone[index]! * fold + spark) - planes[index]![at]!) * share
    }
  }
  return result
}

/**
 * Answers the share of the second colour at a point. Where `smooth` gets its larger edge first,
 * the share rises as the distance falls, which fills the inside of a shape.
 */
function patternAt(pattern: Pattern, u: number, v: number, noise: (x: number, y: number) => number): number {
  const part = (value: number) => value - Math.floor(value) - 0.5
  switch (pattern) {
    case 'plain':
      return 0
    case 'stripes':
      return smooth(0.02, -0.02, Math.abs(part(v * 0.75)) - 0.2)
    case 'dots':
      return smooth(0.04, -0.04, Math.sqrt(part(u + (Math.floor(v) % 2) * 0.5) ** 2 + part(v) ** 2) - 0.2)
    case 'checks':
      return (Math.abs(part(u * 0.6)) < 0.2 ? 0.42 : 0) + (Math.abs(part(v * 0.6)) < 0.2 ? 0.42 : 0)
    case 'flowers': {
      const [p, q] = [part(u * 0.8 + (Math.floor(v * 0.8) % 2) * 0.5), part(v * 0.8)]
      return smooth(0.05, -0.03, Math.sqrt(p * p + q * q) - 0.2 - 0.09 * Math.cos(Math.atan2(q, p) * 5))
    }
    case 'leopard': {
      const spot = noise(u * 1.7 + noise(u * 3, v * 3), v * 1.7)
      // Only noise between 0.56 and 0.78 is coloured, which leaves rings around the peaks.
      return smooth(0.56, 0.62, spot) * smooth(0.78, 0.72, spot)
    }
    case 'sequins':
      return 0.12 * noise(u * 6, v * 6)
  }
}

/**
 * A whole new garment, modelled and lit like the photo. It only fits portraits: on a picture of the whole body the old
 * clothes would show beside it, so it answers `null` there.
 */
export async function newOutfit(
  study: Study,
  face: FaceStudy,
  costume: Costume,
  colour: Colour,
  contentFolder: string,
): Promise<Picture | null> {
  const { picture } = study
  const { width, height } = picture
  const chin = face.at(place.chin)
  const below = (height - chin.y) / face.size
  // Too little room below the chin answers `null` as well: a chin at 960 of 1000 rows with size
  // 200 gives 0.2.
  if (below > 3.4 || below < 0.25) return null
  const parts = await appearanceOf(study, face, contentFolder)
  const head = headOf(study, face, parts, face.size)
  const lightness = statisticsOf(study.light, parts.skin).mean
  // Skin of mean lightness 0.56 leaves both lights unscaled, 0.28 halves them; the clamp limits
  // how far they follow the photo.
  const gain = clamp(lightness / 0.56, 0.5, 1.2)
  const body = await bust(
    head,
    costume,
    colour,
    parts.skinColour,
    { key: [1.12 * gain, 1.05 * gain, 0.96 * gain], fill: [0.5 * gain, 0.54 * gain, 0.62 * gain] },
    width,
    height,
    chin,
    { shoulders: 1.12 },
  )
  return over(withoutPerson(study), body)
}

/** The background goes on behind the person, softly: only a little of it shows beside the new shoulders. */
function withoutPerson({ picture, person }: Study): Picture {
  const { width, height } = picture
  const spread = Math.max(width, height) * 0.05
  const free = person.map((value) => (value > 0.03 ? 0 : 1))
  const weight = blurred(free, width, height, spread)
  const fill = (plane: Float32Array) => {
    // Blurring the values times `free` and dividing by the blurred `free` averages background
    // pixels alone.
    const soft = blurred(
      plane.map((value, at) => value * free[at]!),
      width,
      height,
      spread,
    )
    const far = blurred(
      plane.map((value, at) => value * free[at]!),
      width,
      height,
      spread * 5,
    )
    const farWeight = blurred(free, width, height, spread * 5)
    return plane.map((value, at) => {
      // Deep inside the person the narrow blur finds hardly any background, so below a weight of
      // 0.08 the one five times wider takes over.
      const near = smooth(0.01, 0.08, weight[at]!)
      const behind =
        (soft[at]! / Math.max(0.01, weight[at]!)) * near + (far[at]! / Math.max(0.002, farWeight[at]!)) * (1 - near)
      return value + (behind - value) * smooth(0.02, 0.3, person[at]!)
    })
  }
  return { ...picture, red: fill(picture.red), green: fill(picture.green), blue: fill(picture.blue) }
}
