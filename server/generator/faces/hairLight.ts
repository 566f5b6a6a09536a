import { softOn } from '@server/generator/faces/hairMask'
import type { HairOnHead } from '@server/generator/faces/hairOnHead'
import { drawnNoise, strandFlow } from '@server/generator/faces/strands'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { blurred, combine, guided, luminanceOf, onCurve, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The light on hair, whatever colour it has: 0 where it is usual, with a spread of about 1. */
export interface HairLight {
  /** On whole locks, and on single strands beside each other. */
  locks: Values
  strands: Values
  /** The mean of all hair. */
  usual: number
}

/** The photo's own noise: lights that differ by less are the same. */
const noise = 0.022

export function hairLight(
  { width, height }: { width: number; height: number },
  { size }: FaceStudy,
  hair: Omit<HairOnHead, 'light'>,
  skin: Values,
): HairLight {
  const { core, share, front } = hair
  const soft = softOn(width, height, size)
  const light = luminanceOf({ width, height, red: front[0], green: front[1], blue: front[2] })
  const calm = guided(light, light, width, height, Math.max(1, size * 0.005), 0.012)
  // Along the rim the light of what lies behind is no shine of the hair.
  const full = combine(core, soft(core, 0.015), (value, around) => value * smoothStep(around, 0.6, 0.97))
  // Where hair begins it is thin, and what is light there is the skin below.
  const thin = soft(skin, 0.035).map((value) => smoothStep(value, 0.02, 0.25))
  const thick = combine(full, thin, (value, edge) => value * (1 - 0.95 * edge))
  const rank = rankOf(calm, thick)
  const ranks = calm.map((value) => onCurve(rank, value))
  const [sum, weight] = [soft(product(ranks, thick), 0.06), soft(thick, 0.06)]
  const broad = combine(sum, weight, (value, part) => value / (part + 2e-3))
  const own = ranks.map((value, at) => (value - broad[at]!) * full[at]!)
  const [lock, strand] = [statisticsOf(broad, full), statisticsOf(own, full)]
  // Smooth hair stays smooth, and curls stay curls.
  const steps = calm.map((value) => Math.log(Math.max(0, value) + 0.03))
  const even = soft(steps, 0.02)
  const [all, fine] = [
    statisticsOf(steps, full),
    statisticsOf(
      combine(steps, even, (one, other) => one - other),
      full,
    ),
  ]
  const [broadly, finely] = [clamp(all.spread / 0.5, 0.7, 1), clamp(fine.spread / 0.26, 0.5, 1)]
  const seen = own.map((value) => (finely * value) / Math.max(0.5, strand.spread))
  const usual = statisticsOf(light, core).mean
  // Where the dark swallows all strands there are some nevertheless, which lie like those around them.
  const lost = mix(0.15, 0.4, smoothStep(usual, 0.3, 0.12))
  const dull = soft(seen.map(Math.abs), 0.025).map((value) => smoothStep(value, 0.5, 0.1))
  const flow = strandFlow(ranks, width, height, size * 0.009, size * 0.07)
  const drawn = drawnNoise(flow, width, height, share, { thick: size * 0.002, long: size * 0.04, seed: 3 })
  // Farther up the scalp still makes short hair lighter than it is.
  const scalp = soft(skin, 0.11).map((value) => smoothStep(value, 0.02, 0.15))
  return {
    locks: combine(broad, scalp, (value, near) => {
      const own = (broadly * (value - lock.mean)) / Math.max(0.5, lock.spread)
      return own > 0 ? own * (1 - 0.8 * near) : own
    }),
    strands: seen.map(
      (value, at) => Math.min(value, mix(4, 0, thin[at]!)) + Math.max(dull[at]!, 1.2 * thin[at]!) * drawn[at]! * lost,
    ),
    usual,
  }
}

/**
 * How each light ranks among those of this hair, from about -2 to 2. So the tones of any hair fall as evenly as in a good photo,
 * whether it is nearly black with a few wires of shine or bleached by a lamp.
 */
function rankOf(light: Values, mask: Values): Values {
  const counts = new Float32Array(4097)
  for (let at = 0; at < light.length; at++)
    if (mask[at]! > 0.01) counts[Math.round(clamp(light[at]!) * 4096)]! += mask[at]!
  const even = blurred(counts, counts.length, 1, noise * 4096)
  const all = even.reduce((sum, value) => sum + value, 1e-6)
  let below = 0
  return even.map((value) => {
    const share = clamp((below + value / 2) / all, 0.01, 0.99)
    below += value
    // The logistic curve is all but the bell's.
    return Math.log(share / (1 - share)) / 1.7
  })
}
