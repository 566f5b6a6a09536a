import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { belowOf, skinOf } from '@server/generator/faces/swap/areas'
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
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Where two faces lie on each other. */
export interface Meeting {
  /** The new one shows skin. */
  shown: Values
  /** Both do. */
  bare: Values
  /** The part that the new one takes. */
  area: Values
}

/** The light on a face, and how another one's differs from it. */
export interface Lamps {
  /** How bright the skin is around each place: with its folds, and without. */
  level: Values
  broadly: Values
  /** By how much brighter it has to be. */
  brighter: Values
  /** The colour of the skin around each place, as shares of its brightness: here and there. */
  tints: Values[]
  tintsThere: Values[]
  mean: number
  meanThere: number
}

/** Between coloured lamps nobody can tell what is skin and what is light. */
export const isUnderManyLamps = ([red, , blue]: Values[], mask: Values): boolean =>
  statisticsOf(red!, mask).spread + statisticsOf(blue!, mask).spread > 0.25

/** So wide is a face where its light is measured: light is broad, and a small picture tells it. */
const lightSize = 160

/** A look at the light around each place, in shares of the face; some count only at the outline. */
type Look = readonly [spread: number, atEdge?: boolean]

/**
 * Broad looks take neither folds nor gleams of the other face along. The closer to the outline, where one skin goes over
 * into the other, the closer they have to agree.
 */
const looksBetween: readonly Look[] = [[0.4], [0.2], [0.11], [0.07, true], [0.04, true]]

/** Compares a face with the skin that it will lie on, in the same places. */
export function lampsBetween(picture: Picture, face: FaceStudy, there: Picture, { shown, bare, area }: Meeting): Lamps {
  const { width, height } = picture
  const scale = Math.min(1, lightSize / face.size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (values: Values) => (scale < 1 ? reducedValues(values, width, height, w, h) : values)
  const large = (values: Values) => (scale < 1 ? stretchedValues(values, w, h, width, height) : values)
  const study = faceStudy(face.landmarks.map((value) => value * scale))
  const even = (values: Values, spread: number) => blurred(values, w, h, spread * study.size)

  const skin = skinOf(study, w, h)
  // Not where it meets hair, which would colour it.
  const [both, own] = [bare, shown].map((where) => {
    const found = product(small(where), skin)
    return even(found, 0.02).map((value, at) => found[at]! * smoothStep(value, 0.6, 0.95))
  }) as [Values, Values]
  const below = belowOf(study, 168, w)
  // Above the eyes brows hide the outline, and their shade is no lamp.
  const outside = even(small(area), 0.05).map((value) => smoothStep(value, 0.98, 0.6))
  const edge = outside.map((value, at) => value * smoothStep(below(at), -0.25, 0.02))

  /** The mean around each place, seen ever closer as far as there is skin. */
  const levelOf = (values: Values, within: Values, looks: readonly Look[]): Values => {
    const result = new Float32Array(w * h).fill(statisticsOf(values, within).mean)
    const known = product(values, within)
    for (const [spread, atEdge] of looks) {
      const [sum, weight] = [even(known, spread), even(within, spread)]
      for (let at = 0; at < result.length; at++) {
        const trust = smoothStep(weight[at]!, 0.05, 0.4) * (atEdge ? edge[at]! : 1)
        result[at] = mix(result[at]!, sum[at]! / (weight[at]! + 1e-4), trust)
      }
    }
    return result
  }
  const tintsOf = (one: Picture, light: Values, within: Values, looks: readonly Look[]): Values[] => {
    const all = levelOf(light, within, looks)
    return planesOf(one).map((plane) =>
      large(combine(levelOf(small(plane), within, looks), all, (value, sum) => (value + 0.01) / (sum + 0.01))),
    )
  }
  const brighterBy = (light: Values, lightThere: Values): Values => {
    const means = [lightThere, light].map((values) => statisticsOf(values, both).mean + 0.01) as [number, number]
    const result = new Float32Array(w * h).fill(means[0] / means[1])
    const known = [lightThere, light].map((values) => product(values, both)) as [Values, Values]
    for (const [spread, atEdge] of looksBetween) {
      const weight = even(both, spread)
      const [sumThere, sum] = known.map((values) => even(values, spread)) as [Values, Values]
      // A single fold or hair is no lamp.
      const most = atEdge ? 1.3 : 3
      for (let at = 0; at < result.length; at++) {
        const least = 0.01 * weight[at]! + 1e-5
        const found = clamp((sumThere[at]! + least) / (sum[at]! + least), result[at]! / most, result[at]! * most)
        result[at] = mix(result[at]!, found, smoothStep(weight[at]!, 0.02, 0.4) * (atEdge ? edge[at]! : 1))
      }
    }
    return result
  }

  const [light, lightThere] = [small(luminanceOf(picture)), small(luminanceOf(there))]
  // Coloured lamps are seen all over a face; else the red of its own cheeks does not stay.
  const closely = tintsOf(there, lightThere, both, [[0.4], [0.2], [0.08]])
  const cheekless = combine(both, outside, (value, far) => value * mix(0.3, 1, far))
  return {
    level: large(levelOf(light, own, [[0.4], [0.2], [0.06], [0.025]])),
    broadly: large(levelOf(light, own, [[0.4], [0.2]])),
    brighter: large(brighterBy(light, lightThere)),
    tints: tintsOf(picture, light, own, [[0.3], [0.1], [0.035]]),
    tintsThere: isUnderManyLamps(closely, bare)
      ? closely
      : tintsOf(there, lightThere, cheekless, [[0.4], [0.2], [0.08, true], [0.04, true]]),
    mean: statisticsOf(light, both).mean,
    meanThere: statisticsOf(lightThere, both).mean,
  }
}
