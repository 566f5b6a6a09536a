/*
 * Moves decorations by clocks: sparkles, a band of light, a glow, floating artwork and confetti.
 * The components hand `useClock` an element and a callback, which writes the style straight to
 * that element or repaints the canvas, so a frame needs no render by React. `useEntranceAndLoop`
 * joins two clocks for artwork drawn elsewhere. The confetti is laid out once per showing, and its
 * painter works out every position from the time alone.
 */
import { type CSSProperties, type ReactNode, type RefObject, useRef, useState } from 'react'
import styles from '@/engagement/effects.module.css'
import { type ClockTimes, useClock } from '@/gui_widgets/animated/clock'
import { type Painter, repaint } from '@/gui_widgets/animated/Painting'
import { AppIcon } from '@/gui_widgets/images/AppIcon'

const sparkleIcon = { path: 'assets/icons/sparkles.svg', package: 'remote_ui' }

interface PulsingSparkleIconProps {
  size: number
  color: string
  /** One way; it brightens and dims. */
  durationMs?: number
  style?: CSSProperties
}
export function PulsingSparkleIcon({ size, color, durationMs = 2400, style }: PulsingSparkleIconProps) {
  const host = useRef<HTMLSpanElement>(null)
  // Opacity runs from 0.15 at t = 0 to 1 at t = 1, so the sparkle dims without vanishing; `restAt`
  // names the bright end.
  useClock(host, { durationMs, repeat: true, reverse: true, restAt: 1 }, (t) => {
    host.current!.style.opacity = `${0.15 + 0.85 * t}`
  })
  return (
    <span ref={host} style={{ display: 'inline-flex', ...style }} aria-hidden>
      <AppIcon icon={sparkleIcon} size={size} color={color} label="" />
    </span>
  )
}

/** The three sparkles around a credit badge. Its box places them. */
export const BadgeSparkles = () => (
  <>
    <PulsingSparkleIcon size={16} color="#ffd873" style={{ position: 'absolute', top: 6, left: 14 }} />
    <PulsingSparkleIcon size={12} color="#14c6b4" style={{ position: 'absolute', top: 20, right: 10 }} />
    <PulsingSparkleIcon size={11} color="#2e8bff" style={{ position: 'absolute', bottom: 16, left: 8 }} />
  </>
)

/** A band of light that keeps passing over its child. */
export function ShineSweep({ children }: { children: ReactNode }) {
  const host = useRef<HTMLDivElement>(null)
  const band = useRef<HTMLSpanElement>(null)
  useClock(host, { durationMs: 3500, repeat: true }, (t) => {
    // Per cent of the band's own width: -80% at the start, 50% halfway, 180% at the end. The clock
    // does not reverse, so the light passes in one direction.
    band.current!.style.transform = `translateX(${(-0.8 + 2.6 * t) * 100}%)`
  })
  return (
    <div ref={host} className={styles.shine}>
      {children}
      <span ref={band} className={styles.band} aria-hidden>
        <span />
      </span>
    </div>
  )
}

export function BreathingGlow({ size, color }: { size: number; color: string }) {
  const host = useRef<HTMLSpanElement>(null)
  // Grows by up to 8% while opacity goes from 0.55 to 0.9. A transform leaves the layout alone, so
  // nothing beside it shifts.
  useClock(host, { durationMs: 2600, repeat: true, reverse: true }, (t) => {
    host.current!.style.transform = `scale(${1 + 0.08 * t})`
    host.current!.style.opacity = `${0.55 + 0.35 * t}`
  })
  // The colour is gone at 70% of the way to the nearest side: with a size of 100 that is 35 pixels
  // from the centre, so no edge of the box shows.
  const gradient = `radial-gradient(closest-side, color-mix(in srgb, ${color} 45%, transparent), transparent 70%)`
  return <span ref={host} style={{ display: 'block', width: size, height: size, background: gradient }} aria-hidden />
}

/** How far and how fast artwork floats: `durationMs` one way, `rise` in pixels. */
export const floats = {
  slow: { durationMs: 3400, rise: 6 },
  quick: { durationMs: 1800, rise: 6 },
  high: { durationMs: 4000, rise: 8 },
} as const

export function Floating({ kind, children }: { kind: keyof typeof floats; children: ReactNode }) {
  const host = useRef<HTMLDivElement>(null)
  const { durationMs, rise } = floats[kind]
  useClock(host, { durationMs, repeat: true, reverse: true }, (t) => {
    // Negative is upwards: "slow" stands at -3 pixels halfway and at -6 at the top.
    host.current!.style.transform = `translateY(${-rise * t}px)`
  })
  return <div ref={host}>{children}</div>
}

