import { type Blocks, joined } from '@/engine/audio/resampler'

/** What becomes of each sample of a channel, one after the other. */
export type Step = (sample: number) => number

/** The same for all channels, each with a memory of its own. */
export function each(make: (channel: number) => Step): Blocks {
  const steps: Step[] = []
  return (channels) =>
    (channels ?? []).map((samples, channel) => {
      steps[channel] ??= make(channel)
      return samples.map(steps[channel])
    })
}

/** One after the other, as a single step. */
export function inOrder(...steps: readonly Blocks[]): Blocks {
  const from = (first: number, channels: Float32Array[]) =>
    steps.slice(first).reduce((sound, step) => (sound[0]?.length ? step(sound) : sound), channels)
  return (channels) => {
    if (channels) return from(0, [...channels])
    // What a step has held back still goes through all those behind it.
    const rests = steps.map((step, at) => from(at + 1, step(null))).filter((rest) => rest[0]?.length)
    return rests.reduce((before, rest) => rest.map((samples, at) => joined(before[at], samples)), [])
  }
}

/** Left and right of any number of channels; those of a room come in the order of films. */
export function stereo(channels: Float32Array[]): Float32Array[] {
  const [left, right, middle, , ...behind] = channels
  if (!left || !right || !middle) return channels.slice(0, 2)
  return [left, right].map((side, at) => {
    const back = behind[at]
    return side.map((value, index) => 0.5 * value + 0.35 * (middle[index]! + (back?.[index] ?? 0)))
  })
}
