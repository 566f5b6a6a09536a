import { useEffect, useMemo } from 'react'
import type { CanvasTransform } from '@/engine/film/film'
import type { Thing } from '@/gui_editor_video/canvas/things'
import { filledOrWhole } from '@/gui_editor_video/film/edits/place'
import { setTransform } from '@/gui_editor_video/film/edits/values'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { animate } from '@/gui_editor_video/timeline/TimelineView'
import type { Stop } from '@/platform/notifier'
import { mix } from '@/platform/numbers'

/** Two taps within this time are one. */
const doubleTapMs = 300
const fillMs = 280

/** Two quick taps on a text open it; on a clip they let it fill the canvas, or show whole again. */
export function useDoubleTap(session: FilmSession) {
  const taps = useMemo(() => {
    let last = { id: '', at: Number.NEGATIVE_INFINITY }
    let stop: Stop | null = null
    const end = () => {
      if (!stop) return
      stop()
      stop = null
      session.keep()
    }
    // By the clock of the fingers: a busy page hears of them late.
    const takes = (thing: Thing | undefined, ms: number): boolean => {
      const { clipId: id } = thing?.item ?? { clipId: '' }
      const isSecond = last.id === id && ms - last.at < doubleTapMs
      last = { id, at: isSecond ? Number.NEGATIVE_INFINITY : ms }
      const isText = thing?.item.text !== undefined && !thing.item.captionCues
      if (!isSecond || !(isText || thing?.list === 'videoClips')) return false
      session.selected.value = id
      if (isText) {
        session.begin('editText')
        return true
      }
      const from = thing.item.transform
      const to = filledOrWhole(session.kept, thing.item)
      const between = (share: number): CanvasTransform => ({
        ...to,
        dx: mix(from.dx, to.dx, share),
        dy: mix(from.dy, to.dy, share),
        scale: mix(from.scale, to.scale, share),
        rotation: mix(from.rotation, to.rotation, share),
      })
      stop = animate(fillMs, (share) => {
        session.preview((film) => setTransform(film, id, between(share)))
        if (share === 1) end()
      })
      return true
    }
    return { takes, end }
  }, [session])
  useEffect(() => taps.end, [taps])
  return taps
}
