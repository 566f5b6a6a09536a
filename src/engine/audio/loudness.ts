/*
 * Filters each channel and adds its squared samples to sums per tenth of a second, which all
 * channels share. The value comes from sliding a piece of four steps over those sums and averaging
 * the pieces loud enough to count. Blocks must come in order, since the filters and the count
 * carry on from one to the next.
 */
import type { Step } from '@/engine/audio/blocks'
import { equalizer } from '@/engine/audio/equalizer'

const stepSec = 0.1
/** Steps in a measured piece. */
const pieceSteps = 4
const levelOf = (power: number): number => -0.691 + 10 * Math.log10(power)
const meanOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length

/** Measures how loud a sound is to a listener, in LUFS: weighted like hearing, with silent parts left out. */
export function loudnessMeter(rate: number) {
  const length = Math.round(stepSec * rate)
  const ears: Step[][] = []
  const sums: number[] = []
  let count = 0
  return {
    add(channels: readonly Float32Array[]): void {
      for (const [channel, samples] of channels.entries()) {
        ears[channel] ??= [
          equalizer('highShelf', 1500, rate, { decibels: 4 }),
          equalizer('above', 38, rate, { quality: 0.5 }),
        ]
        const [head, outer] = ears[channel]!
        for (let at = 0; at < samples.length; at++) {
          const place = Math.floor((count + at) / length)
          sums[place] = (sums[place] ?? 0) + outer!(head!(samples[at]!)) ** 2
        }
      }
      count += channels[0]?.length ?? 0
    },
    /** Null for silence. */
    value(): number | null {
      // A last unfinished step is left out, unless it is all there is.
      const whole = sums.slice(0, Math.max(1, Math.floor(count / length)))
      const size = Math.min(pieceSteps, whole.length)
      // Pieces overlap by three steps: seven whole steps give four pieces.
      const powers = whole
        .slice(size - 1)
        .map((_, at) => meanOf(whole.slice(at, at + size)) / Math.min(length, Math.max(1, count)))
      const audible = powers.filter((power) => levelOf(power) > -70)
      if (!audible.length) return null
      // Powers are averaged, not decibels: at a mean of −20, pieces at −30 or below drop out.
      const floor = levelOf(meanOf(audible)) - 10
      return levelOf(meanOf(audible.filter((power) => levelOf(power) > floor)))
    },
  }
}
