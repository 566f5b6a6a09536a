import type { Ageing } from '@server/generator/faces/ages/ages'
import { withColourBack } from '@server/generator/faces/ages/colourBack'
import { oldForm, placesOf } from '@server/generator/faces/ages/form'
import { bothWarps, withLips, wornOn } from '@server/generator/faces/ages/sinking'
import { poresOf } from '@server/generator/faces/pores'
import { pull, reshaped, swell, together } from '@server/generator/faces/reshape'
import { shaved } from '@server/generator/faces/shaving'
import { warpedBeforePlace } from '@server/generator/faces/steadyPlace'
import { type FaceStudy, halfSeen, turnOf } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { tintOf } from '@server/generator/pixels/colour'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spot } from '@server/generator/pixels/shapes'
import { blurred, guided, luminanceOf, merged, statisticsOf } from '@server/generator/pixels/values'
import { readSoft, type Warp } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export function younger(grown: Ageing, years: number): Picture {
  // How far back the way goes, from 0 to 1.
  const young = clamp(0.75 + (grown.age - years) / 40) * mix(1, 0.7, smoothStep(years, 35, 55))
  const sitter = years < bearded ? withThinBeard(grown) : grown
  // What is left of a beard gives the skin below it its grain.
  const skin = youngSkin({ ...sitter, beard: grown.beard }, young)
  const picture = youngHair(sitter, skin, young, years)
  return warpedBeforePlace(sitter.study, sitter.face, picture, youngShape(sitter, young))
}

/** Whoever is younger than this has no full beard yet. */
const bearded = 24

/** Nothing tells an age as much as a beard: a young one is thin, and stubble is hardly there yet. */
function withThinBeard(sitter: Ageing): Ageing {
  const { study, face, parts, beard, mask } = sitter
  if (!beard) return sitter
  const bare = shaved(study, face, parts, seed, beard)
  // Whole new skin would lack the grain of the photo, and on a far cheek its edge.
  const kept = smoothStep(Math.max(beard.cover, Math.abs(turnOf(face))), 0.15, 0.4)
  // Below a thick one no skin is known.
  const gone = mix(0.92, 0.82, kept) * smoothStep(beard.cover, 0.75, 0.55) * smoothStep(beard.below, 0.3, 0.15)
  // Of that only the stubble on the cheeks goes.
  const thick = blurred(merged(beard.hairs, beard.mask), study.picture.width, study.picture.height, face.size * 0.025)
  const picture = blended(
    study.picture,
    bare,
    study.person.map(
      (value, at) => value * Math.max(gone, 0.9 * (1 - beard.front[at]!) * smoothStep(thick[at]!, 0.25, 0.05)),
    ),
  )
  const thinned = { ...study, picture, light: luminanceOf(picture) }
  return { ...sitter, study: thinned, beard: null, mask: { ...mask, beard: null } }
}

/** The same pores at every try. */
const seed = 7

/** So much of its light skin keeps at least. */
const leastGain = 0.82

