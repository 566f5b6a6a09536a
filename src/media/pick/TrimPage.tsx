/*
 * Lets a person slide a video's frames beneath a fixed window and closes with the start of the
 * part under it. `TrimPage` holds that start in seconds; `TrimBar` derives it from the scroll
 * offset, and `useLoopedPart` makes the preview repeat from it. The back button closes without a
 * value.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import type { RouteArguments } from '@/app/routing/pages'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useClose } from '@/gui_widgets/routeContext'
import { FrameStrip } from '@/gui_widgets/video/FrameStrip'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/pick/TrimPage.module.css'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { clamp } from '@/platform/numbers'
import type { Player } from '@/platform/player'

/** The share of the bar's width that the chosen part takes. */
const windowShare = 0.6
/**
 * Each new start begins this wait again, so the player is not asked to seek for every scroll
 * event.
 */
const settleMs = 80

interface TrimPageProps {
  source: string
  seconds: number
  /** How long the chosen part is. */
  clipSeconds: number
  start?: number
}

/** Lets a person choose which part of a video is used. Closes with its start in seconds. */
function TrimPage({ source, seconds, clipSeconds, start: given = 0 }: TrimPageProps) {
  const texts = useTexts('common')
  const close = useClose<number>()
  // The latest start that leaves room for a whole part: 12 s of video and a part of 5 s give 7. A
  // video shorter than the part gives 0.
  const last = Math.max(0, seconds - clipSeconds)
  const [start, setStart] = useState(clamp(given, 0, last))
  const [player, setPlayer] = useState<Player | null>(null)
  useEffect(() => logScreenView('tpl_trim'), [])
  useLoopedPart(player, start, clipSeconds)
  return (
    <div className={styles.page}>
      <div className={styles.preview}>
        <MediaImage src={source} fit="contain" looping onReady={setPlayer} />
      </div>
      <div className={styles.panel}>
        <header className={styles.header}>
          <IconButton icon="back_arrow" directional label={texts.back} onClick={() => close()} />
          <h1 className="textStyle08">{texts.cutVideo}</h1>
          <IconButton icon="done" label={texts.done} onClick={() => close(start)} />
        </header>
        <p className={styles.reason}>{texts.onlySomeSeconds({ seconds: Number(clipSeconds.toFixed(1)) })}</p>
        <TrimBar source={source} seconds={seconds} clipSeconds={clipSeconds} start={start} onChange={setStart} />
      </div>
    </div>
  )
}

/** Plays only the chosen part, over and over; a new one begins a moment after the last movement. */
function useLoopedPart(player: Player | null, start: number, clipSeconds: number): void {
  useEffect(() => {
    if (!player) return
    const timer = setTimeout(() => void player.seek(start), settleMs)
    let seeking = false
    const stop = player.state.listen(({ position }) => {
      // With a start of 3 and a part of 5 s, a position of 8 or more jumps back to 3. Positions
      // that arrive during that seek are ignored, or each would begin another one.
      if (seeking || position < start + clipSeconds) return
      seeking = true
      void player.seek(start).finally(() => {
        seeking = false
      })
    })
    // Drops a pending seek to the old start and the listener that still compares with the old end.
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [player, start, clipSeconds])
}

interface TrimBarProps extends Required<TrimPageProps> {
  onChange: (start: number) => void
}

/** The video's frames slide beneath a window that is as long as the part. */
function TrimBar({ source, seconds, clipSeconds, start, onChange }: TrimBarProps) {
  const texts = useTexts('common')
  const scroller = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(0)
  // The window spans exactly one part: a bar of 400 pixels and a part of 5 s give 240 / 5 = 48.
  // The fallback of 1 avoids dividing by zero.
  const pixelsPerSecond = clipSeconds > 0 ? (width * windowShare) / clipSeconds : 1
  const latest = useLatest({ start, pixelsPerSecond })

  useLayoutEffect(() => {
    const element = scroller.current!
    const observer = new ResizeObserver(() => setWidth(element.clientWidth))
    observer.observe(element)
    // Measured at once, so that the strip is rendered before the first paint.
    setWidth(element.clientWidth)
    return () => observer.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width shows the same part elsewhere
  useLayoutEffect(() => {
    // Runs for a new width, not for each new start, which would interfere with the person's own
    // scrolling. At 48 pixels per second a start of 3 s lands on 144.
    scroller.current!.scrollLeft = latest.current.start * latest.current.pixelsPerSecond
  }, [width, latest])

  return (
    <div className={styles.bar}>
      <section
        ref={scroller}
        className={styles.scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys scroll it
        tabIndex={0}
        aria-label={texts.cutVideo}
        onScroll={({ currentTarget }) => {
          // Until the bar is measured the scale can be 0, and 0 / 0 would report NaN. Afterwards
          // 144 pixels at 48 per second report 3 s, and the clamp holds overscrolling within the
          // valid starts.
          if (width) onChange(clamp(currentTarget.scrollLeft / pixelsPerSecond, 0, Math.max(0, seconds - clipSeconds)))
        }}
      >
        <div className={styles.frames} style={{ paddingInline: (width * (1 - windowShare)) / 2 }}>
          {width > 0 && (
            <FrameStrip
              frames={thumbnailPlayer()}
              group={`tpl_trim_${source}`}
              source={source}
              seconds={seconds}
              pixelsPerSecond={pixelsPerSecond}
              thumbWidth={60}
              height={60}
            />
          )}
        </div>
      </section>
      <span className={styles.window} style={{ inlineSize: `${windowShare * 100}%` }}>
        {texts.secondsUnitShort({ seconds: clipSeconds.toFixed(1) })}
      </span>
    </div>
  )
}

/** The page from its arguments; nothing when one is missing. */
export function buildTrimPage(args: RouteArguments) {
  const { sourcePath, sourceDurationSec, slotMinDurationSec, initialTrimStartSec } = args
  if (typeof sourcePath !== 'string' || typeof sourceDurationSec !== 'number' || typeof slotMinDurationSec !== 'number')
    return null
  // Unlike the three arguments above, a missing start does not prevent the page. `TrimPage` clamps
  // one that is out of range.
  const start = typeof initialTrimStartSec === 'number' ? initialTrimStartSec : 0
  return <TrimPage source={sourcePath} seconds={sourceDurationSec} clipSeconds={slotMinDurationSec} start={start} />
}
