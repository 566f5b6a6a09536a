/*
 * Renders the frame around the chosen item, with its keyframes and a slider at each end. The
 * frame's element goes to the stage, which also holds the tile. Key presses on an end trim the
 * shown film directly, while dragging relies on the edge mark that each slider carries.
 */
import { type KeyboardEvent, useCallback } from 'react'
import { endOf } from '@/engine/film/times'
import { trimEnd, trimStart } from '@/gui_editor_video/film/edits/trim'
import type { Found } from '@/gui_editor_video/film/timeline'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { useFilmSession, useOfFilm, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import type { Edge } from '@/gui_editor_video/timeline/drags'
import { edgeMark } from '@/gui_editor_video/timeline/fingers'
import { placedName } from '@/gui_editor_video/timeline/itemNames'
import { KeyframeMarks } from '@/gui_editor_video/timeline/KeyframeMarks'
import styles from '@/gui_editor_video/timeline/Timeline.module.css'
import type { TimelineStage } from '@/gui_editor_video/timeline/TimelineStage'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The frame of the chosen item, whose ends can be dragged while no tool works on it. */
export function TileEdges({ found, stage }: { found: Found; stage: TimelineStage }) {
  const texts = useTexts('video')
  const session = useFilmSession()
  const isWorking = useValue(session.state).tool !== null
  // The session's selected item comes first, and the tile's own stands in when there is none. The
  // id is still taken from the tile, so trims and the stage's key stay with it.
  const item = useSelectedItem() ?? found.item
  const id = found.item.clipId
  const name = useOfFilm((film) => placedName(film, item))
  // The suffix keeps this entry apart from the tile's button, which the stage holds under the bare
  // id.
  const put = useCallback((element: HTMLElement | null) => stage.put(`${id} edges`, element), [stage, id])
  const edgeOf = (edge: Edge) => {
    const seconds = edge === 'start' ? item.startSec : endOf(item)
    const press = (event: KeyboardEvent) => {
      // Steps are counted in frames: an arrow moves the end by one, a page key by 30. Other keys
      // give undefined and pass through untouched, so Tab still leaves the slider.
      const step = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1, PageDown: -30, PageUp: 30 }[event.key]
      if (!step) return
      event.preventDefault()
      const trim = edge === 'start' ? trimStart : trimEnd
      // The trim starts from the film as shown, so it builds on a change that is visible but not
      // yet kept.
      session.show(trim(session.shown.value, id, seconds + step * oneFrame))
      session.keepSoon()
    }
    return (
      <span
        role="slider"
        tabIndex={0}
        className={styles.edge}
        {...{ [edgeMark]: edge }}
        aria-label={edge === 'start' ? texts.startOfItem({ item: name }) : texts.endOfItem({ item: name })}
        aria-valuenow={Number(seconds.toFixed(2))}
        aria-valuetext={timeCode(seconds)}
        onKeyDown={press}
      />
    )
  }
  // The order of the children is also the order for Tab: start, keyframes, end.
  return (
    <div ref={put} className={styles.edges}>
      {!isWorking && edgeOf('start')}
      <span className={styles.frame} />
      <KeyframeMarks item={item} view={stage.view} />
      {!isWorking && edgeOf('end')}
    </div>
  )
}
