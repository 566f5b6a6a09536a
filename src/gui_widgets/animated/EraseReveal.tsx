/*
 * Uncovers a second picture through a first one wherever a pressed pointer rubs over it. Touches
 * are kept as a trail of points in shares of the area, and the trail is drawn as circles of an SVG
 * clip path through which the second picture shows. A pointer event measures the area, asks
 * withPoint whether the point is worth keeping, and changes the state only if it is. The first
 * kept point reports the start, and a long enough trail switches the caption and badge and reports
 * the end.
 */
import { useId, useRef, useState } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/animated/EraseReveal.module.css'
import { rem } from '@/gui_widgets/theme/textStyles'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { MediaFit } from '@/gui_widgets/video/StillImage'
import { clamp } from '@/platform/numbers'

export interface EraseRevealProps {
  before: string
  after: string
  fit: MediaFit
  radius: number
  /** Radius of the circle that a touch uncovers. */
  brush: number
  /** The least way between two kept points, as a share of the shorter side. */
  minStep: number
  /**
   * Beyond this number the oldest points are dropped, and what they uncovered is covered again. It
   * has to be at least doneAfter, or the trail never gets long enough to count as done.
   */
  maxPoints: number
  /** Kept points at which the picture counts as uncovered. */
  doneAfter: number
  caption: string
  activeCaption: string
  doneCaption: string
  captionColor: string
  captionSize: number
  doneBadge: string
  badgeBackground: string
  hint: boolean
  hintX: number
  hintY: number
  onStart: (() => void) | undefined
  onDone: (() => void) | undefined
}

export interface Point {
  x: number
  y: number
}

/** The trail after a touch at `point` (shares of the area), or the same trail when it lies too close to the last one. */
export function withPoint(
  trail: readonly Point[],
  point: Point,
  area: { width: number; height: number },
  { minStep, maxPoints }: { minStep: number; maxPoints: number },
): readonly Point[] {
  const last = trail.at(-1)
  // With a minStep of 0.05, an area of 300 by 400 pixels asks for 15 pixels between points.
  const step = minStep * Math.min(area.width, area.height)
  // Shares are turned back into pixels for each axis, since the same share is a different length
  // across than down. A move of 0.03 across 300 pixels is 9, less than 15, so the very same array
  // goes back.
  if (last && Math.hypot((point.x - last.x) * area.width, (point.y - last.y) * area.height) < step) return trail
  return [...trail, point].slice(-maxPoints)
}

/** A picture that is rubbed away with a finger to uncover another one. */
export function EraseReveal(props: EraseRevealProps) {
  const { brush, doneAfter } = props
  const area = useRef<HTMLDivElement>(null)
  const hint = useRef<HTMLSpanElement>(null)
  const clip = useId()
  const [trail, setTrail] = useState<readonly Point[]>([])
  const [size, setSize] = useState({ width: 0, height: 0 })
  const [done, setDone] = useState(false)
  // This object is changed in place and keeps its identity between renders, so onStart is not
  // called again by a second event that comes before the next render.
  const [touched] = useState({ started: false })

  useClock(
    area,
    { durationMs: 1800, repeat: true, reverse: true, run: props.hint && trail.length === 0, restAt: 0.5 },
    (t) => {
      // The mark swings from -14 to 14 pixels across and from -4 to 4 down; at 0.5 both shifts are
      // zero.
      if (hint.current) hint.current.style.transform = `translate(${t * 28 - 14}px, ${t * 8 - 4}px)`
    },
  )

  const rub = (event: React.PointerEvent) => {
    const box = area.current!.getBoundingClientRect()
    if (box.width <= 0 || box.height <= 0) return
    // The pointer is captured on press, so moves can also arrive from outside the area.
    const point = { x: clamp((event.clientX - box.left) / box.width), y: clamp((event.clientY - box.top) / box.height) }
    const next = withPoint(trail, point, box, props)
    // Identity tells that withPoint kept nothing new, which spares a render for each tiny move.
    if (next === trail) return
    if (!touched.started) props.onStart?.()
    touched.started = true
    // The circles are placed in pixels, so the size is taken along with each kept point; after a
    // resize the old points move to their new places with the next one.
    setSize({ width: box.width, height: box.height })
    setTrail(next)
    // Rubbing goes on adding points after the end, but does not report it again.
    if (done || next.length < doneAfter) return
    setDone(true)
    props.onDone?.()
  }

  const caption = done ? props.doneCaption : trail.length > 0 ? props.activeCaption : props.caption
  return (
    <div className={styles.column}>
      <div
        ref={area}
        className={styles.area}
        style={{ borderRadius: Math.max(props.radius, 0) }}
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId)
          rub(event)
        }}
        onPointerMove={(event) => event.buttons > 0 && rub(event)}
      >
        <div className={styles.layer}>
          <MediaImage src={props.before} fit={props.fit} />
        </div>
        <div className={styles.layer} style={{ clipPath: `url(#${clip})` }}>
          <MediaImage src={props.after} fit={props.fit} />
        </div>
        <svg width={0} height={0} aria-hidden>
          <clipPath id={clip}>
            {trail.map((point, index) => (
              <circle key={index} cx={point.x * size.width} cy={point.y * size.height} r={brush} />
            ))}
          </clipPath>
        </svg>
        {props.hint && trail.length === 0 && (
          <span
            ref={hint}
            className={styles.hint}
            style={{ left: `${props.hintX * 100}%`, top: `${props.hintY * 100}%` }}
          />
        )}
        {done && props.doneBadge && (
          <span className={styles.badge} style={{ background: props.badgeBackground }}>
            {props.doneBadge}
          </span>
        )}
      </div>
      {caption && (
        <p
          className={styles.caption}
          style={{ color: props.captionColor, fontSize: rem(props.captionSize) }}
          aria-live="polite"
        >
          {caption}
        </p>
      )}
    </div>
  )
}
