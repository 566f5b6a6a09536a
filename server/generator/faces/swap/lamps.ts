import { lips, nose as noseOutline } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { areaOf, skinOf } from '@server/generator/faces/swap/areas'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import {
  blurred,
  combine,
  luminanceOf,
  product,
  reducedValues,
  statisticsOf,
  stretchedValues,
} from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

/** Where two faces lie on each other. */
export interface Meeting {
  /** The new one shows skin. */
  shown: Values
  /** Both do. */
  bare: Values
}

/** A face and the light that falls on it. */
export interface LitFace {
  light: Values
  /** How bright the skin is around each place. */
  level: Values
  /** The colour of the skin around each place, as shares of its brightness. */
  tints: Values[]
}

/** So wide is a face where its light is measured: light is broad, and a small picture tells it. */
const lightSize = 160

/**
 * A look at the skin around each place, in shares of the face, and how much it counts within the face and at its edge. On
 * cheeks a shade is mostly that of hair, leaves or a lamp.
 */
type Look = readonly [spread: number, within: number, atEdge: number, onCheeks?: number]

/** Broad looks leave a nose its own shade. At the edge, where one skin goes over into the other, both have to agree. */
const lightLooks: readonly Look[] = [
  [0.4, 1, 1],
  [0.2, 1, 1],
  [0.11, 0.6, 1, 1],
  [0.06, 0, 1, 0.7],
  [0.03, 0, 1],
]
/** Blush, make-up and coloured lamps stay behind. */
const colourLooks: readonly Look[] = [
  [0.4, 1, 1],
  [0.2, 1, 1],
  [0.1, 1, 1],
  [0.05, 0.7, 1],
  [0.03, 0, 1],
]

/** Measures a new face and the one it will lie on, whose features are in the same places; `mask` is where it will be seen. */
export function lampsOn(
  picture: Picture,
  there: Picture,
  face: FaceStudy,
  { shown, bare }: Meeting,
  mask: Values,
): [LitFace, LitFace] {
  const { width, height } = picture
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const study = faceStudy(face.landmarks.map((value) => value * scale))
  const even = (values: Values, spread: number) => blurred(values, w, h, spread * study.size)

  // Lipstick would colour the skin around it.
  const plain = combine(skinOf(study, w, h), areaOf(study, w, h)(lips, 1.3, 0.02), (skin, lip) => skin * (1 - lip))
  const [own, both] = [shown, bare].map((where) => product(small(where), plain)) as [Values, Values]
  const edge = even(small(mask), 0.05).map((value) => smoothStep(value, 0.97, 0.6))
  const nose = areaOf(study, w, h)(noseOutline, 1.3, 0.03)
  const levelOf = (values: Values, skin: Values, looks: readonly Look[]): Values => {
    const known = product(values, skin)
    const level = new Float32Array(w * h).fill(statisticsOf(values, skin).mean)
    for (const [spread, within, atEdge, onCheeks = within] of looks) {
      const [weight, sum] = [even(skin, spread), even(known, spread)]
      for (let at = 0; at < level.length; at++) {
        const trust = smoothStep(weight[at]!, 0.03, 0.4) * mix(mix(onCheeks, within, nose[at]!), atEdge, edge[at]!)
        level[at] = mix(level[at]!, sum[at]! / (weight[at]! + 1e-4), trust)
      }
    }
    return level
  }
  const known = even(both, 0.06).map((value) => smoothStep(value, 0.05, 0.4))
  const litFace = (one: Picture, skin: Values): LitFace => {
    const light = luminanceOf(one)
    const broad = levelOf(small(light), skin, colourLooks)
    const tints = planesOf(one).map((plane) =>
      large(combine(levelOf(small(plane), skin, colourLooks), broad, (value, sum) => (value + 0.005) / (sum + 0.005))),
    )
    // The same places of both, or a dark corner of the one alone would pass for its lamp.
    const level = levelOf(small(light), both, lightLooks)
    if (skin === both) return { light, level: large(level), tints }
    // Where the head had a beard it tells nothing: the new face's own shades would be what is left of it.
    const alone = levelOf(small(light), own, lightLooks)
    return { light, level: large(level.map((value, at) => mix(alone[at]!, value, known[at]!))), tints }
  }
  return [litFace(picture, own), litFace(there, both)]
}
