import { joined } from '@/engine/vision/fill/joined'
import type { Seen, Shown } from '@/engine/vision/fill/material'
import { montage } from '@/engine/vision/fill/montage'
import type { Painting } from '@/engine/vision/fill/thoughts'
import { sumOf } from '@/platform/numbers'

/**
 * The network goes on into a hole by itself, unless it is large and people who stay hide most of what is around it: both in
 * shares of what is seen. Less strange paintings are right.
 */
const [leastHole, mostKnown, leastStrange] = [0.03, 0.5, 0.18]
/** Parts of the photo are right when they are hardly against what was painted and fit each other. */
const [mostContrary, mostSeams] = [0.08, 0.1]

interface Rebuilt {
  planes: Float32Array[]
  /** By how many places further the photo shows what was put here; 0 where the network painted. */
  sources: Int32Array
}

/**
 * Where little is seen around a large hole the network bends frames and melts windows. If the photo has what belongs there,
 * the hole is built of that instead, and the network only mends the seams. Null where it hasn't.
 */
export async function rebuilt(
  seen: Seen,
  { planes, strangeness }: Painting,
  ask: (seen: Shown) => Promise<Float32Array[]>,
  side: number,
): Promise<Rebuilt | null> {
  const size = seen.known.length
  if (strangeness < leastStrange || sumOf(seen.wanted) < leastHole * size || sumOf(seen.known) > mostKnown * size)
    return null
  const built = montage(seen, planes, side)
  if (!built || built.contrary > mostContrary || built.seams > mostSeams) return null
  const parts = joined(built, seen, side)
  return {
    planes: await ask(parts),
    sources: built.sources.map((source, at) => (parts.known[at] ? source : 0)),
  }
}
