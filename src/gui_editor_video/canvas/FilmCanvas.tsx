/*
 * Lays the player's picture, the stage's overlay and the placing layer over one another. The
 * overlay's element goes into the stage, where Placing measures it to turn finger positions into
 * shares of the picture. The shape of the picture reaches the stylesheet as a custom property.
 */
import { type CSSProperties, useEffect, useRef } from 'react'
import { useStage } from '@/editing/canvas/stage'
import styles from '@/gui_editor_video/canvas/FilmCanvas.module.css'
import { Placing } from '@/gui_editor_video/canvas/Placing'
import { find } from '@/gui_editor_video/film/timeline'
import { filmTool } from '@/gui_editor_video/filmMenu'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { useValue } from '@/platform/notifier'

/** The picture of the film, as large as its place allows, and what lies on it at hand. */
export function FilmCanvas({ view }: { view: TimelineView }) {
  const { player, state, alone } = useFilmSession()
  const { setOverlay } = useStage()
  const { tool } = useValue(state)
  const isAlone = useValue(alone) !== null
  // Without a tool things can be placed; with one, only if its menu entry says so. A clip that
  // shows alone rules it out in both cases.
  const isPlaced = !isAlone && (!tool || filmTool(tool.kind)?.places === true)
  const ratio = useOf(({ shown: { value: film }, alone }) => {
    // A clip that shows alone has its own shape.
    const item = find(film, alone.value)?.item
    // A source height of zero or none falls back to the canvas; 640 by 360 gives about 1.78.
    return item?.sourceHeight ? item.sourceWidth / item.sourceHeight : film.canvasWidth / film.canvasHeight
  })
  const isOpening = useValue(player.state) === 'opening'
  const host = useRef<HTMLDivElement>(null)
  // Effects run once the element exists, so the ref is set; what mount returns serves React as the
  // cleanup.
  useEffect(() => player.mount(host.current!), [player])
  return (
    <div className={styles.stage}>
      <div className={styles.picture} style={{ '--ratio': ratio } as CSSProperties}>
        <div className={styles.film} data-opening={isOpening} data-alone={isAlone}>
          <div ref={host} className={styles.frame} />
        </div>
        <div ref={setOverlay} className={styles.overlay} />
      </div>
      {isPlaced && <Placing view={view} />}
    </div>
  )
}