/** Artwork that comes in once and then goes on moving. */
export const entranceAndLoop = {
  card: { entranceMs: 700, loopMs: 2400 },
  splash: { entranceMs: 800, loopMs: 8000 },
} as const

/** Runs both clocks of such artwork and hands their values to `draw`. */
export function useEntranceAndLoop(
  host: RefObject<Element | null>,
  kind: keyof typeof entranceAndLoop,
  draw: (entrance: number, loop: number) => void,
): void {
  const { entranceMs, loopMs } = entranceAndLoop[kind]
  // One object for the whole life of the component, changed in place. Each clock stores its value
  // here and draws with the last one of the other, without causing a render.
  const [values] = useState({ entrance: 0, loop: 0 })
  // Does not repeat, so its last value stays in `values` and goes into the later draws of the
  // loop. The loop does not wait for it; `draw` has to cope with both moving at once.
  const entrance: ClockTimes = { durationMs: entranceMs }
  useClock(host, entrance, (t) => {
    values.entrance = t
    draw(values.entrance, values.loop)
  })
  useClock(host, { durationMs: loopMs, repeat: true }, (t) => {
    values.loop = t
    draw(values.entrance, values.loop)
  })
}

// Confetti

export interface ConfettiPiece {
  /**
   * `x` and `y` are shares of the canvas from 0 to below 1, and `y` also sets how far into its
   * fall a piece begins.
   */
  x: number
  y: number
  /**
   * A factor on the painted measures, from 0.7 to below 1.3.
   */
  size: number
  color: string
  round: boolean
}

const confettiColors = ['#14c6b4', '#f7b733', '#2e8bff', '#f5804e'] as const

/** Eleven pieces that lie the same way every time. */
export function confettiPieces(): ConfettiPiece[] {
  // The fixed start gives the same row of numbers on each call; the first is 1025555898 / 2 ** 32,
  // about 0.239.
  let state = 7
  const random = () => {
    // `Math.imul` keeps the low 32 bits exact, where a plain product could outgrow what a number
    // holds precisely. The shift makes the result unsigned, so no share is negative.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  // Each piece draws three numbers, in the order x, y, size. Another order or one more draw would
  // move the pieces.
  return Array.from({ length: 11 }, (_, index) => ({
    x: random(),
    y: random(),
    size: 0.7 + 0.6 * random(),
    color: confettiColors[index % 4]!,
    round: index % 2 === 0,
  }))
}

const paintConfetti =
  (pieces: readonly ConfettiPiece[], t: number): Painter =>
  (canvas, width, height) => {
    for (const { x, y, size, color, round } of pieces) {
      // With t = 0.7 and y = 0.5 the phase is 0.2. When t wraps from 1 to 0 the phase stays the
      // same, so the loop has no seam.
      const phase = (t + y) % 1
      canvas.save()
      // Falls from 10 pixels above the canvas to 10 below it, swaying up to 12 pixels to either
      // side.
      canvas.translate(x * width + Math.sin((phase + x) * 2 * Math.PI) * 12, phase * (height + 20) - 10)
      // Two whole turns per fall, so a piece ends at the angle it began with.
      canvas.rotate((phase + x) * 4 * Math.PI)
      // Invisible at both ends and full halfway, which hides the jump from the bottom back to the
      // top.
      canvas.globalAlpha = Math.sin(phase * Math.PI)
      canvas.fillStyle = color
      canvas.beginPath()
      // Both shapes are centred on the origin, so they turn about their own middle. At size 1 the
      // dot is 8 pixels wide and the strip 10 by 5.
      if (round) canvas.arc(0, 0, 4 * size, 0, 2 * Math.PI)
      else canvas.roundRect(-5 * size, -2.5 * size, 10 * size, 5 * size, 1.5)
      canvas.fill()
      canvas.restore()
    }
  }

/** Falling paper over everything below it. It lets every touch through. */
export function Confetti() {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Passed as a function, so the pieces are kept across renders.
  const [pieces] = useState(confettiPieces)
  useClock(canvas, { durationMs: 3600, repeat: true, restAt: 0.5 }, (t) =>
    repaint(canvas.current!, paintConfetti(pieces, t)),
  )
  return <canvas ref={canvas} className={styles.confetti} aria-hidden />
}
