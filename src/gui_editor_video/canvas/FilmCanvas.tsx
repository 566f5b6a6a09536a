import { useEffect, useRef } from 'react'
import styles from '@/gui_editor_video/canvas/FilmCanvas.module.css'
import { useFilm, useFilmSession } from '@/gui_editor_video/session/useFilm'

/** The picture of the film, as large as its place allows. */
export function FilmCanvas() {
  const { player } = useFilmSession()
  const { canvasWidth, canvasHeight } = useFilm()
  const host = useRef<HTMLDivElement>(null)
  useEffect(() => player.mount(host.current!), [player])
  return (
    <div className={styles.stage}>
      <div ref={host} className={styles.picture} style={{ aspectRatio: `${canvasWidth} / ${canvasHeight}` }} />
    </div>
  )
}
