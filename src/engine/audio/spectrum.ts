import { type Blocks, joined } from '@/engine/audio/resampler'

/** Turns samples into waves of all lengths, in place, and back; `length` is a power of two. */
function fourier(real: Float64Array, imaginary: Float64Array, back: boolean): void {
  const { length } = real
  for (let at = 1, mirrored = 0; at < length; at++) {
    let bit = length >> 1
    for (; mirrored & bit; bit >>= 1) mirrored ^= bit
    mirrored ^= bit
    if (at >= mirrored) continue
    ;[real[at], real[mirrored]] = [real[mirrored]!, real[at]!]
    ;[imaginary[at], imaginary[mirrored]] = [imaginary[mirrored]!, imaginary[at]!]
  }
  for (let size = 2; size <= length; size *= 2) {
    const angle = ((back ? 2 : -2) * Math.PI) / size
    for (let step = 0; step < size / 2; step++) {
      const [cos, sin] = [Math.cos(angle * step), Math.sin(angle * step)]
      for (let first = step; first < length; first += size) {
        const second = first + size / 2
        const re = real[second]! * cos - imaginary[second]! * sin
        const im = real[second]! * sin + imaginary[second]! * cos
        real[second] = real[first]! - re
        imaginary[second] = imaginary[first]! - im
        real[first]! += re
        imaginary[first]! += im
      }
    }
  }
}

/**
 * Takes the melody out of a voice and leaves its words: of each short piece only the loudness of its waves stays, and
 * `phaseOf` says where each of them begins. Begun alike they make a pulse for each piece, so that the voice hums at the rate
 * of the pieces; begun at random they make a breath.
 */
export function voiceless(window: number, step: number, phaseOf: () => number): Blocks {
  const shape = Float64Array.from({ length: window }, (_, at) => Math.sin((Math.PI * (at + 0.5)) / window) ** 2)
  // Pieces lie over each other as often as the window is longer than a step.
  const loud = (2 * step) / window
  const [real, imaginary] = [new Float64Array(window), new Float64Array(window)]
  let rest: Float32Array[] = []
  let sums: Float32Array[] = []
  // The first piece has its middle at the first sample.
  let early = window / 2

  function remade(samples: Float32Array, from: number, sum: Float32Array): void {
    for (let at = 0; at < window; at++) real[at] = samples[from + at]! * shape[at]!
    imaginary.fill(0)
    fourier(real, imaginary, false)
    for (let wave = 0; wave <= window / 2; wave++) {
      const [strength, phase] = [Math.hypot(real[wave]!, imaginary[wave]!), phaseOf()]
      const mirrored = (window - wave) % window
      real[wave] = strength * Math.cos(phase)
      imaginary[wave] = strength * Math.sin(phase)
      real[mirrored] = real[wave]!
      imaginary[mirrored] = -imaginary[wave]!
    }
    fourier(real, imaginary, true)
    // Waves that begin alike meet there: it belongs into the middle of the piece.
    for (let at = 0; at < window; at++)
      sum[from + at]! += (real[(at + window / 2) % window]! / window) * Math.sqrt(shape[at]!) * loud
  }

  return (channels) => {
    const fresh = channels ?? rest.map(() => new Float32Array(window))
    rest = fresh.map((samples, at) => joined(rest[at] ?? new Float32Array(window / 2), samples))
    sums = fresh.map((samples, at) =>
      joined(sums[at] ?? new Float32Array(window / 2), new Float32Array(samples.length)),
    )
    const count = Math.max(0, Math.floor(((rest[0]?.length ?? 0) - window) / step) + 1) * step
    for (const [channel, samples] of rest.entries())
      for (let from = 0; from < count; from += step) remade(samples, from, sums[channel]!)
    const skip = Math.min(early, count)
    early -= skip
    const made = sums.map((sum) => sum.slice(skip, count))
    rest = rest.map((samples) => samples.slice(count))
    sums = sums.map((sum) => sum.slice(count))
    return made
  }
}
