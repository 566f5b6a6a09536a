import { type CSSProperties, useEffect, useRef } from 'react'
import { useStage } from '@/editing/canvas/stage'
import styles from '@/gui_editor_video/canvas/FilmCanvas.module.css'
import { find } from '@/gui_editor_video/film/timeline'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'

/** The picture of the film, as large as its place allows. */
export function FilmCanvas() {
  const { player } = useFilmSession()
  const { setOverlay } = useStage()
  const ratio = useOf(({ shown: { value: film }, alone }) => {
    // A clip that shows alone has its own shape.
    const item = find(film, alone.value)?.item
    return item?.sourceHeight ? item.sourceWidth / item.sourceHeight : film.canvasWidth / film.canvasHeight
  })
  const host = useRef<HTMLDivElement>(null)
  useEffect(() => player.mount(host.current!), [player])
  return (
    <div className={styles.stage}>
      <div className={styles.picture} style={{ '--ratio': ratio } as CSSProperties}>
        <div ref={host} className={styles.film} />
        <div ref={setOverlay} className={styles.overlay} />
      </div>
    </div>
  )
}
