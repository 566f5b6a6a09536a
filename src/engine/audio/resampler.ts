/** Samples of all channels go in and come out in order, not always as many; `null` ends them and brings the rest. */
export type Blocks = (channels: readonly Float32Array[] | null) => Float32Array[]

/** Samples on each side that a new one is made of. */
const reach = 12

/** The same sound at another number of samples per second. Both are whole numbers, so the weights repeat. */
export function resampler(from: number, to: number): Blocks {
  const common = greatestDivisor(from, to)
  const [up, down] = [to / common, from / common]
  // Going down, what the new rate cannot hold is filtered out.
  const cutoff = Math.min(1, to / from)
  const half = Math.ceil(reach / cutoff)
  const weights = Array.from({ length: up }, (_, phase) => {
    const row = Float32Array.from({ length: 2 * half }, (_, at) => {
      const distance = at - half + 1 - phase / up
      return sinc(distance * cutoff) * (0.5 + 0.5 * Math.cos((Math.PI * distance) / half))
    })
    const sum = row.reduce((a, b) => a + b, 0)
    return row.map((weight) => weight / sum)
  })
  let rest: Float32Array[] = []
  /** The next sample lies `phase` ÷ `up` behind the first one of the rest that has enough before it. */
  let phase = 0

  return (channels) => {
    const fresh = channels ?? rest.map(() => new Float32Array(half))
    rest = fresh.map((values, channel) => joined(rest[channel] ?? new Float32Array(half - 1), values))
    const room = (rest[0]?.length ?? 0) - 2 * half
    const count = room < 0 ? 0 : Math.floor(((room + 1) * up - 1 - phase) / down) + 1
    const made = rest.map((values) => {
      const result = new Float32Array(count)
      for (let at = 0, place = phase; at < count; at++, place += down) {
        const first = Math.floor(place / up)
        const row = weights[place % up]!
        let sum = 0
        for (let tap = 0; tap < row.length; tap++) sum += values[first + tap]! * row[tap]!
        result[at] = sum
      }
      return result
    })
    const place = phase + count * down
    const used = Math.min(Math.floor(place / up), rest[0]?.length ?? 0)
    phase = place - used * up
    rest = rest.map((values) => values.slice(used))
    return made
  }
}

const greatestDivisor = (a: number, b: number): number => (b ? greatestDivisor(b, a % b) : a)

const sinc = (x: number): number => (x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x))

export function joined(before: Float32Array | undefined, after: Float32Array): Float32Array {
  if (!before?.length) return after
  const whole = new Float32Array(before.length + after.length)
  whole.set(before)
  whole.set(after, before.length)
  return whole
}
