import type { OwnBeard } from '@server/generator/faces/ownBeard'
import { poresOf } from '@server/generator/faces/pores'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { brightness } from '@server/generator/pixels/colour'
import { type Colour, copyOf, cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { spot } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged, product, statisticsOf } from '@server/generator/pixels/values'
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
      const found = mix(smoothStep(value, 0.08, 0.28), smoothStep(value, 0.03, 0.13), parts.facial[at]!)
      return Math.max(found, own.front[at]! * whole) * smoothStep(own.zone[at]!, 0.05, 0.5)
    }),
    width,
    height,
    size * 0.008,
  )
  const shape = chinShade(face, parts, width, height)
  const bareSkin = combine(parts.skin, hairs, (value, hair) => value * (1 - hair))
  const pores = poresOf(study.light, bareSkin, face, width, height, seed)
  const noise = noiseFrom(seed)
  const dense = blurred(hairs, width, height, size * 0.02)
  const sum = ([red, green, blue]: Colour) => red + green + blue
  const shadow = shadowOn(study, own, size)
  const throat = throatOf(picture, face, parts, around)
  const near = blurred(study.light, width, height, size * 0.03)
  const bareLight = planes[0].map((red, from) => brightness([red, planes[1][from]!, planes[2][from]!]) + 0.01)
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
        const onFace = planes[channel]![from]! * (1 + shape[at]! + cloudy) * shadow[from]!
        // On a neck the shadow of a lamp lies at the side; right below the chin all beards are dark.
        const away = Math.abs((x - face.chin.x) * face.right.x + (y - face.chin.y) * face.right.y) / size
        const onNeck = throat.planes[channel]![at]! * (1 + cloudy) * mix(1, shadow[from]!, smoothStep(away, 0.15, 0.4))
        const skin = mix(onFace, onNeck, throat.share[at]!)
        // Between single hairs the skin's own folds and spots are seen; no dark hair leaves a shadow when it goes.
        const kept = 0.4 * smoothStep(dense[at]!, 0.4, 0.05)
        // Lighter, but with the skin's own colour: blond hair is yellow.
        const own = bareLight[from]! * ((skin + 0.005) / (planes[channel]![from]! + 0.005))
        const beside = isWhite ? skin : skin * Math.max(1, near[at]! / own)
        const even = mix(beside, skin, smoothStep(dense[at]!, 0.2, 0.5))
        const bare = even * (1 + pores(x, y) * (1 - kept)) + (plane[at]! - broad[at]!) * kept
        plane[at] = clamp(plane[at]! + (bare - plane[at]!) * share)
      }
    }
  }
  return withoutStrays(result, parts, hairs, size)
}

/** Single hairs that stand out from a jaw, before whatever lies behind it. */
function withoutStrays(picture: Picture, parts: SeenParts, hairs: Values, size: number): Picture {
  const { width, height } = picture
  const even = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const behind = parts.allSkin.map(
    (skin, at) => (1 - skin) * (1 - parts.hair[at]!) * (1 - parts.clothes[at]!) * (1 - parts.facial[at]!),
  )
  const near = even(hairs, 0.04).map((value, at) => smoothStep(value, 0.01, 0.06) * smoothStep(behind[at]!, 0.2, 0.5))
  const known = combine(behind, near, (value, beside) => (value > 0.95 ? 1 - beside : 0))
  const weight = even(known, 0.06)
  const around = planesOf(picture).map((plane) =>
    even(product(plane, known), 0.06).map((value, at) => value / (weight[at]! + 1e-4)),
  )
  const lightBehind = luminanceOf({ ...picture, red: around[0]!, green: around[1]!, blue: around[2]! })
  const share = luminanceOf(picture).map(
    (value, at) => near[at]! * smoothStep(weight[at]!, 0.01, 0.05) * smoothStep(lightBehind[at]! - value, 0.02, 0.08),
  )
  const result = copyOf(picture)
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0; at < plane.length; at++)
      if (share[at]) plane[at] = mix(plane[at]!, around[channel]![at]!, share[at]!)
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

/** Looks at the bare neck around each place, the farthest first, in shares of the face. */
const neckLooks = [0.35, 0.16, 0.07]

/** How much of each colour the shade below a chin takes: on skin shades are warm. */
const chinShadow = [0.3, 0.42, 0.48]

/** Below the chin the skin of the neck goes on up to the jaw, which throws its shade there; `share` tells where. */
function throatOf(
  picture: Picture,
  { size, chin, down }: FaceStudy,
  parts: SeenParts,
  beard: Values,
): { planes: Values[]; share: Values } {
  const { width, height } = picture
  const even = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const [edge, near, shade] = [0.015, 0.06, 0.11].map((spread) => even(parts.face, spread)) as [Values, Values, Values]
  const below = (at: number) => (((at % width) - chin.x) * down.x + (Math.floor(at / width) - chin.y) * down.y) / size
  const known = parts.allSkin.map(
    (value, at) =>
      smoothStep(value, 0.8, 1) *
      smoothStep(near[at]!, 0.1, 0.01) *
      smoothStep(beard[at]!, 0.05, 0.01) *
      smoothStep(below(at), -0.1, 0),
  )
  const weights = neckLooks.map((spread) => even(known, spread))
  const planes = planesOf(picture).map((plane) => {
    const bare = product(plane, known)
    return neckLooks.reduce((far, spread, index) => {
      const weight = weights[index]!
      return even(bare, spread).map((value, at) =>
        mix(far[at]!, value / (weight[at]! + 1e-4), index ? smoothStep(weight[at]!, 0.03, 0.4) : 1),
      )
    }, plane)
  })
  const share = edge.map((value, at) => (1 - value) * smoothStep(weights[0]![at]!, 0.01, 0.05))
  return {
    planes: planes.map((plane, channel) => plane.map((value, at) => value * (1 - chinShadow[channel]! * shade[at]!))),
    share,
  }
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
