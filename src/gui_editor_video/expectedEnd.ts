export interface Reached {
  /** From 0 to 1. */
  readonly share: number
  readonly atMs: number
}

/** Until then nobody can say how fast it goes: files and decoders are opened first. */
const enough = { ms: 500, share: 0.03 }

/** When something ends that goes on as it went between two moments. What was `expected` only comes nearer. */
export function expectedEnd(first: Reached, now: Reached, expected?: Date): Date | undefined {
  const [done, tookMs] = [now.share - first.share, now.atMs - first.atMs]
  if (done < enough.share || tookMs < enough.ms) return expected
  const end = new Date(now.atMs + Math.round(((1 - now.share) * tookMs) / done))
  return expected && expected < end ? expected : end
}
