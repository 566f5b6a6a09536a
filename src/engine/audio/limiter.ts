import { type Blocks, joined } from '@/engine/audio/resampler'

/** No peak passes the limit: the gain falls ahead of each one and recovers after it. Times are samples for the whole way. */
export function limiter({ limit, attack, release }: { limit: number; attack: number; release: number }): Blocks {
  const ahead = Math.ceil(attack)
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
    for (const values of rest)
      for (let at = known.length; at < length; at++) {
        const peak = Math.abs(values[at]!)
        if (peak <= limit) continue
        needed[at] = Math.min(needed[at]!, limit / peak)
        quiet = false
      }

    const count = channels ? Math.max(0, length - ahead) : length
    const made = rest.map((values) => values.slice(0, count))
    if (!quiet) {
      const gains = needed.slice()
      for (let at = length - 2; at >= 0; at--) gains[at] = Math.min(gains[at]!, gains[at + 1]! + 1 / attack)
      for (let at = 0; at < count; at++) {
        last = Math.min(gains[at]!, last + 1 / release)
        for (const values of made) values[at]! *= last
      }
    }
    rest = rest.map((values) => values.slice(count))
    needed = needed.slice(count)
    return made
  }
}
