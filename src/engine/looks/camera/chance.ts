/** Numbers from 0 to 1 that a seed decides. */
export function chance(seed: number): () => number {
  // Only a seed's whole part counts; neighbouring seeds start far apart.
  let state = (Math.imul(seed, 2654435761) + 0x9e3779b9) >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    // Without `>>> 0` half the results would be negative; 1 itself is never reached.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}
