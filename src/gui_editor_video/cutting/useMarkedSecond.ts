import { useEffect, useState } from 'react'
import type { TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useLatest } from '@/gui_widgets/animated/onScreen'

/** After so long nothing moves any more. */
const settleMs = 500

/**
 * The frame that is marked: that at which the playhead rests. Once something is marked on it, the playhead comes back to it
 * whenever it was elsewhere, as while the ends of the part are chosen.
 */
export function useMarkedSecond(item: TimelineItem, isMarked: boolean): { second: number; isElsewhere: boolean } {
  const session = useFilmSession()
  const [playhead, setPlayhead] = useState(session.playhead.value)
  const [isElsewhere, setElsewhere] = useState(false)
  const latest = useLatest({ playhead, isMarked })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    let isChoosing = false
    const settle = () => {
      if (session.player.state.value === 'playing') return
      const { playhead, isMarked } = latest.current
      if (isMarked || isChoosing) session.seek(playhead)
      else setPlayhead(session.playhead.value)
      isChoosing = false
      setElsewhere(false)
    }
    const moved = () => {
      clearTimeout(timer)
      if (session.playhead.value === latest.current.playhead) return
      setElsewhere(true)
      timer = setTimeout(settle, settleMs)
    }
    const stops = [
      session.playhead.listen(moved),
      session.player.state.listen(moved),
      session.range.listen(() => {
        isChoosing = true
      }),
    ]
    return () => {
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [session, latest])
  return { second: fileSecond(item, playhead - item.startSec), isElsewhere }
}
