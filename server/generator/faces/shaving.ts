import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { type Colour, copyOf, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import { blurred, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Skin of the same face, in its own light and with its own pores, takes the place of the beard. */
export function shaved(study: Study, face: FaceStudy, parts: SeenParts, seed: number, own: OwnBeard): Picture {
  const { picture } = study
  const { width, height } = picture
  const { size } = face
  const { box, planes } = own.skin
  const hairs = merged(own.hairs, own.mask)
  const around = blurred(hairs, width, height, size * 0.065)
  const whole = smoothStep(own.cover, 0.06, 0.16)
  const soft = blurred(
    around.map((value, at) => {
      // A throat is often dark without a hair on it.
      const found = mix(smoothStep(value, 0.2, 0.45), smoothStep(value, 0.03, 0.13), parts.facial[at]!)
      return Math.max(found, own.front[at]! * whole) * smoothStep(own.zone[at]!, 0.05, 0.5)
    }),
    width,
    height,
    size * 0.008,
  )
  const shape = chinShade(face, parts, width, height)
  const pores = poresOf(study, face, parts, hairs, seed)
  const noise = noiseFrom(seed)
  const dense = blurred(hairs, width, height, size * 0.02)
  const sum = ([red, green, blue]: Colour) => red + green + blue
  const shadow = shadowOn(study, own, size)
  const isWhite = sum(own.colour) > sum(parts.skinColour) * 0.85
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries()) {
    const broad = blurred(plane, width, height, size * 0.03)
    for (let row = 0, from = 0; row < box.height; row++) {
      for (let column = 0; column < box.width; column++, from++) {
        const [x, y] = [box.x + column, box.y + row]
        const at = y * width + x
        const share = soft[at]! * (1 - smoothStep(parts.lips[at]!, 0.35, 0.9))
        if (share < 0.004) continue
        const cloudy = (layered(noise, (x / size) * 14, (y / size) * 14, 3) - 0.5) * 0.05
        const skin = planes[channel]![from]! * (1 + shape[at]! + cloudy) * shadow[from]!
        // Between single hairs the skin's own folds and spots are seen; no dark hair leaves a shadow when it goes.
        const kept = 0.4 * smoothStep(dense[at]!, 0.4, 0.05)
        const beside = isWhite ? skin : Math.max(skin, broad[at]!)
        const even = mix(beside, skin, smoothStep(dense[at]!, 0.2, 0.5))
        const bare = even * (1 + pores(x, y) * (1 - kept)) + (plane[at]! - broad[at]!) * kept
        plane[at] = clamp(plane[at]! + (bare - plane[at]!) * share)
      }
    }
  }
  return result
}

/**
 * A beard that is far darker on one side lies in a shadow there, and so will the skin: as a share of the light that the
 * bare skin has without it.
 */
function shadowOn({ light, picture }: Study, { hairs, front, skin: { box, planes } }: OwnBeard, size: number): Values {
  const { width, height } = picture
  const even = (values: Values) => blurred(values, width, height, size * 0.07)
  const [cover, sum] = [even(hairs), even(product(light, hairs))]
  const own = sum.map((value, at) => value / (cover[at]! + 1e-3))
  const usual = statisticsOf(own, product(front, hairs)).mean + 0.01
  const bare = planes[1]
  const isFront = cutValues(front, width, height, box.x, box.y, box.width, box.height)
  const usualBare = statisticsOf(bare, isFront).mean + 0.01
  return bare.map((value, from) => {
    const at = (box.y + Math.floor(from / box.width)) * width + box.x + (from % box.width)
    // Thick hair is darker than thin one in the same light.
    const left = clamp(own[at]! / usual / 0.6, 0.15, 1) ** 0.8
    return mix(1, clamp(left / Math.min(1, value / usualBare), 0.25, 1), smoothStep(cover[at]!, 0.05, 0.3))
  })
}

/** What a chin's form does to its light: a shade below the lip, a gleam on the chin, and the throat in its shadow. */
function chinShade(face: FaceStudy, parts: SeenParts, width: number, height: number): Values {
  const { size } = face
  const lean = Math.atan2(face.right.y, face.right.x)
  const fold = spot(width, height, face.from(17, 0, 0.04), size * 0.1, size * 0.022, lean)
  const gleam = spot(width, height, face.from(152, 0, -0.085), size * 0.075, size * 0.045, lean)
  const groove = spot(width, height, face.from(0, 0, -0.035), size * 0.013, size * 0.035, lean)
  const throat = blurred(parts.face, width, height, size * 0.02)
  const chin = face.at(152)
  const below = (at: number) => ((at % width) - chin.x) * face.down.x + (Math.floor(at / width) - chin.y) * face.down.y
  return fold.map(
    (value, at) =>
      gleam[at]! * 0.06 -
      value * 0.13 -
      groove[at]! * 0.05 -
      0.24 * smoothStep(throat[at]!, 0.6, 0.1) * smoothStep(below(at) / size, -0.12, 0),
  )
}

/** Bare places of most faces: cheeks, temples, forehead. */
const barePlaces = [50, 280, 117, 346, 123, 352, 151, 108, 337, 69, 299]

/** The person's own pores and freckles: pieces of bare skin, laid side by side without a seam. */
function poresOf(
  { light, picture }: Study,
  face: FaceStudy,
  parts: SeenParts,
  hairs: Values,
  seed: number,
): (x: number, y: number) => number {
  const { width, height } = picture
  const { size } = face
  const cell = Math.max(4, size * 0.085)
  const even = blurred(light, width, height, size * 0.02)
  const free = blurred(
    parts.skin.map((value, at) => value * (1 - hairs[at]!)),
    width,
    height,
    cell * 0.6,
  )
  const placeOf = ({ x, y }: { x: number; y: number }) =>
    Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))
  const bare = barePlaces
    .map((index) => face.at(index))
    .sort((one, other) => free[placeOf(other)]! - free[placeOf(one)]!)
    .filter((place, index) => index < 2 || free[placeOf(place)]! > 0.9)
  // The middle one tells how rough this skin is; a wrinkle or a single hair is rougher.
  const roughness = bare.map((place) => {
    let sum = 0
    for (let step = 0; step < 400; step++) {
      const at = placeOf({ x: place.x + ((step % 20) / 20 - 0.5) * cell, y: place.y + (step / 400 - 0.5) * cell })
      sum += Math.abs(light[at]! / (even[at]! + 0.01) - 1) / 400
    }
    return sum
  })
  const most = 1.8 * roughness.sort((one, other) => one - other)[roughness.length >> 1]!
  const noise = noiseFrom(seed + 3)
  return (x, y) => {
    const [column, row] = [Math.floor(x / cell), Math.floor(y / cell)]
    const [u, v] = [smoothStep(x / cell - column, 0.2, 0.8), smoothStep(y / cell - row, 0.2, 0.8)]
    let [sum, squares] = [0, 0]
    for (const [right, down] of corners) {
      const weight = (right ? u : 1 - u) * (down ? v : 1 - v)
      if (!weight) continue
      const [i, j] = [column + right, row + down]
      const place = bare[Math.floor(noise(i * 7.31, j * 5.17) * 997) % bare.length]!
      const at = placeOf({ x: place.x + x - i * cell, y: place.y + y - j * cell })
      sum += weight * clamp(light[at]! / (even[at]! + 0.01) - 1, -most, most)
      squares += weight * weight
    }
    return sum / Math.sqrt(squares)
  }
}

const corners = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const