/** Folds and spots go, pores stay: only what is between the two in size is evened out. */
export function youngSkin(
  { study, face, parts, beard }: Pick<Ageing, 'study' | 'face' | 'parts' | 'beard'>,
  young: number,
): Picture {
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  // In a small photo its grain is larger than any pore, and skin without it would be wax.
  const pores = blurred(light, width, height, Math.max(1.1, size * 0.0035))
  const even = guided(light, light, width, height, Math.max(2, size * 0.04), 0.06)
  // Lines beside the eyes can look like hairs of the beard.
  const nose = face.at(2)
  const isBelow = (at: number) =>
    ((at % width) - nose.x) * face.down.x + (Math.floor(at / width) - nose.y) * face.down.y > -0.12 * size
  const grown = beard?.hairs.map((value, at) => (isBelow(at) ? Math.max(value, beard.mask[at]!) : 0))
  // A dark end of a fold, alone on the cheek, is none either.
  const around = grown && blurred(grown, width, height, size * 0.05)
  const hairs =
    around &&
    blurred(grown, width, height, size * 0.015).map(
      (value, at) => value * Math.max(beard!.front[at]!, smoothStep(around[at]!, 0.12, 0.35)),
    )
  const folds = foldsOf(face, width, height)
  const worn = blurred(parts.things, width, height, size * 0.006).map((value) => smoothStep(value, 0.1, 0.4))
  const skinAround = (spread: number): Values => {
    const lit = blurred(
      light.map((value, at) => value * parts.skin[at]!),
      width,
      height,
      size * spread,
    )
    const cover = blurred(parts.skin, width, height, size * spread)
    // Where none is near, on a far cheek, each place is its own measure: anything else would darken it.
    return lit.map((sum, at) => (sum + 0.05 * light[at]!) / (cover[at]! + 0.05))
  }
  const [close, wide] = [skinAround(0.018), skinAround(0.06)]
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
  const usual = tintOf(parts.skinColour)
  const cheeks = new Float32Array(light.length)
  for (const index of [50, 280]) {
    const soft = spot(width, height, face.from(index, index === 50 ? 0.07 : -0.07, 0.06), size * 0.13, size * 0.1)
    for (let at = 0; at < cheeks.length; at++) cheeks[at]! += soft[at]!
  }
  // Where a smile draws rays beside the eyes.
  const rays = new Float32Array(light.length)
  for (const [index, side] of [
    [33, -1],
    [263, 1],
  ] as const) {
    const soft = spot(width, height, face.from(index, side * 0.075, 0.02), size * 0.08, size * 0.1)
    for (let at = 0; at < rays.length; at++) rays[at] = Math.max(rays[at]!, soft[at]!)
  }
  const fineSpread = statisticsOf(
    light.map((value, at) => value - pores[at]!),
    parts.skin,
  ).spread
  const { glasses } = wornOn(parts, face, width, height)
  const lashes = blurred(parts.eyes, width, height, size * 0.014)
  const grain = poresOf(light, parts.skin, face, width, height, seed)
  for (let at = 0; at < light.length; at++) {
    // What is far darker than the skin around it is the frame of glasses, or a lash; elsewhere it is a deep line.
    const isDark = smoothStep(light[at]! / (close[at]! + 0.01), 0.45, 0.27)
    const isSkin = (1 - isDark * Math.max(glasses, smoothStep(lashes[at]!, 0.06, 0.25))) * (1 - worn[at]!)
    const share = parts.allSkin[at]! * isSkin * (1 - (hairs ? smoothStep(hairs[at]!, 0.08, 0.4) : 0))
    if (share > 0.004) {
      // Below the eyes and beside the nose whole valleys fill up, and what is left beside them is smooth.
      const calm = mix(mix(even[at]!, close[at]!, folds[at]! * 0.8), wide[at]!, 0.85 * rays[at]!)
      const filled = Math.max(0, Math.min(wide[at]!, calm * 1.5) - calm) * folds[at]! * 0.65
      const fold = (pores[at]! - calm) * mix(1, 0.15, folds[at]!)
      const fine = light[at]! - pores[at]!
      // Thin deep lines are no pores.
      const most = fineSpread * mix(1.6, fine < 0 ? 0.5 : 1, folds[at]!)
      const pore = most * Math.tanh(fine / most) * (1 - 0.4 * rays[at]!)
      const clear = calm + filled + fold * (fold < 0 ? 0.2 : 0.5) * (1 - 0.8 * rays[at]!) + pore * 0.85
      const value = clear * (1 + 0.5 * grain(at % width, Math.floor(at / width)))
      // Dark hair beside it must not run over a cheek.
      const evened = Math.max(leastGain, (value + 0.01) / (light[at]! + 0.01))
      // What is bright already would burn out.
      const gain = mix(1, evened, share * young) * (1 + 0.035 * young * share * smoothStep(light[at]!, 0.85, 0.55))
      for (const [index, plane] of planesOf(result).entries()) {
        // Blood that shows through in patches goes as well.
        const tint = mix(tints[index]![at]! / Math.max(0.05, cover[at]!), usual[index]!, 0.35)
        const clean = mix(
          plane[at]!,
          tint * (light[at]! + 0.02),
          // What gets much lighter would show the red of its shade; what shines is white, not yellow.
          share *
            young *
            clamp(0.55 + (gain - 1) * 2) *
            smoothStep(cover[at]!, 0.5, 0.9) *
            smoothStep(light[at]! / (wide[at]! + 0.01), 1.3, 1.05),
        )
        const rose = cheeks[at]! * parts.skin[at]! * young * [0.01, -0.015, -0.01][index]!
        plane[at] = clamp(clean * gain * (1 + rose))
      }
    }
    const lip = parts.lips[at]! * (1 - parts.mouth[at]!) * young
    const eye = parts.eyes[at]! * young * smoothStep(light[at]!, 0.3, 0.6)
    result.red[at] = clamp(result.red[at]! * (1 + lip * 0.03 + eye * 0.06))
    result.green[at] = clamp(result.green[at]! * (1 - lip * 0.035 + eye * 0.07))
    result.blue[at] = clamp(result.blue[at]! * (1 - lip * 0.02 + eye * 0.1))
  }
  return result
}

