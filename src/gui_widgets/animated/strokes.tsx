/*
 * Draws a line and a ring that grow to their final length, and a box whose dashed outline stands
 * still. The two growing shapes take a time value from useClock, turn it into a share through a
 * curve and write it straight to the element's style through a ref, so a frame needs no React
 * render. Both set pathLength to 1, so the share serves as the dash length whatever the real size.
 */
import { useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { ease, standard } from '@/gui_widgets/animated/curves'
import { clamp } from '@/platform/numbers'

interface PolylineProps {
  points: readonly { x: number; y: number }[]
  width: number
  height: number
  color: string
  strokeWidth: number
  durationMs: number
  delayMs: number
}

/** A line that draws itself once. */
export function Polyline({ points, width, height, color, strokeWidth, durationMs, delayMs }: PolylineProps) {
  const host = useRef<SVGSVGElement>(null)
  const line = useRef<SVGPolylineElement>(null)
  useClock(host, { durationMs, delayMs }, (t) => {
    // With a length of 1, the dash is the share that shows; round ends would leave a dot of an empty one.
    const share = ease(t)
    // At share 0.25 the dash covers the first quarter, and the gap of 1 outlasts the remaining
    // 0.75, so no second dash begins. The finished line drops the pattern.
    line.current!.style.strokeDasharray = share < 1 ? `${share} 1` : ''
    line.current!.style.visibility = share > 0 && points.length > 1 ? '' : 'hidden'
  })
  return (
    <svg
      ref={host}
      width={width}
      height={height}
      style={{ display: 'block', flex: 'none', overflow: 'visible' }}
      aria-hidden
    >
      <polyline
        ref={line}
        points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
        pathLength={1}
        fill="none"
        stroke={color}
        strokeWidth={strokeWidth}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}

interface ProgressRingViewProps {
  size: number
  stroke: number
  trackColor: string
  color: string
  progress: number
  durationMs: number
  delayMs: number
  /** Clockwise from the right. */
  startAngleDeg: number
}

/** A ring that fills once, up to its progress. */
export function ProgressRingView(props: ProgressRingViewProps) {
  const { size, stroke, progress, startAngleDeg } = props
  const host = useRef<SVGSVGElement>(null)
  const arc = useRef<SVGCircleElement>(null)
  // Half of the stroke lies outside the radius, so size 40 with stroke 4 gives 18, and the outer
  // edge at 18 + 2 just meets the box.
  const radius = (size - stroke) / 2
  useClock(host, { durationMs: props.durationMs, delayMs: props.delayMs }, (t) => {
    // When the stroke is as wide as the size or wider, no circle is rendered and the ref stays
    // null.
    if (!arc.current) return
    const share = clamp(progress) * standard(t)
    arc.current.style.strokeDasharray = `${share} 1`
    arc.current.style.visibility = share > 0 ? '' : 'hidden'
  })
  const circle = { cx: size / 2, cy: size / 2, r: radius, fill: 'none', strokeWidth: stroke }
  return (
    <svg ref={host} width={size} height={size} style={{ display: 'block', flex: 'none' }} aria-hidden>
      {radius > 0 && (
        <>
          <circle {...circle} stroke={props.trackColor} />
          <circle
            {...circle}
            ref={arc}
            pathLength={1}
            stroke={props.color}
            strokeLinecap="round"
            transform={`rotate(${startAngleDeg} ${size / 2} ${size / 2})`}
          />
        </>
      )}
    </svg>
  )
}

interface DashedBoxProps {
  height: number
  radius: number
  color: string
  /**
   * The outline's thickness; the box itself takes its parent's full width.
   */
  width: number
  children?: React.ReactNode
}

/** A box with a dashed outline around its child. */
export const DashedBox = ({ height, radius, color, width, children }: DashedBoxProps) => (
  <div style={{ position: 'relative', display: 'grid', placeItems: 'center', width: '100%', height }}>
    <svg width="100%" height="100%" style={{ position: 'absolute', inset: 0, overflow: 'visible' }} aria-hidden>
      <rect
        width="100%"
        height="100%"
        rx={radius}
        fill="none"
        stroke={color}
        strokeWidth={width}
        strokeDasharray="6 4"
      />
    </svg>
    {children}
  </div>
)
