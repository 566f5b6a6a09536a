/*
 * Draws a stretch of time with a chosen part, whose ends move by pointer or by keys. It keeps no
 * copy of the part: a wish goes out through `onChange`, and the ends move once a new `part` comes
 * in. A press decides what is held, moves act on that, and letting go clears it.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import styles from '@/gui_editor_video/range/RangeBar.module.css'
import { bothEdges, edgeAt, type RangeEdge } from '@/gui_editor_video/range/range'
import { trimTimeline } from '@/gui_editor_video/timeline/painters'
import { Painting } from '@/gui_widgets/animated/Painting'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { cssColor } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

/**
 * The share that an arrow key moves an end by; page keys take ten times as much. Of 20 seconds
 * that is 0.2 and 2 seconds.
 */
const keyStep = 0.01

interface SpanBarProps {
  /** In shares of the whole. */
  part: Part
  /** How long the whole is. */
  seconds: number
  /** What plays now, in seconds of the whole. */
  position?: number
  /** The ends that can be moved. */
  edges?: readonly RangeEdge[]
  label: (seconds: number) => string
  /**
   * The share is a wish that the receiver has to bound: ArrowLeft on an end at 0 asks for -0.01.
   */
  onChange: (edge: RangeEdge, share: number) => void
  /** A finger lets go of an end. */
  onEnd?: () => void
  /** A finger away from both ends moves to that share of the whole; without this the nearer end comes to it. */
  onSeek?: (share: number) => void
}

/** A part of some time, whose ends can be dragged. */
export function SpanBar({ part, seconds, position, edges = bothEdges, label, onChange, onEnd, onSeek }: SpanBarProps) {
  const { startLabel, endLabel } = useTexts('editor')
  const colors = useColorScheme()
  const bar = useRef<HTMLDivElement>(null)
  // A ref, so that a move right after the press reads the new value without waiting for a render.
  const held = useRef<RangeEdge | 'between' | null>(null)

  const shareAt = ({ clientX }: PointerEvent) => {
    const { left, width } = bar.current!.getBoundingClientRect()
    return { share: clamp((clientX - left) / width), width }
  }
  const press = (event: PointerEvent) => {
    // Moves and the release still reach the bar when the finger slides off it.
    event.currentTarget.setPointerCapture(event.pointerId)
    const { share, width } = shareAt(event)
    const { edge, jumps } = edgeAt(part, share, width, edges)
    // On a bar 200 pixels wide with a part from 0.25 to 0.75, a press at 80 is 30 pixels from the
    // start, too far to grab it. With `onSeek` the playhead goes to 0.4, otherwise the start does
    // and stays held. A press near an end reports nothing until the finger moves.
    held.current = jumps && onSeek ? 'between' : edge
    if (jumps) (onSeek ?? ((to) => onChange(edge, to)))(share)
  }
  const move = (event: PointerEvent) => {
    const { share } = shareAt(event)
    if (held.current === 'between') onSeek?.(share)
    else if (held.current) onChange(held.current, share)
  }
  const letGo = () => {
    // Also runs when the browser cancels the pointer. A drag between the ends finishes without
    // `onEnd`.
    if (held.current && held.current !== 'between') onEnd?.()
    held.current = null
  }
  const step = (event: KeyboardEvent, edge: RangeEdge) => {
    const by = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1, PageDown: -10, PageUp: 10 }[event.key]
    // Other keys keep what the browser does with them, such as Tab moving the focus.
    if (!by) return
    event.preventDefault()
    onChange(edge, part[edge] + by * keyStep)
  }
  const [track, range, text] = [colors.surface3, colors.accent, colors.inkMuted].map(cssColor) as [
    string,
    string,
    string,
  ]
  return (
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
          {
            ...{ duration: seconds, start: part.from * seconds, end: part.to * seconds, position },
            marks: edges.map((edge) => part[edge] * seconds),
          },
          { track, range, text },
          label,
        )}
      />
      {edges.map((edge) => (
        <span
          key={edge}
          role="slider"
          tabIndex={0}
          className={styles.edge}
          style={{ left: `${part[edge] * 100}%` }}
          aria-label={edge === 'from' ? startLabel : endLabel}
          aria-valuenow={Math.round(part[edge] * 100)}
          aria-valuetext={label(part[edge] * seconds)}
          onKeyDown={(event) => step(event, edge)}
        >
          <AppIcon icon={filmIcon(edge === 'from' ? 'startSlider' : 'endSlider')} size={16} label="" />
        </span>
      ))}
    </div>
  )
}
