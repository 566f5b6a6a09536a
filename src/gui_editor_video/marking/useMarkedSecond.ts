import { useEffect, useState } from 'react'
import type { TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useLatest } from '@/gui_widgets/animated/onScreen'

/** After so long nothing moves any more. */
const settleMs = 500

/**
 * The frame that is marked: that at which the playhead rests. It comes back from where the ends of the part were chosen,
 * and from anywhere while it is held. `onLeave` is told before another frame takes its place.
 */
export function useMarkedSecond(
  item: TimelineItem,
  isHeld: boolean,
  onLeave?: () => void,
): { second: number; isElsewhere: boolean } {
  const session = useFilmSession()
  const [playhead, setPlayhead] = useState(session.playhead.value)
  const [isElsewhere, setElsewhere] = useState(false)
  const latest = useLatest({ playhead, isHeld, onLeave })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    let isChoosing = false
    const settle = () => {
      if (session.player.state.value === 'playing') return
      const { playhead, isHeld, onLeave } = latest.current
      if (isChoosing || isHeld) session.seek(playhead)
      else if (session.playhead.value !== playhead) {
        onLeave?.()
        setPlayhead(session.playhead.value)
      }
      isChoosing = false
      setElsewhere(false)
    }
    const moved = () => {
      clearTimeout(timer)
      setElsewhere(session.playhead.value !== latest.current.playhead)
      timer = setTimeout(settle, settleMs)
    }
    const stops = [
      session.playhead.listen(moved),
      session.player.state.listen(moved),
      session.range.listen(() => {
        isChoosing = true
        // A tool that opens sets its part, too, and moves nothing.
        queueMicrotask(() => {
          isChoosing &&= session.playhead.value !== latest.current.playhead
        })
      }),
    ]
    return () => {
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [session, latest])
  return { second: fileSecond(item, playhead - item.startSec), isElsewhere }
}
