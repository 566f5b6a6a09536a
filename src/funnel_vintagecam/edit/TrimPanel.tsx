/*
 * Draws the trim bar of a clip and turns drags and arrow keys into a new start or end. A press
 * decides what is grabbed, a handle or the playhead; moves then apply to that until the finger
 * lifts. Trim values travel as shares of the clip through onChange, while the player is sought in
 * seconds so that the picture follows the finger.
 */
import { type PointerEvent, useRef } from 'react'
import type { ClipPlayer } from '@/engine/film/types'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import { formatClipTime } from '@/funnel_vintagecam/gallery/months'
import type { VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const atStart = new ValueNotifier(0)
/** A finger this near to a handle means it. */
const grabPixels = 22

/** At least a second stays, or three hundredths of a long clip. */
const leastSpan = (seconds: number): number => clamp(Math.max(0.03, 1 / seconds))

/**
 * The start stops short of the end by the least span. For a clip of 10 s that is 0.1, so with an
 * end of 0.6 the start gets no farther than 0.5; for 100 s it is 0.03, which is 3 s. A clip
 * shorter than a second can't be trimmed: its start stays 0.
 */
export const movedStart = (start: number, end: number, seconds: number): number =>
  clamp(start, 0, Math.max(0, end - leastSpan(seconds)))
/**
 * The mirror of the start: for a clip of 10 s that starts at 0.3, the end goes no lower than 0.4.
 */
export const movedEnd = (start: number, end: number, seconds: number): number =>
  clamp(end, Math.min(1, start + leastSpan(seconds)), 1)

interface TrimPanelProps {
  record: VintageCamEditRecord
  seconds: number
  player: ClipPlayer | null
  onChange: (part: Partial<VintageCamEditRecord>) => void
}

/** Which part of a clip plays, and where it stands. */
export function TrimPanel({ record: { trimStart, trimEnd }, seconds, player, onChange }: TrimPanelProps) {
  const texts = useTexts('vintagecam')
  const position = useValue(player?.position ?? atStart)
  // Set by the press and cleared on release or cancel. While it is null, a mouse merely passing
  // over the bar changes nothing.
  const grabbed = useRef<'start' | 'end' | 'place' | null>(null)

  const apply = (event: PointerEvent<HTMLElement>) => {
    // The current target is the bar even when the press lands on a handle inside it, so shares are
    // measured against the full width.
    const { left, width } = event.currentTarget.getBoundingClientRect()
    const share = clamp((event.clientX - left) / width)
    if (grabbed.current === 'start') {
      const next = movedStart(share, trimEnd, seconds)
      onChange({ trimStart: next })
      player?.seek(next * seconds)
    } else if (grabbed.current === 'end') {
      const next = movedEnd(trimStart, share, seconds)
      onChange({ trimEnd: next })
      // Seeks slightly before the new end, so that the picture shown still belongs to the kept
      // part.
      player?.seek(Math.max(0, next * seconds - 0.04))
    } else if (grabbed.current === 'place') player?.seek(clamp(share, trimStart, trimEnd) * seconds)
  }
  const down = (event: PointerEvent<HTMLElement>) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    const x = event.clientX - left
    const [toStart, toEnd] = [Math.abs(x - trimStart * width), Math.abs(x - trimEnd * width)]
    // On a bar 300 px wide with the trim from 0.1 to 0.2, the handles are at 30 and 60. A press at
    // 42 is 12 and 18 away and takes the start; one at 100 is 40 from the nearer handle and moves
    // the playhead. A tie goes to the start.
    grabbed.current = Math.min(toStart, toEnd) > grabPixels ? 'place' : toEnd < toStart ? 'end' : 'start'
    event.currentTarget.setPointerCapture(event.pointerId)
    player?.pause()
    // Applied at once, so a tap without any move already has its effect.
    apply(event)
  }
  const up = () => {
    grabbed.current = null
  }
  const keys = (handle: 'start' | 'end') => (event: React.KeyboardEvent) => {
    const by = { ArrowLeft: -0.1, ArrowRight: 0.1 }[event.key]
    if (!by) return
    event.preventDefault()
    // An arrow key moves a handle by a tenth of a second whatever the length; in a clip of 20 s
    // that is a share of 0.005.
    const share = by / seconds
    onChange(
      handle === 'start'
        ? { trimStart: movedStart(trimStart + share, trimEnd, seconds) }
        : { trimEnd: movedEnd(trimStart, trimEnd + share, seconds) },
    )
  }
  const handle = (side: 'start' | 'end', share: number) => (
    <span
      role="slider"
      tabIndex={0}
      aria-label={side === 'start' ? texts.trimStart : texts.trimEnd}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(share * 100)}
      aria-valuetext={formatClipTime(share * seconds)}
      className={styles.handle}
      style={{ left: `${share * 100}%` }}
      onKeyDown={keys(side)}
    />
  )
  return (
    <section className={styles.trim}>
      <p>
        {texts.trimRangeWithSeconds({
          start: formatClipTime(trimStart * seconds),
          end: formatClipTime(trimEnd * seconds),
          seconds: Math.round((trimEnd - trimStart) * seconds),
        })}
      </p>
      {/* Times run from left to right in every language. */}
      <div
        dir="ltr"
        className={styles.trimBar}
        onPointerDown={down}
        onPointerMove={apply}
        onPointerUp={up}
        onPointerCancel={up}
      >
        <span className={styles.kept} style={{ left: `${trimStart * 100}%`, right: `${(1 - trimEnd) * 100}%` }} />
        <span className={styles.playhead} style={{ left: `${clamp(position / seconds) * 100}%` }} />
        {handle('start', trimStart)}
        {handle('end', trimEnd)}
      </div>
    </section>
  )
}
