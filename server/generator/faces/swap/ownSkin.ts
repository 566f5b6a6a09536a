import { nose, nostrils } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf, belowOf, eyeRegion, skinOf } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { blended } from '@server/generator/pixels/blend'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The folds of a smile lie within, and what it does to nose and cheeks. */
const aroundMouth = [129, 205, 207, 212, 202, 200, 422, 432, 427, 425, 358, 6]

/** So much of the forms between its features comes from the new face; folds of a laugh that was not there come as a whole. */
const [newForms, newFolds] = [0.55, 0.85]
/** Finer than the first is skin, broader than the second is light, in shares of the face. */
const [finest, broadest] = [0.01, 0.07]
/** No fold and no edge of a shadow that comes along is deeper, as a logarithm. */
const deepest = 0.3

/**
 * Skin that was there is real in all its pores and gleams: between the new features it stays, moved to where they want it.
 * `laid` is the new face and `own` the old one in the same places. The more `unlike` their smiles are, from 0 to 1, the more of
 * its lower half gives way to the plain skin of `calm`.
 */
export function onOwnSkin(picture: Picture, laid: Head, own: Head, calm: Picture, unlike: number): Picture {
  const { width, height } = picture
  const { face } = laid
  const even = (values: Values, spread: number) => blurred(values, width, height, face.size * spread)
  const area = areaOf(face, width, height)
  const mouth = combine(area(aroundMouth, 1.35, 0.05), area(nose, 1.1, 0.03), (value, other) => value * (1 - other))
  // A shadow beside the bridge of a nose comes from the eye, which is gone.
  const below = belowOf(face, 1, width)
  const bridge = area(nose, 1.15, 0.03).map((value, at) => value && value * smoothStep(-below(at), 0.05, 0.19))
  // Old brows and lids lie beside the new ones.
  const gone = merged(
    eyeRegion(face, width, height),
    bridge,
    mouth.map((value) => value * unlike),
  )
  const skin = skinOf(face, width, height).map(
    (value, at) =>
      value *
      (1 - Math.max(own.covered[at]!, own.beard[at]! * (1 - gone[at]!))) *
      (1 - Math.max(laid.glasses[at]!, laid.beard[at]!)),
  )
  const kept = even(skin, 0.02).map((value) => smoothStep(value, 0.5, 1))
  const old = blended(inLightBeside(own.picture, calm, face, skin), calm, gone)
  const seen = combine(kept, laid.covered, (value, hides) => value * (1 - hides))
  const [near, far] = [even(seen, finest), even(seen, broadest)]
  const formsOf = (one: Picture) => {
    const known = luminanceOf(one).map((value, at) => Math.log(value + 0.02) * seen[at]!)
    const broad = even(known, broadest)
    return even(known, finest).map((value, at) => value / (near[at]! + 1e-3) - broad[at]! / (far[at]! + 1e-3))
  }
  const [here, there] = [formsOf(picture), formsOf(old)]
  const gain = seen.map((value, at) => {
    const form = deepest * Math.tanh((here[at]! - there[at]!) / deepest)
    return Math.exp(form * value * mix(newForms, newFolds, gone[at]!))
  })
  const shaped = mapPlanes(old, (plane) => combine(plane, gain, (value, share) => clamp(value * share)))
  return blended(picture, shaped, kept)
}

/** How much lighter, darker or redder than the plain skin there a nose may be, as logarithms. */
const [mostShade, mostTint] = [0.16, 0.02]

/** A shadow that goes on into what is new would end there by a line, and a red nose would be a patch. */
function inLightBeside(own: Picture, calm: Picture, face: FaceStudy, skin: Values): Picture {
  const { width, height } = own
  // Nostrils stay dark with all around them.
  const hollows = areaOf(face, width, height)(nostrils, 2, 0.025)
  const [shown, plain] = [luminanceOf(own), luminanceOf(calm)]
  const bare = skin.map(
    (value, at) => value * (1 - hollows[at]!) * smoothStep(shown[at]! / (plain[at]! + 0.01), 0.25, 0.4),
  )
  const near = blurred(bare, width, height, face.size * 0.014)
  const even = (values: Values) =>
    blurred(product(values, bare), width, height, face.size * 0.014).map(
      (value, at) => value / (near[at]! + 1e-3) + 0.02,
    )
  const [light, lightThere] = [shown, plain].map(even) as [Values, Values]
  const less = combine(light, lightThere, (value, there) => {
    const shade = Math.log(value / there)
    return mostShade * Math.tanh(shade / mostShade) - shade
  })
  const [red, green, blue] = planesOf(own).map((plane, channel) => {
    const [hue, hueThere] = [even(plane), even(planesOf(calm)[channel]!)]
    return plane.map((value, at) => {
      if (near[at]! < 0.05) return value
      const tint = Math.log((hue[at]! * lightThere[at]!) / (hueThere[at]! * light[at]!))
      const change = less[at]! + mostTint * Math.tanh(tint / mostTint) - tint
      return clamp(value * (1 + (Math.exp(change) - 1) * smoothStep(near[at]!, 0.05, 0.4) * (1 - hollows[at]!)))
    })
  }) as [Values, Values, Values]
  return { width, height, red, green, blue }
}
