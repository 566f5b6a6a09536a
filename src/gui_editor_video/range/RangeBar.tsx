import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import styles from '@/gui_editor_video/range/RangeBar.module.css'
import { edgeAt, type RangeEdge, withEdge } from '@/gui_editor_video/range/range'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { trimTimeline } from '@/gui_editor_video/timeline/painters'
import { timeCode } from '@/gui_editor_video/timeline/timeTexts'
import { Painting } from '@/gui_widgets/animated/Painting'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { cssColor } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const keyStep = 0.01

/** Which part of a clip a tool changes. The picture shows the end that moves, and playing repeats the part. */
export function RangeBar() {
  const texts = useTexts('common')
  const editor = useTexts('editor')
  const session = useFilmSession()
  const colors = useColorScheme()
  const range = useValue(session.range)
  const isPlaying = useValue(session.player.state) === 'playing'
  const seconds = useOf(({ span }) => span.to - span.from)
  const position = useOf(({ playhead, span }) => playhead.value - span.from)
  const bar = useRef<HTMLDivElement>(null)
  const held = useRef<RangeEdge | null>(null)
  if (!range) return null

  const change = (next: Part, edge: RangeEdge) => {
    if (isPlaying) session.player.pause()
    session.range.value = next
    session.seek(session.span.from + next[edge] * seconds)
  }
  const shareAt = ({ clientX }: PointerEvent) => {
    const { left, width } = bar.current!.getBoundingClientRect()
    return { share: clamp((clientX - left) / width), width }
  }
  const press = (event: PointerEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    const { share, width } = shareAt(event)
    const { edge, jumps } = edgeAt(range, share, width)
    held.current = edge
    if (jumps) change(withEdge(range, edge, share, seconds), edge)
  }
  const move = (event: PointerEvent) => {
    const edge = held.current
    if (edge) change(withEdge(range, edge, shareAt(event).share, seconds), edge)
  }
  const letGo = () => {
    if (held.current) session.seek(session.span.from + range.from * seconds)
    held.current = null
  }
  const edgeOf = (edge: RangeEdge) => {
    const step = (event: KeyboardEvent) => {
      const by = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1, PageDown: -10, PageUp: 10 }[event.key]
      if (!by) return
      event.preventDefault()
      change(withEdge(range, edge, range[edge] + by * keyStep, seconds), edge)
    }
    return (
      <span
        role="slider"
        tabIndex={0}
        className={styles.edge}
        style={{ left: `${range[edge] * 100}%` }}
        aria-label={edge === 'from' ? editor.startLabel : editor.endLabel}
        aria-valuenow={Math.round(range[edge] * 100)}
        aria-valuetext={timeCode(range[edge] * seconds)}
        onKeyDown={step}
      >
        <AppIcon
          icon={{ path: `assets/icons/${edge === 'from' ? 'start' : 'end'}Slider.svg`, package: 'gui_editor_video' }}
          size={16}
          label=""
        />
      </span>
    )
  }
  const [track, chosen, text] = [colors.surface3, colors.accent, colors.inkMuted].map(cssColor) as [
    string,
    string,
    string,
  ]
  return (
    <div className={styles.range}>
      <IconButton
        icon={isPlaying ? 'pause' : 'play'}
        label={isPlaying ? texts.pause : texts.play}
        size={36}
        onClick={() => session.togglePlaying()}
      />
      <div
        ref={bar}
        className={styles.bar}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={letGo}
        onPointerCancel={letGo}
      >
        <Painting
          paint={trimTimeline(
            { duration: seconds, start: range.from * seconds, end: range.to * seconds, position },
            { track, range: chosen, text },
            timeCode,
          )}
        />
        {edgeOf('from')}
        {edgeOf('to')}
      </div>
    </div>
  )
}
