import { useRef } from 'react'
import type { CanvasTransform } from '@/engine/film/film'
import type { Thing } from '@/gui_editor_video/canvas/things'
import { filledOrWhole } from '@/gui_editor_video/film/edits/place'
import { setTransform } from '@/gui_editor_video/film/edits/values'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useGlide } from '@/gui_editor_video/session/useGlide'
import { mix } from '@/platform/numbers'

/** Two taps within this time are one. */
const doubleTapMs = 300
const fillMs = 280

/**
 * Two quick taps on a text open it; on a clip they let it fill the canvas, or show whole again. Answers whether a tap was the
 * second one. Times are those of the fingers: a busy page hears of them late.
 */
export function useDoubleTap(session: FilmSession): (thing: Thing | undefined, ms: number) => boolean {
  const last = useRef({ id: '', at: Number.NEGATIVE_INFINITY })
  const glide = useGlide(fillMs)
  return (thing, ms) => {
    const id = thing?.item.clipId ?? ''
    const isSecond = last.current.id === id && ms - last.current.at < doubleTapMs
    last.current = { id, at: isSecond ? Number.NEGATIVE_INFINITY : ms }
    const isText = thing?.item.text !== undefined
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
    glide((share) => {
      session.preview((film) => setTransform(film, id, between(share)))
      if (share === 1) session.keep()
    })
    return true
  }
}
