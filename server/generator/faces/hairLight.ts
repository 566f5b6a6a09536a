import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import { drawnNoise, strandFlow } from '@server/generator/faces/strands'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { combine, guided, product, statisticsOf } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

export interface HairLight {
  /** Nothing but hair. */
  core: Values
  /** The light on whole locks and on single strands, both around 0 with a spread near 1. */
  locks: Values
  strands: Values
  /** Drawn strands for hair that shows none, the same way. */
  drawn: Values
}

/** Means of what is inside the hair, also for places near it. */
export function inside(values: Values, core: Values, soft: Soft, spread: number): Values {
  const [sum, weight] = [soft(product(values, core), spread), soft(core, spread)]
  const usual = statisticsOf(values, core).mean
  return sum.map((value, at) => (value + usual * 2e-3) / (weight[at]! + 2e-3))
}

export function hairLight({ picture, light }: Study, { size }: FaceStudy, { hair, beard }: HairMask): HairLight {
  const { width, height } = picture
  const soft = softOn(width, height, size)
  const core = soft(hair, 0.008).map((value) => smoothStep(value, 0.8, 0.99))
  // In steps of light, black hair has as many shades as fair hair.
  const steps = light.map((value) => Math.log(value + 0.04))
  const broad = inside(steps, core, soft, 0.05)
  const calm = guided(steps, steps, width, height, Math.max(1, size * 0.005), 0.015)
  const own = combine(calm, broad, (value, mean) => value - mean)
  const [all, strand] = [statisticsOf(broad, core), statisticsOf(own, core)]
  const beardMean = beard ? statisticsOf(broad, product(beard, core)).mean : 0
  const flow = strandFlow(steps, width, height, size * 0.009, size * 0.03)
  return {
    core,
    locks: broad.map((value, at) => (value - mix(all.mean, beardMean, beard?.[at] ?? 0)) / (all.spread + 0.08)),
    strands: own.map((value) => value / (strand.spread + 0.08)),
    drawn: drawnNoise(flow, width, height, hair, { thick: size * 0.002, long: size * 0.05, seed: 3 }),
  }
}
