/*
 * Renders the button that stands for one item on the timeline, and the edges beside it once the
 * item is chosen. The element goes to the stage under the item's id, taps go to the stage's view,
 * and Shift with an arrow key becomes an edit of the film through the session.
 */
import { type KeyboardEvent, memo, useCallback } from 'react'
import type { VideoProjectDocument } from '@/engine/film/film'
import { moveClip, moveItem, stepRow } from '@/gui_editor_video/film/edits/move'
import type { Found } from '@/gui_editor_video/film/timeline'
import { useFilmSession, useOfFilm } from '@/gui_editor_video/session/useFilm'
import { itemMark } from '@/gui_editor_video/timeline/fingers'
import { toldName } from '@/gui_editor_video/timeline/itemNames'
import { TileEdges } from '@/gui_editor_video/timeline/TileEdges'
import styles from '@/gui_editor_video/timeline/Timeline.module.css'
import type { TimelineStage } from '@/gui_editor_video/timeline/TimelineStage'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface TileProps {
  found: Found
  stage: TimelineStage
}

/** By a key press, in seconds. */
const keyStep = 0.1

/** What Shift and an arrow key do to an item. */
function movedByKey(film: VideoProjectDocument, { item, list }: Found, key: string): VideoProjectDocument {
  // One key gives one direction at most: ArrowLeft is [-1, 0], ArrowDown is [0, 1], and any other
  // key is [0, 0], which leaves the film as it is.
  const [across, down] = [{ ArrowLeft: -1, ArrowRight: 1 }[key] ?? 0, { ArrowUp: -1, ArrowDown: 1 }[key] ?? 0] as (
    | -1
    | 0
    | 1
  )[]
  const id = item.clipId
  // Captions stand where their words are.
  if (item.captionCues) return film
  // Clips are moved by their place in the order, not by seconds, and have no rows to change
  // between: the second of three goes from index 1 to 2 with ArrowRight.
  if (list === 'videoClips')
    return across ? moveClip(film, id, film.videoClips.findIndex(({ clipId }) => clipId === id) + across) : film
  // The item is looked up in the film being edited, since the tile's own copy may have an older
  // start. From there a press to the right takes 2 s to 2.1 s.
  const now = film[list].find(({ clipId }) => clipId === id)!
  if (down) return stepRow(film, id, down)
  return across ? moveItem(film, id, now.startSec + across! * keyStep) : film
}

/** The button over an item's tile. The stage puts it into its place and draws what lies in it. */
export const Tile = memo(function Tile({ found, stage }: TileProps) {
  const { item } = found
  const id = item.clipId
  const texts = useTexts('video')
  const session = useFilmSession()
  const isChosen = useValue(session.selected) === id
  const isBroken = useValue(session.player.broken).includes(id)
  const name = useOfFilm((film) => toldName(film, item))
  // Kept the same between renders: with a new function each time, React would detach the element
  // from the stage and attach it again.
  const put = useCallback((element: HTMLElement | null) => stage.put(id, element), [stage, id])
  const press = (event: KeyboardEvent) => {
    // Leaves before preventDefault, so other keys, and arrows without Shift, keep what they do in
    // the browser.
    if (!event.shiftKey || !event.key.startsWith('Arrow') || stage.view.isWorking) return
    event.preventDefault()
    session.change((film) => movedByKey(film, found, event.key))
  }
  return (
    <>
      <button
        ref={put}
        type="button"
        className={styles.tile}
        {...{ [itemMark]: id }}
        aria-label={name}
        aria-pressed={isChosen}
        aria-keyshortcuts="Shift+ArrowLeft Shift+ArrowRight"
        onClick={() => isSecondTap() || stage.view.tap(found)}
        onKeyDown={press}
      >
        {isBroken && <AppIcon icon="brokenImage" label={texts.clipCannotBeUsed({ name })} />}
      </button>
      {isChosen && <TileEdges found={found} stage={stage} />}
    </>
  )
})
