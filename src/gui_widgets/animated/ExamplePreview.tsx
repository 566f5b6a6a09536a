/*
 * Plays a looping demonstration of a picture effect, chosen by the name of a transition.
 * ExamplePreview checks the number of media and hands them to one of the preview components, which
 * run on a shared kind of clock and write styles straight to their elements, so that a frame needs
 * no render. The combined effect reuses the split and the pulse one after the other, and moves on
 * when they call back at the end of their runs.
 */
import { useEffect, useRef, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { useClock } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/animated/ExamplePreview.module.css'
import {
  peaksAfter,
  pulseAt,
  pulseMs,
  splitMs,
  splitShare,
  wipeMs,
  wipeShare,
} from '@/gui_widgets/animated/examplePreviewTimes'
import { placeSplit, SplitPair } from '@/gui_widgets/animated/SplitPair'
import { MediaImage } from '@/gui_widgets/video/MediaImage'

/**
 * The list serves at run time and also yields the type. A new name is forced by the type to get an
 * entry in the table below, but its branch in ExamplePreview has to be added by hand.
 */
export const imageTransitions = ['slide', 'slide2', 'slideFancy', 'flash', 'slideAndFlash'] as const
export type ImageTransition = (typeof imageTransitions)[number]

interface ExamplePreviewProps {
  transition: ImageTransition
  media: readonly string[]
  /** Width divided by height; null takes the room there is. */
  aspectRatio?: number | null
  radius?: number
}

/**
 * The texts stand between the name and the count, as in "ImageTransition.slide requires two
 * images, but got 3".
 */
const wanted: Readonly<Record<ImageTransition, { fits: (count: number) => boolean; text: string }>> = {
  slide: { fits: (count) => count === 2, text: ' requires two images, but got ' },
  slide2: { fits: (count) => count === 2, text: ' requires two images, but got ' },
  slideFancy: { fits: (count) => count === 2, text: ' requires two image, but got ' },
  flash: { fits: (count) => count > 1, text: ' requires more than one image, but got ' },
  slideAndFlash: { fits: (count) => count > 2, text: ' requires more than two image, but got ' },
}

/** Shows what a feature does with a small looping animation of its example media. */
export function ExamplePreview({ transition, media, aspectRatio = 1.93, radius = 0 }: ExamplePreviewProps) {
  const { fits, text } = wanted[transition]
  const wrong = !fits(media.length)
  useEffect(() => {
    // A wrong count is only logged; the preview is still drawn with what there is. The effect
    // depends on the length, so a new array of the same length does not log again.
    if (wrong) logWarning(`ImageTransition.${transition}${text}${media.length}`)
  }, [wrong, transition, text, media.length])
  // A missing medium is an empty path, which draws a dark box.
  const [first = '', second = ''] = media
  // A null ratio leaves aspectRatio unset and takes the full height instead, while an omitted one
  // becomes 1.93.
  return (
    <div
      className={styles.preview}
      style={{ aspectRatio: aspectRatio ?? undefined, height: aspectRatio ? undefined : '100%', borderRadius: radius }}
    >
      {transition === 'slide' && <BeforeAfterWipePreview firstMedia={first} secondMedia={second} />}
      {transition === 'slide2' && <BeforeAfterWipePreview firstMedia={first} secondMedia={second} fromFullReveal />}
      {transition === 'slideFancy' && <SplitSweepPreview firstMedia={first} secondMedia={second} />}
      {transition === 'flash' && <PulseSequencePreview media={media} />}
      {transition === 'slideAndFlash' && <SplitThenPulse media={media} />}
    </div>
  )
}

interface PairProps {
  firstMedia: string
  secondMedia: string
}

/** Reveals the first medium over the second from the left, behind a thin white line. */
function BeforeAfterWipePreview({
  firstMedia,
  secondMedia,
  fromFullReveal = false,
}: PairProps & { fromFullReveal?: boolean }) {
  const host = useRef<HTMLDivElement>(null)
  // The cast restores the pair that map widens to a plain array, so that it can be spread into the
  // last two arguments of wipeShare.
  const videos = [firstMedia, secondMedia].map((path) => mediaKindOf(path) === 'video') as [boolean, boolean]
  useClock(host, { durationMs: wipeMs, repeat: true, restAt: 0.35 }, (t) =>
    placeSplit(host.current, wipeShare(t, fromFullReveal, ...videos)),
  )
  return (
    <div ref={host} className={styles.fill}>
      <SplitPair
        left={<MediaImage src={firstMedia} fit="cover" />}
        right={<MediaImage src={secondMedia} fit="cover" />}
        divider={<span className={styles.line} />}
      />
    </div>
  )
}

/** Lets the first medium push into the second and back; each is fitted into its own part of the width. */
function SplitSweepPreview({ firstMedia, secondMedia, onCycleEnd }: PairProps & { onCycleEnd?: () => void }) {
  const host = useRef<HTMLDivElement>(null)
  const [first, second, line] = [
    useRef<HTMLDivElement>(null),
    useRef<HTMLDivElement>(null),
    useRef<HTMLSpanElement>(null),
  ]
  useClock(host, { durationMs: splitMs, repeat: true, restAt: 0.4 }, (t) => {
    const share = splitShare(t)
    // The two widths add up to the whole: a share of 0.3 gives 30% and 70%, with the line at 30%.
    // The line also fades as the first part shrinks, here to an opacity of 0.3.
    first.current!.style.width = `${share * 100}%`
    second.current!.style.width = `${(1 - share) * 100}%`
    line.current!.style.left = `${share * 100}%`
    line.current!.style.opacity = `${share}`
    // Several frames of one cycle can lie beyond 0.99, so onCycleEnd must bear being called more
    // than once; setting the same phase again does.
    if (t > 0.99) onCycleEnd?.()
  })
  return (
    <div ref={host} className={styles.fill}>
      <div ref={second} className={`${styles.part} ${styles.right}`}>
        <MediaImage src={secondMedia} fit="cover" />
      </div>
      <div ref={first} className={styles.part}>
        <MediaImage src={firstMedia} fit="cover" />
      </div>
      <span ref={line} className={styles.line} />
    </div>
  )
}

/** Shows one medium after another, each with a small zoom and a white flash at its peak. */
function PulseSequencePreview({ media, onSequenceEnd }: { media: readonly string[]; onSequenceEnd?: () => void }) {
  const host = useRef<HTMLDivElement>(null)
  const [zoomed, white] = [useRef<HTMLDivElement>(null), useRef<HTMLSpanElement>(null)]
  // At least 1, because a remainder by zero would give NaN as the index.
  const count = Math.max(media.length, 1)
  const [index, setIndex] = useState(0)
  // Changed in place from the clock, so that counting pulses causes no render.
  const [pulses] = useState({ ended: 0 })
  useClock(host, { durationMs: pulseMs, repeat: true, reverse: true }, (t, elapsedMs) => {
    const { zoom, flash } = pulseAt(t)
    zoomed.current!.style.transform = `scale(${zoom})`
    white.current!.style.opacity = `${flash}`
    const next = peaksAfter(elapsedMs) % count
    // State is set only when the medium changes, not on each frame.
    if (next !== index) setIndex(next)
    // The clock runs forward and then back, so one whole pulse lasts twice pulseMs. The comparison
    // below lets each newly ended pulse through once.
    const ended = Math.floor(elapsedMs / (2 * pulseMs))
    if (ended === pulses.ended) return
    pulses.ended = ended
    // The last medium appears in the middle of a pulse, and the end is reported only when that
    // pulse has run out.
    if (next === count - 1) onSequenceEnd?.()
  })
  return (
    <div ref={host} className={styles.fill}>
      <div ref={zoomed} className={styles.fill}>
        {media.map((path, place) => (
          // All stay in place, so that the next one is decoded when its turn comes.
          <div
            key={`${place} ${path}`}
            className={styles.fill}
            style={{ visibility: place === index ? 'visible' : 'hidden' }}
          >
            <MediaImage src={path} fit="cover" />
          </div>
        ))}
      </div>
      <span ref={white} className={styles.white} />
    </div>
  )
}

const holdMs = 1000

/** The split, then a pulse through all media and back to the first one, which rests for a second. */
function SplitThenPulse({ media }: { media: readonly string[] }) {
  // The phases go round from split to pulse to hold and back to split. Each draws a different
  // component, so the previous one is unmounted and the next starts from its beginning.
  const [phase, setPhase] = useState<'split' | 'pulse' | 'hold'>('split')
  const [first = '', second = ''] = media
  useEffect(() => {
    if (phase !== 'hold') return
    const timer = setTimeout(() => setPhase('split'), holdMs)
    // Without this, a timer would still fire after the preview has gone.
    return () => clearTimeout(timer)
  }, [phase])
  if (phase === 'split')
    return <SplitSweepPreview firstMedia={first} secondMedia={second} onCycleEnd={() => setPhase('pulse')} />
  // The first medium is added again at the end: three media a, b, c run as a, b, c, a. The
  // sequence therefore ends on the picture that the hold phase shows, and the change is not seen.
  if (phase === 'pulse')
    return <PulseSequencePreview media={[...media, first]} onSequenceEnd={() => setPhase('hold')} />
  return <MediaImage src={first} fit="cover" />
}
