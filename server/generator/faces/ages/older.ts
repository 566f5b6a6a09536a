import type { Ageing } from '@server/generator/faces/ages/ages'
import { foldShade, foldsOf } from '@server/generator/faces/ages/folds'
import { greyed } from '@server/generator/faces/ages/silver'
import { pull, reshaped, swell, together } from '@server/generator/faces/reshape'
import { type FaceStudy, halfSeen } from '@server/generator/faces/study'
import { ageSpots, hollows } from '@server/generator/faces/wrinkles'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, statisticsOf } from '@server/generator/pixels/values'
import { type Warp, warped } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The same lines come on one person at every age. */
const seed = 7

/** Skin, hair and shape grow old together: what only one of them shows looks like make-up or a wig. */
export function older(sitter: Ageing, years: number, keepsShape = false): Picture {
  const { age } = sitter
  // What this face has aged already is not added once more.
  const old = clamp(oldness(years) - 0.45 * oldness(age) * smoothStep(age, 33, 45), 0.12)
  const picture = withDullEyes(sitter, agedSkin(sitter, old), old)
  const aged = greyed(sitter, picture, smoothStep(years, 28, 78))
  return keepsShape ? aged : warped(aged, oldShape(sitter, old))
}

/** From 28 on, and most of it is seen by 65. */
const oldness = (years: number): number => Math.max(0, (years - 28) / 53) ** 0.85

function agedSkin({ study, face, parts, beard, creases }: Ageing, old: number): Picture {
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  const soft = (values: Values, spread: number) => blurred(values, width, height, size * spread)
  const [small, middle, coarse] = [soft(light, 0.003), soft(light, 0.012), soft(light, 0.035)]
  const sure = soft(parts.skin, 0.02)
  const valley = middle.map((value, at) => (value / (coarse[at]! + 0.02) - 1) * smoothStep(sure[at]!, 0.93, 0.995))
  const folds = soft(foldShade(face, width, height, foldsOf(face, old, seed), valley, seed), 0.0055)
  const skinLight = statisticsOf(light, parts.skin).mean
  // Dark skin gets few fine lines: it ages by folds, by sagging and by uneven colour.
  const dark = smoothStep(skinLight, 0.6, 0.35)
  const deep = (0.85 + old ** 1.5) * smoothStep(old, 0.05, 0.3) * (1 - 0.5 * dark)
  // What sags goes on sagging.
  const ripe = 1 + 0.3 * smoothStep(old, 0.78, 1)
  // Even a deep fold is lit from both sides; what gets darker than this is a line, and makes a face stern.
  const deepest = mix(0.4, 0.6, smoothStep(old, 0.7, 1))
  const heights = soft(
    creases.map((value) => value * deep),
    0.0024,
  )
  const around = soft(heights, 0.02)
  const hollow = hollows(face, width, height)
  const hairs = beard && soft(beard.hairs, 0.025)
  const lean = lightFrom(light, parts.skin, face, width)
  const spots = ageSpots(face, width, height, smoothStep(old, 0.45, 1), seed)
  const noise = noiseFrom(seed + 1)
  const result = copyOf(picture)
  for (let at = width; at < light.length - width; at++) {
    const share = parts.allSkin[at]!
    if (share < 0.01) continue
    const bare = hairs ? smoothStep(hairs[at]!, 0.5, 0.08) : 1
    const slope =
      ((heights[at + 1]! - heights[at - 1]!) * lean.x + (heights[at + width]! - heights[at - width]!) * lean.y) *
      0.5 *
      size
    // Light wraps around skin, so steep slopes saturate; a crease shines less than it shades.
    const crease =
      Math.tanh(slope * 1.1) * (slope < 0 ? 0.36 : 0.2 * (1 - 0.6 * dark)) + Math.min(0, heights[at]! - around[at]!) * 9
    const relief = clamp(crease * smoothStep(light[at]!, 1.12, 0.9), -0.5, 0.2)
    const shade =
      (1 + relief * bare) *
      (1 - deepest * Math.tanh((folds[at]! * ripe * (1.65 + 0.75 * dark)) / deepest) * bare) *
      (1 - hollow[at]! * (0.36 + 0.2 * dark) * old * bare)
    // What this skin has of its own, pores, spots, lines, gets deeper.
    const own = (light[at]! - small[at]!) * 0.5 + (small[at]! - middle[at]!) * 0.9 + (middle[at]! - coarse[at]!) * 0.15
    const factor = Math.max(0.2, shade * (1 + (own / (light[at]! + 0.12)) * old))
    const [u, v] = [((at % width) / size) * 22, (Math.floor(at / width) / size) * 22]
    const mottled = (layered(noise, u, v, 4, 0.6) - 0.5) * old * (1 + 0.4 * dark)
    const spot = spots[at]! * parts.skin[at]! * 0.3 * smoothStep(skinLight, 0.25, 0.6) * bare
    const aged = (plane: Values, tint: number, power: number, blotch: number, stain: number) => {
      const pale = mix(plane[at]!, light[at]! * tint, old * 0.22)
      return clamp(mix(plane[at]!, pale * factor ** power * (1 + mottled * blotch) * (1 - spot * stain), share))
    }
    // Light in a fold has gone through skin: it loses less red than blue.
    result.red[at] = aged(picture.red, 1.1, 0.82, 0.05, 0.3)
    result.green[at] = aged(picture.green, 0.99, 1.07, -0.1, 0.5)
    result.blue[at] = aged(picture.blue, 0.88, 1.2, -0.12, 0.62)
  }
  return result
}

