import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { type Painter, Painting } from '@/gui_widgets/animated/Painting'
import { drawCovering } from '@/gui_widgets/video/drawCovering'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** Where small frames of videos come from. A new request of an owner takes the place of its earlier one. */
export interface FrameSource {
  request(
    owner: string,
    source: string,
    seconds: readonly number[],
    onFrame: (seconds: number, image: ImageBitmap) => void,
    urgent: boolean,
  ): Stop
  /** A frame near that moment that is at hand already. */
  nearest(source: string, seconds: number): ImageBitmap | null
}

const settleMs = 100
const mostFrames = 10_000

export interface StripMetrics {
  count: number
  secondsPerFrame: number
  /** The width of one frame on the screen. */
  frameWidth: number
}

/** How a strip is cut into frames. While somebody zooms it is cut in coarse steps, so that most frames stay. */
export function stripMetrics(
  seconds: number,
  pixelsPerSecond: number,
  thumbWidth: number,
  zooming: boolean,
): StripMetrics {
  const rate = zooming ? Math.max(200, Math.ceil(pixelsPerSecond / 200) * 200) : pixelsPerSecond
  const secondsPerFrame = rate > 0 ? thumbWidth / rate : 0
  const count = secondsPerFrame > 0 ? clamp(Math.ceil(seconds / secondsPerFrame), 1, mostFrames) : 1
  return { count, secondsPerFrame, frameWidth: secondsPerFrame * pixelsPerSecond }
}

/** The frames that lie in the visible part of a strip, from `left` to `right` in its own pixels, and one on each side. */
export function visibleFrames(left: number, right: number, { count, frameWidth }: StripMetrics): [number, number] {
  if (frameWidth <= 0) return [0, 0]
  return [clamp(Math.floor(left / frameWidth) - 1, 0, count - 1), clamp(Math.ceil(right / frameWidth), 0, count - 1)]
}

/** Pictures in slots of one width, each cropped to cover its own. */
const sideBySide =
  (images: readonly (ImageBitmap | undefined)[], slotWidth: number): Painter =>
  (canvas, width, height) => {
    canvas.fillStyle = '#000'
    canvas.fillRect(0, 0, width, height)
    for (const [index, image] of images.entries()) {
      if (image) drawCovering(canvas, image, [index * slotWidth, 0, slotWidth, height])
    }
  }

interface FrameStripProps {
  frames: FrameSource
  /** Tells this strip from others of the same video. */
  group: string
  source: string
  seconds: number
  firstSeconds?: number
  pixelsPerSecond: number
  thumbWidth: number
  height: number
}

/** The frames of a video under its clip on a timeline: those in sight first, the rest behind them. */
export function FrameStrip({
  frames,
  group,
  source,
  seconds,
  firstSeconds = 0,
  pixelsPerSecond,
  thumbWidth,
  height,
}: FrameStripProps) {
  const host = useRef<HTMLDivElement>(null)
  const [images] = useState(() => new Map<number, ImageBitmap>())
  const [[first, last], setRange] = useState<[number, number]>([0, 0])
  const [, redraw] = useState(0)
  const [settled, setSettled] = useState(pixelsPerSecond)
  const zooming = settled !== pixelsPerSecond
  const metrics = stripMetrics(seconds, pixelsPerSecond, thumbWidth, zooming)
  const { secondsPerFrame, count, frameWidth } = metrics

  useEffect(() => {
    const timer = setTimeout(() => setSettled(pixelsPerSecond), settleMs)
    return () => clearTimeout(timer)
  }, [pixelsPerSecond])

  const latest = useLatest(metrics)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width shows other frames
  useLayoutEffect(() => {
    const strip = host.current!
    const look = () => {
      const { left, width } = strip.getBoundingClientRect()
      const range = visibleFrames(clamp(-left, 0, width), clamp(innerWidth - left, 0, width), latest.current)
      setRange((old) => (old[0] === range[0] && old[1] === range[1] ? old : range))
    }
    look()
    // Captured: whichever box around the strip scrolls.
    addEventListener('scroll', look, { capture: true, passive: true })
    addEventListener('resize', look)
    return () => {
      removeEventListener('scroll', look, { capture: true })
      removeEventListener('resize', look)
    }
  }, [frameWidth, count, latest])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other frames than these are shown from here on
  useLayoutEffect(() => images.clear(), [source, secondsPerFrame, firstSeconds])

  useEffect(() => {
    if (zooming || secondsPerFrame <= 0) return
    const timeOf = (index: number) => firstSeconds + index * secondsPerFrame
    const place = (time: number, image: ImageBitmap) => {
      const index = Math.round((time - firstSeconds) / secondsPerFrame)
      if (index < 0 || index >= count) return
      images.set(index, image)
      redraw((draws) => draws + 1)
    }
    const reach = 2 * (last - first + 1)
    const missing = Array.from({ length: count }, (_, index) => index).filter((index) => !images.has(index))
    const isNear = (index: number) => index >= first - reach && index <= last + reach
    const near = frames.request(group, source, missing.filter(isNear).map(timeOf), place, true)
    const rest = missing.filter((index) => !isNear(index)).map(timeOf)
    const behind = frames.request(`${group}_prefetch`, source, rest, place, false)
    return () => {
      near()
      behind()
    }
  }, [frames, group, source, firstSeconds, secondsPerFrame, count, first, last, zooming, images])

  const shown = Array.from({ length: last - first + 1 }, (_, place) => {
    const index = first + place
    return images.get(index) ?? frames.nearest(source, firstSeconds + index * secondsPerFrame) ?? undefined
  })
  return (
    <div
      ref={host}
      style={{ position: 'relative', overflow: 'clip', width: seconds * pixelsPerSecond, height, direction: 'ltr' }}
    >
      <Painting
        paint={sideBySide(shown, frameWidth)}
        style={{ position: 'absolute', left: first * frameWidth, width: shown.length * frameWidth, height }}
      />
    </div>
  )
}
