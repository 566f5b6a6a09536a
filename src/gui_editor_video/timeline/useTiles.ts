import { useRef, useSyncExternalStore } from 'react'
import { itemLists, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import type { Found } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'

/** What a tile's button shows of its item. Where it stands and how long it is, the stage knows. */
const look = ['clipId', 'label', 'text', 'captionCues', 'stickerAssetPath', 'transition', 'keyframeTimes'] as const

const looksAlike = (one: TimelineItem, other: TimelineItem): boolean =>
  one === other || look.every((key) => one[key] === other[key])

/** All items; the same list as before while none of them looks different. */
export function tilesOf(film: VideoProjectDocument, before: readonly Found[]): readonly Found[] {
  const tiles = itemLists.flatMap((list) => film[list].map((item): Found => ({ list, item })))
  const kept = tiles.map((tile, at) => {
    const old = before[at]
    return old && old.list === tile.list && looksAlike(old.item, tile.item) ? old : tile
  })
  return kept.length === before.length && kept.every((tile, at) => tile === before[at]) ? before : kept
}

/** The items, of which React draws those anew that look different: a finger on its way changes none. */
export function useTiles({ shown }: FilmSession): readonly Found[] {
  const last = useRef<readonly Found[]>([])
  return useSyncExternalStore(
    (changed) => shown.listen(changed),
    () => {
      last.current = tilesOf(shown.value, last.current)
      return last.current
    },
  )
}
