import { each, type Step } from '@/engine/audio/blocks'
import { equalizer } from '@/engine/audio/equalizer'
import type { Blocks } from '@/engine/audio/resampler'
import { clamp } from '@/platform/numbers'

export const gainOf = (decibels: number): number => 10 ** (decibels / 20)

/** How fast a level is believed when it rises and when it falls, in ms. */
interface Pace {
  readonly rise: number
  readonly fall: number
}

/** Follows how loud something is. */
function follower(rate: number, { rise, fall }: Pace): Step {
  const [up, down] = [rise, fall].map((ms) => 1 - Math.exp(-1000 / (ms * rate))) as [number, number]
  let level = 0
  return (sample) => {
    const now = Math.abs(sample)
    level += (now - level) * (now > level ? up : down)
    return level
  }
}

/** One gain for all channels, by the loudest of them. */
function following(rate: number, pace: Pace, gainFor: (level: number) => number): Blocks {
  const level = follower(rate, pace)
  return (channels) => {
    const made = (channels ?? []).map((samples) => samples.slice())
    for (let at = 0; at < (made[0]?.length ?? 0); at++) {
      let peak = 0
      for (const samples of made) peak = Math.max(peak, Math.abs(samples[at]!))
      const gain = gainFor(level(peak))
      for (const samples of made) samples[at]! *= gain
    }
    return made
  }
}

/** What is louder than `above` (in decibels) is only a part as much louder, by `ratio`. */
export function compressor(rate: number, above: number, ratio: number, pace: Pace = { rise: 5, fall: 120 }): Blocks {
  const [limit, power] = [gainOf(above), 1 / ratio - 1]
  return following(rate, pace, (level) => (level > limit ? (level / limit) ** power : 1))
}

/** Pauses fall silent: what is quieter than `below` (in decibels) sinks by up to `most`. */
export function gate(rate: number, below: number, most = 30): Blocks {
  const [limit, least] = [gainOf(below), gainOf(-most)]
  return following(rate, { rise: 1, fall: 30 }, (level) => (level < limit ? Math.max(least, (level / limit) ** 2) : 1))
}

/** As a small amplifier that is turned up too far. A voice swings further to one side: cut on both, it has a new middle. */
export const driven = (rate: number, by: number): Blocks =>
  each(() => {
    const centred = equalizer('above', 60, rate)
    return (sample) => centred(Math.tanh(sample * by) / Math.sqrt(by))
  })

/** Takes sharpness out of an "s", and leaves all other sounds. */
export const deesser = (rate: number): Blocks =>
  each(() => {
    const [high, low] = [equalizer('above', 5200, rate), equalizer('below', 4500, rate)]
    const [hiss, all] = [follower(rate, { rise: 0.5, fall: 12 }), follower(rate, { rise: 0.5, fall: 12 })]
    return (sample) => {
      const share = hiss(high(sample)) / (all(sample) + 1e-6)
      // Only where treble makes up most of the sound is it an "s". Taken away, filtered treble would leave as much: it comes late.
      return sample + (low(sample) - sample) * 0.65 * clamp((share - 0.3) * 3)
    }
  })