/** Lashes get thin, eyes lose their glare, and lips come near to the skin's own colour. */
function withDullEyes({ study: { light }, face: { size }, parts }: Ageing, picture: Picture, old: number): Picture {
  const ring = blurred(parts.eyes, picture.width, picture.height, size * 0.02)
  const skinLight = statisticsOf(light, parts.skin).mean
  const [r, g, b] = parts.skinColour
  const tint = [r, g, b].map((value) => value / (0.299 * r + 0.587 * g + 0.114 * b))
  for (let at = 0; at < light.length; at++) {
    const lash =
      smoothStep(ring[at]!, 0.04, 0.3) *
      (1 - parts.eyes[at]!) *
      smoothStep(light[at]! / skinLight, 0.5, 0.15) *
      old *
      0.5
    const eye = parts.eyes[at]! * old * 0.5
    const lip = parts.lips[at]! * (1 - parts.mouth[at]!) * old * 0.42
    if (lash + eye + lip < 0.01) continue
    const [dull, pale] = [mix(light[at]!, 0.42 * skinLight + 0.08, 0.2), mix(light[at]!, skinLight * 0.8, 0.25)]
    for (const [index, plane] of planesOf(picture).entries()) {
      plane[at] = mix(plane[at]!, tint[index]! * skinLight * 0.62, lash)
      plane[at] = mix(plane[at]!, dull * [1.03, 1, 0.93][index]!, eye)
      plane[at] = mix(plane[at]!, pale * mix(tint[index]!, [1.2, 0.92, 0.9][index]!, 0.5), lip)
    }
  }
  return picture
}

/** From which side the face is lit: creases lit from another one look painted on. */
function lightFrom(light: Values, skin: Values, face: FaceStudy, width: number): { x: number; y: number } {
  const sides = [1e-6, 1e-6, 0, 0] as [number, number, number, number]
  for (let at = 0; at < light.length; at += 3) {
    const side = ((at % width) - face.centre.x) * face.right.x < 0 ? 0 : 1
    sides[side]! += skin[at]!
    sides[side + 2]! += skin[at]! * light[at]!
  }
  return { x: clamp((sides[2] / sides[0] - sides[3] / sides[1]) * 4, -0.8, 0.8), y: 0.9 }
}

/** Everything sinks a little: brows and lids, cheeks, the corners of the mouth; nose and ears grow, lips get narrow. */
function oldShape({ study: { picture }, face, isMan }: Ageing, old: number): Warp {
  // A man's hairline climbs, most at both corners of the forehead.
  const climbed = isMan ? old : 0
  const sides = [-1, 1].flatMap((side) => {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    // On a cheek that turns away the mouth lies too near to the jaw to let it hang.
    const jowl = 0.085 * old * mix(0.25, 1, halfSeen(face, side))
    return [
      pull(face, of(150, 379), 0.13, side * jowl, jowl),
      pull(face, of(172, 397), 0.1, side * 0.02 * old, 0.02 * old),
      pull(face, of(205, 425), 0.14, -side * 0.012 * old, 0.026 * old),
      pull(face, of(234, 454), 0.12, -side * 0.01 * old, 0),
      pull(face, of(70, 300), 0.11, 0, 0.04 * old),
      pull(face, of(159, 386), 0.05, 0, 0.05 * old),
      pull(face, of(132, 361), 0.07, side * 0.008 * old, 0.026 * old),
      pull(face, of(33, 263), 0.05, 0, 0.018 * old),
      pull(face, of(61, 291), 0.06, 0, 0.006 * old),
      pull(face, of(129, 358), 0.06, side * 0.014 * old, 0.01 * old),
      pull(face, of(67, 297), 0.12, side * 0.012 * climbed, -0.062 * climbed),
    ]
  })
  return reshaped(
    face,
    picture.width,
    picture.height,
    together(
      ...sides,
      pull(face, 4, 0.08, 0, 0.022 * old),
      swell(face, 13, 0.2, 0.075, 1, 1 - 0.5 * old),
      pull(face, 152, 0.12, 0, 0.012 * old),
    ),
  )
}
