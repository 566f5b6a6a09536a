import { type Blocks, joined } from '@/engine/audio/resampler'

/** Encoders add up to 3 dB to the hits of a drum, measured at 128 kbit/s: what they make of it still fits. */
export const loudestPeak = 0.7
/** The gain falls so long ahead of a peak, and recovers in a few times the other: faster, it is heard in the bass. */
const aheadSec = 0.005
const recoverSec = 0.12

/** Weights of the samples on each side of a place halfway between two. */
const halfway = [0.6171, -0.1591, 0.0526, -0.0106]

/** The sound halfway between the fourth and the third sample before a place: it can swing higher than both. */
function between(values: Float32Array, at: number): number {
  let sum = 0
  for (let side = 0; side < halfway.length; side++)
    sum += halfway[side]! * (values[at - 4 - side]! + values[at - 3 + side]!)
  return Math.abs(sum)
}

/** No peak is louder, also none between two samples: the gain falls ahead of each one and recovers after it. */
export function limiter(rate: number): Blocks {
  const [fall, recovery] = [1 / (aheadSec * rate), 1 / (recoverSec * rate)]
  // What lies between samples is known a little later.
  const ahead = Math.ceil(aheadSec * rate) + halfway.length
  let rest: Float32Array[] = []
  /** What each sample of the rest would need by itself. */
  let needed = new Float32Array()
  let last = 1

  return (channels) => {
    const fresh = channels ?? rest.map(() => new Float32Array())
    rest = fresh.map((values, channel) => joined(rest[channel], values))
    const length = rest[0]?.length ?? 0
    const known = needed
    needed = new Float32Array(length).fill(1)
    needed.set(known)
    let quiet = last === 1 && known.every((gain) => gain === 1)
    const lower = (at: number, peak: number) => {
      if (peak <= loudestPeak) return
      needed[at] = Math.min(needed[at]!, loudestPeak / peak)
      quiet = false
    }
    for (const values of rest)
      for (let at = known.length; at < length; at++) {
        lower(at, Math.abs(values[at]!))
        if (at < 2 * halfway.length - 1) continue
        // Between two quiet samples there is no peak.
        if (Math.max(Math.abs(values[at - 4]!), Math.abs(values[at - 3]!)) < loudestPeak * 0.6) continue
        const peak = between(values, at)
        lower(at - 4, peak)
        lower(at - 3, peak)
      }

    const count = channels ? Math.max(0, length - ahead) : length
    const made = rest.map((values) => values.slice(0, count))
    if (!quiet) {
      const gains = needed.slice()
      for (let at = length - 2; at >= 0; at--) gains[at] = Math.min(gains[at]!, gains[at + 1]! + fall)
      for (let at = 0; at < count; at++) {
        last = Math.min(gains[at]!, last > 0.9999 ? 1 : last + (1 - last) * recovery)
        for (const values of made) values[at]! *= last
      }
    }
    rest = rest.map((values) => values.slice(count))
    needed = needed.slice(count)
    return made
  }
}
