/** How much brighter a screen has to show what has so many times the light. */
export const signalOf = (gain: number): number => gain ** (1 / 2.2)

/**
 * More light than a screen can show rolls off instead of burning out: laid over itself as light, so often and so strongly, a
 * picture comes near to white without reaching it. Where that is brighter than the light there is, the light counts.
 */
export function rollOff(gain: number): { times: number; share: number } {
  const stops = Math.log2(gain)
  const times = Math.ceil(stops)
  return { times, share: (0.8 * stops) / times }
}

/** What becomes of each signal from 0 to 255 in so many times the light. */
export function exposedSignals(gain: number): Uint8ClampedArray {
  const { times, share } = rollOff(Math.max(1, gain))
  return Uint8ClampedArray.from({ length: 256 }, (_, at) => {
    let rolled = at / 255
    for (let time = 0; time < times; time++) rolled += share * rolled * (1 - rolled)
    return Math.min(at * signalOf(gain), 255 * rolled)
  })
}