/** Where the years leave bags, folds and lines, from 0 to 1. */
function foldsOf(face: FaceStudy, width: number, height: number): Values {
  const [places, form] = [placesOf(face.landmarks, width, height, face.size * 0.015), oldForm()]
  const on = (values: Values, at: number) =>
    Math.abs(readSoft(values, form.width, form.height, places.x[at]!, places.y[at]!))
  const deep = places.inside.map((inside, at) =>
    inside < 0.01
      ? 0
      : inside * Math.max(smoothStep(on(form.flesh, at), 0.001, 0.005), smoothStep(on(form.lines, at), 0, 0.0003)),
  )
  return blurred(deep, width, height, face.size * 0.035).map((value) => smoothStep(value, 0.03, 0.35))
}

/** From this age on hair that is white today was white already. */
const white = 55

/** Grey hair gets its colour back; other hair only a little more of its own. */
function youngHair(sitter: Ageing, picture: Picture, young: number, years: number): Picture {
  const { study, parts, age } = sitter
  const [r, g, b] = parts.hairColour
  const light = 0.3 * r + 0.59 * g + 0.11 * b
  const grey =
    smoothStep((Math.max(r, g, b) - Math.min(r, g, b)) / (light + 0.05), 0.16, 0.06) * smoothStep(light, 0.28, 0.42)
  // Ash blond looks the same, but not on somebody of 25.
  if (grey > 0.3 && age > 42)
    return years < white ? withColourBack(sitter, picture, smoothStep(young, 0.7, 1)) : picture
  const result = copyOf(picture)
  for (let at = 0; at < parts.hair.length; at++) {
    const share = parts.hair[at]! * young
    if (share < 0.004) continue
    const plain = study.light[at]!
    for (const plane of planesOf(result))
      plane[at] = clamp(plain + (plane[at]! - plain) * (1 + 0.08 * share) + 0.02 * share * plain)
  }
  return withoutSilver(sitter, result, young)
}

/** The first white hairs of a beard get the colour of the others. */
function withoutSilver({ study: { light }, face, beard }: Ageing, picture: Picture, young: number): Picture {
  if (!beard) return picture
  const even = blurred(light, picture.width, picture.height, face.size * 0.012)
  const tint = tintOf(beard.colour)
  for (let at = 0; at < light.length; at++) {
    const share = beard.mask[at]! * beard.zone[at]! * young * smoothStep(light[at]! / (even[at]! + 0.01), 1, 1.25)
    if (share < 0.01) continue
    const plain = mix(light[at]!, even[at]!, 0.75)
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = mix(plane[at]!, plain * tint[index]!, share * 0.8)
  }
  return picture
}

/** Fuller cheeks and lips, a short firm jaw, open eyes below high brows, and a man's hair comes down to where it was. */
function youngShape({ study: { picture }, face, parts, isMan }: Ageing, young: number): Warp {
  const { width, height } = picture
  const worn = wornOn(parts, face, width, height)
  const hairline = isMan ? young * (1 - worn.hat) : 0
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    // A cheek that turns away is narrow already: drawn in, it would show a second edge.
    const full = young * halfSeen(face, side)
    const open = full * (1 - worn.glasses)
    return [
      pull(face, of(150, 379), 0.12, -side * 0.045 * full, -0.045 * full),
      pull(face, of(172, 397), 0.1, -side * 0.03 * full, -0.03 * full),
      pull(face, of(205, 425), 0.12, side * 0.03 * full, -0.04 * full),
      pull(face, of(129, 358), 0.05, -side * 0.024 * full, 0),
      pull(face, of(105, 334), 0.1, 0, -0.035 * open),
      pull(face, of(67, 297), 0.1, 0, 0.09 * hairline),
      swell(face, of(159, 386), 0.12, 0.08, 1 + 0.12 * open, 1 + 0.2 * open),
    ]
  })
  const broad = reshaped(
    face,
    width,
    height,
    together(...sides, pull(face, 152, 0.14, 0, -0.024 * young), pull(face, 4, 0.07, 0, -0.014 * young)),
  )
  return bothWarps(broad, withLips(face, width, height, -0.2 * young))
}
