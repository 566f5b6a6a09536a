/*
 * Ties the range and playhead of the session to a bar with two ends and a play button. The range
 * is in shares of the span, the playhead in seconds of the film, so the handlers multiply by the
 * length of the span and add its start.
 */
import styles from '@/gui_editor_video/range/RangeBar.module.css'
import { type RangeEdge, withEdge } from '@/gui_editor_video/range/range'
import { SpanBar } from '@/gui_editor_video/range/SpanBar'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/**
 * Which part of a clip a tool changes. The picture shows the end that moves, a finger between them moves the playhead, and
 * playing repeats the part.
 */
export function RangeBar() {
  const texts = useTexts('common')
  const session = useFilmSession()
  const range = useValue(session.range)
  const isPlaying = useValue(session.player.state) === 'playing'
  const seconds = useOf(({ span }) => span.to - span.from)
  const position = useOf(({ playhead, span }) => playhead.value - span.from)
  // Stays below the hooks, which React needs in the same order on every render.
  if (!range) return null

  const change = (edge: RangeEdge, share: number) => {
    if (isPlaying) session.player.pause()
    const next = withEdge(range, edge, share, seconds)
    session.range.value = next
    // Seeks to where the end came to rest, not to the finger: with 4 seconds and `to` at 0.75,
    // dragging `from` to 0.9 leaves it at 0.5, 2 seconds into the span.
    session.seek(session.span.from + next[edge] * seconds)
  }
  const seek = (share: number) => {
    if (isPlaying) session.player.pause()
    session.seek(session.span.from + share * seconds)
  }
  return (
    <div className={styles.range}>
      <IconButton
        icon={isPlaying ? 'pause' : 'play'}
        label={isPlaying ? texts.pause : texts.play}
        size={36}
        onClick={() => session.togglePlaying()}
      />
      <SpanBar
        part={range}
        seconds={seconds}
        position={position}
        label={timeCode}
        onChange={change}
        onSeek={seek}
        onEnd={() => session.seek(session.span.from + range.from * seconds)}
      />
    </div>
  )
}
