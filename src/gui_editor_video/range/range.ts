import type { Part } from '@/gui_editor_video/film/edits/speed'
import { clamp } from '@/platform/numbers'

export type RangeEdge = 'from' | 'to'

/** So much of a clip is left between the ends, in seconds. */
const shortest = 1

/** The same part with one end elsewhere. `seconds` is how long the whole is. */
export function withEdge({ from, to }: Part, edge: RangeEdge, share: number, seconds: number): Part {
  const least = seconds > 0 ? shortest / seconds : 0
  return edge === 'from'
    ? { from: clamp(share, 0, Math.max(0, to - least)), to }
    : { from, to: clamp(share, Math.min(1, from + least), 1) }
}

/** A finger so near to an end takes hold of it. Further away the nearer end comes to the finger. */
const reachPixels = 20

export function edgeAt({ from, to }: Part, share: number, width: number): { edge: RangeEdge; jumps: boolean } {
  const [toStart, toEnd] = [from, to].map((edge) => Math.abs(share - edge) * width) as [number, number]
  const edge = toStart < toEnd ? 'from' : 'to'
  return { edge, jumps: Math.min(toStart, toEnd) >= reachPixels }
}
