import type { Part } from '@/gui_editor_video/film/edits/speed'
import { clamp } from '@/platform/numbers'

export type RangeEdge = 'from' | 'to'

/** So much of a clip is left between the ends, in seconds. */
const shortestPart = 1

/** The same part with one end elsewhere. `seconds` is how long the whole is. */
export function withEdge(
  { from, to }: Part,
  edge: RangeEdge,
  share: number,
  seconds: number,
  shortest = shortestPart,
): Part {
  const least = seconds > 0 ? shortest / seconds : 0
  return edge === 'from'
    ? { from: clamp(share, 0, Math.max(0, to - least)), to }
    : { from, to: clamp(share, Math.min(1, from + least), 1) }
}

export const bothEdges: readonly RangeEdge[] = ['from', 'to']

/** A finger so near to an end takes hold of it. Further away the nearer end comes to the finger. */
const reachPixels = 20

/** Which of the ends that can be moved a finger takes. */
export function edgeAt(
  part: Part,
  share: number,
  width: number,
  edges = bothEdges,
): { edge: RangeEdge; jumps: boolean } {
  const away = (edge: RangeEdge) => Math.abs(share - part[edge]) * width
  const edge = edges.reduce((nearest, one) => (away(one) <= away(nearest) ? one : nearest))
  return { edge, jumps: away(edge) >= reachPixels }
}
