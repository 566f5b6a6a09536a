import type { TransitionConfig, VideoProjectDocument } from '@/engine/film/film'
import { overlapsOf, shortestTransition } from '@/engine/film/times'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

const longestTransition = 3

/** How long the transition at a clip's end can be: what its neighbours' transitions take of the two clips is theirs. */
export function mostTransition({ videoClips }: Film, id: string): number {
  const at = videoClips.findIndex(({ clipId }) => clipId === id)
  const [clip, next] = [videoClips[at], videoClips[at + 1]]
  if (!clip || !next) return 0
  const overlaps = overlapsOf(videoClips)
  const room = Math.min(clip.durationSec - (overlaps[at - 1] ?? 0), next.durationSec - (overlaps[at + 1] ?? 0))
  return clamp(room, shortestTransition, longestTransition)
}

/** Lets a clip become the next one in another way; without one there is a cut. */
export function setTransition(film: Film, id: string, transition: TransitionConfig | undefined): Film {
  const next = withItem(film, id, (item) => (item.transition === transition ? item : { ...item, transition }))
  return edited(film, next, `transition ${id}`)
}
