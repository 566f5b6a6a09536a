import { useEffect, useRef } from 'react'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { tween } from '@/gui_widgets/animated/clock'
import { easeInOut } from '@/gui_widgets/animated/curves'
import type { Stop } from '@/platform/notifier'

/**
 * Shows what lies on the way of a change, from 0 to 1, such as a clip that turns. Whoever keeps the film meanwhile gets the
 * end of it.
 */
export function useGlide(durationMs: number): (draw: (share: number) => void) => void {
  const { gliding } = useFilmSession()
  const end = useRef<Stop>(() => {})
  useEffect(() => () => end.current(), [])
  return (draw) => {
    end.current()
    let isOver = false
    const stop = tween(
      durationMs,
      (share) => draw(easeInOut(share)),
      () => {
        isOver = true
        end.current()
      },
    )
    // For people who want no motion it is there already.
    if (isOver) return
    const glide = {
      arrive() {
        glide.stop()
        draw(1)
      },
      stop() {
        stop()
        gliding.delete(glide)
      },
    }
    gliding.add(glide)
    end.current = glide.stop
  }
}
