import { facingIn } from '@server/generator/faces/bareSkin'
import { lips, nose as noseOutline } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { areaOf, skinOf } from '@server/generator/faces/swap/areas'
import { type Palette, paletteOf } from '@server/generator/faces/swap/palette'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import {
  blurred,
  combine,
  luminanceOf,
  onCurve,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { mix, smoothStep, sumOf } from '@/platform/numbers'

/** Where two faces lie on each other. */
export interface Meeting {
  /** The new one shows skin. */
  shown: Values
  /** The old one does. */
  there: Values
  /** Beard and frames that the new one brings. */
  hairs: Values
}

/** Skin and the light on it, without marks and lines. */
export interface LitSkin {
  /** How bright it is around each place. */
  level: Values
  /** The colours of all of it. */
  palette: Palette
  /** How the colour around each place differs from those. */
  tints: Values[]
}

/** So wide is a face where its light is measured: light is broad, and a small picture tells it. */
const lightSize = 160

/** A look at the skin around each place, in shares of the face, and how much it counts in the middle of the face. */
type Look = readonly [spread: number, within: number]

/** What the rule leaves of shades on cheeks is mostly that of hair or leaves; a nose keeps its own. */
const lightLooks: readonly (readonly [...Look, onNose: number])[] = [
  [0.4, 1, 0.8],
  [0.2, 0.8, 0.4],
  [0.11, 0.5, 0],
  [0.06, 0, 0],
  [0.03, 0, 0],
]
/** Blush, make-up and coloured lamps stay behind. */
const coloursHere: readonly Look[] = [
  [0.4, 1],
  [0.2, 1],
  [0.1, 1],
  [0.05, 0.4],
  [0.03, 0],
]
/** The other face's cheeks and nose were elsewhere: they colour nothing. */
const coloursThere: readonly Look[] = [
  [0.4, 0.4],
  [0.2, 0],
  [0.1, 0],
  [0.05, 0],
]

/**
 * Measures a new face and the old one that it will lie on, whose features are in the same places; `mask` is where it will be
 * seen. Light follows a rule, so that nothing of the old features comes along; at the edge, where one skin goes over into
 * the other, both agree whatever the rule says.
 */
export function lampsOn(
  picture: Picture,
  old: Picture,
  face: FaceStudy,
  { shown, there }: Meeting,
  mask: Values,
): [LitSkin, LitSkin] {
  const { width, height } = picture
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const study = faceStudy(face.landmarks.map((value) => value * scale))
  const even = (values: Values, spread: number) => blurred(values, w, h, spread * study.size)

  // Lipstick would colour the skin around it.
  const plain = combine(skinOf(study, w, h), areaOf(study, w, h)(lips, 1.3, 0.02), (skin, lip) => skin * (1 - lip))
  const [own, other] = [product(small(shown), plain), product(small(there), plain)]
  const both = product(own, other)
  // The rims of glasses are no edge.
  const closed = even(small(mask), 0.03).map((value) => smoothStep(value, 0.05, 0.3))
  // On a turned head the nose reaches the edge of the face, but its shades are its own.
  const nose = areaOf(study, w, h)(noseOutline, 1.5, 0.03)
  const edge = even(closed, 0.06).map((value, at) => smoothStep(value, 0.99, 0.8) * (1 - nose[at]!))

  const [light, lightThere] = [small(luminanceOf(picture)), small(luminanceOf(old))]
  const { facing } = facingIn(study, w, h, { x: 0, y: 0, width: w, height: h })
  const [from, to] = [ruleOf(light, own, facing), ruleOf(lightThere, other, facing)]
  const lit = combine(
    light,
    combine(to, from, (one, two) => one / two),
    (value, gain) => value * gain,
  )
  const [known, knownThere] = [product(lit, both), product(lightThere, both)]
  const rest = new Float32Array(w * h).fill(
    (statisticsOf(lightThere, both).mean + 0.005) / (statisticsOf(lit, both).mean + 0.005),
  )
  for (const [spread, onCheeks, onNose] of lightLooks) {
    const [weight, sum, sumThere] = [even(both, spread), even(known, spread), even(knownThere, spread)]
    for (let at = 0; at < rest.length; at++) {
      const trust = smoothStep(weight[at]!, 0.03, 0.4) * mix(mix(onCheeks, onNose, nose[at]!), 1, edge[at]!)
      rest[at] = mix(rest[at]!, (sumThere[at]! + 1e-4) / (sum[at]! + 1e-4), trust)
    }
  }

  // Noses and cheeks are redder than the skin around them, and each face has its own.
  const rim = product(other, edge)
  const coloursOf = (one: Picture, sum: Values, skin: Values, usual: Values, looks: readonly Look[]) => {
    const planes = planesOf(one).map(small)
    const palette = paletteOf(planes, sum, usual)
    const tints = planes.map((plane, channel) => {
      const hues = combine(
        plane,
        sum,
        (value, all) => (value + 0.005) / (all + 0.005) / onCurve(palette[channel]!, all),
      )
      const tint = new Float32Array(w * h).fill(statisticsOf(hues, usual).mean)
      const [known, knownBoth] = [product(hues, skin), product(hues, both)]
      for (const [spread, within] of looks) {
        const [weight, sum] = [even(skin, spread), even(known, spread)]
        const [weightBoth, sumBoth] = [even(both, spread), even(knownBoth, spread)]
        for (let at = 0; at < tint.length; at++) {
          const inner = smoothStep(weight[at]!, 0.03, 0.4) * within * (1 - edge[at]!)
          const outer = smoothStep(weightBoth[at]!, 0.1, 0.6) * edge[at]!
          tint[at] = mix(tint[at]!, sum[at]! / (weight[at]! + 1e-4), inner)
          tint[at] = mix(tint[at]!, sumBoth[at]! / (weightBoth[at]! + 1e-4), outer)
        }
      }
      return large(tint)
    })
    return { palette, tints }
  }
  return [
    { level: large(from), ...coloursOf(picture, light, own, own, coloursHere) },
    {
      level: large(product(to, rest)),
      ...coloursOf(old, lightThere, other, sumOf(rim) > 20 ? rim : other, coloursThere),
    },
  ]
}

/** Light changes with where the skin looks, to the right, up and at the viewer: so many terms tell any lamps. */
const termsOf = (x: number, y: number, z: number) => [1, x, y, z, x * y, x * x - y * y, x * z, y * z]

/** How bright plain skin would be everywhere, by where it looks. Marks and shadows that don't fit the rule count little. */
function ruleOf(light: Values, skin: Values, [right, up, front]: readonly [Values, Values, Values]): Values {
  const usual = statisticsOf(light, skin).mean + 0.01
  const places = Array.from(skin.keys()).filter((at) => skin[at]! > 0.05)
  const all = places.reduce((sum, at) => sum + skin[at]!, 1e-6)
  let shares = [usual, 0, 0, 0, 0, 0, 0, 0]
  const valueAt = (at: number) =>
    termsOf(right[at]!, up[at]!, front[at]!).reduce((sum, term, index) => sum + term * shares[index]!, 0)
  for (let round = 0; round < 4; round++) {
    const rows = shares.map((_, row) =>
      shares.map((_, column) => (row && row === column ? (row < 4 ? 1e-3 : 3e-3) : 0)),
    )
    const sums = shares.map(() => 0)
    for (const at of places) {
      const off = round ? (light[at]! - valueAt(at)) / usual / 0.12 : 0
      const weight = skin[at]! / all / (1 + off * off)
      const terms = termsOf(right[at]!, up[at]!, front[at]!)
      for (const [row, term] of terms.entries()) {
        sums[row]! += weight * term * light[at]!
        for (const [column, other] of terms.entries()) rows[row]![column]! += weight * term * other
      }
    }
    shares = solved(rows, sums)
  }
  return light.map((_, at) => Math.max(valueAt(at), usual * 0.3))
}

/** Gauss; the rows are positive, so no pivot is needed. */
function solved(rows: number[][], sums: number[]): number[] {
  const size = sums.length
  for (let k = 0; k < size; k++) {
    for (let i = k + 1; i < size; i++) {
      const by = rows[i]![k]! / rows[k]![k]!
      for (let j = k; j < size; j++) rows[i]![j]! -= by * rows[k]![j]!
      sums[i]! -= by * sums[k]!
    }
  }
  const result = sums.slice()
  for (let i = size - 1; i >= 0; i--) {
    for (let j = i + 1; j < size; j++) result[i]! -= rows[i]![j]! * result[j]!
    result[i]! /= rows[i]![i]!
  }
  return result
}
