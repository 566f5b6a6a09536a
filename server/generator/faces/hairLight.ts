import { softOn } from '@server/generator/faces/hairMask'
import type { HairOnHead } from '@server/generator/faces/hairOnHead'
import { drawnNoise, strandFlow } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { combine, guided, luminanceOf, product, statisticsOf } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

/** The light on hair, whatever colour it has: 0 where it is usual, with a spread of about 1. */
export interface HairLight {
  /** On whole locks, and on single strands beside each other. */
  locks: Values
  strands: Values
  /** The mean of all hair. */
  usual: number
}

/** Differences below this are the photo's own noise. */
const noise = 0.012

export function hairLight(
  { width, height }: { width: number; height: number },
  { size }: FaceStudy,
  hair: Omit<HairOnHead, 'light'>,
  skin: Values,
): HairLight {
  const { core, share, front } = hair
  const soft = softOn(width, height, size)
  const light = luminanceOf({ width, height, red: front[0], green: front[1], blue: front[2] })
  // In steps of light, black hair has as many shades as fair hair.
  const calm = guided(light, light, width, height, Math.max(1, size * 0.005), noise)
  const steps = calm.map((value) => Math.log(Math.max(0, value) + 0.05))
  // Along the rim the light of what lies behind is no shine of the hair.
  const full = combine(core, soft(core, 0.015), (value, around) => value * smoothStep(around, 0.6, 0.97))
  // Where hair begins it is thin, and what is light there is the skin below.
  const thin = soft(skin, 0.05).map((value) => smoothStep(value, 0.01, 0.2))
  const thick = combine(full, thin, (value, edge) => value * (1 - 0.95 * edge))
  const all = statisticsOf(steps, full)
  const [sum, weight] = [soft(product(steps, thick), 0.06), soft(thick, 0.06)]
  const broad = combine(sum, weight, (value, part) => (value + all.mean * 2e-3) / (part + 2e-3))
  const own = steps.map((value, at) => (value - broad[at]!) * full[at]!)
  const [lock, strand] = [statisticsOf(broad, full), statisticsOf(own, full)]
  const usual = statisticsOf(light, core).mean
  const seen = own.map((value) => value / Math.max((2.5 * noise) / (usual + 0.05), strand.spread))
  // Where the photo shows no strands there are some nevertheless, which lie like those around them.
  const dull = soft(seen.map(Math.abs), 0.025).map((value) => smoothStep(value, 0.5, 0.1))
  const flow = strandFlow(steps, width, height, size * 0.009, size * 0.07)
  const drawn = drawnNoise(flow, width, height, share, { thick: size * 0.002, long: size * 0.04, seed: 3 })
  return {
    locks: broad.map((value) => (value - lock.mean) / Math.max(0.2, lock.spread)),
    strands: seen.map(
      (value, at) => Math.min(value, mix(4, 0, thin[at]!)) + Math.max(dull[at]!, thin[at]!) * drawn[at]! * 0.4,
    ),
    usual,
  }
}
