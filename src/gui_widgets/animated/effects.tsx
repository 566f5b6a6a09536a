import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/animated/effects.module.css'
import { type Painter, repaint } from '@/gui_widgets/animated/Painting'

// Lights and paper around things worth a look. They say nothing and let every touch through.

export interface SparkleProps extends Pick<CSSProperties, 'top' | 'right' | 'bottom' | 'left'> {
  size: number
  color: string
}

/** Brightens and dims at its place in a box. */
export const Sparkle = ({ size, color, ...place }: SparkleProps) => (
  <span className={styles.sparkle} style={{ ...place, color, width: size, height: size }} aria-hidden />
)

/** Fills its box, behind what stands in it. */
export const BreathingGlow = ({ color }: { color: string }) => (
  <span className={styles.glow} style={{ color }} aria-hidden />
)

/** A band of light that keeps passing over its child. */
export const ShineSweep = ({ children }: { children: ReactNode }) => (
  <span className={styles.shine}>
    {children}
    <span className={styles.band} aria-hidden />
  </span>
)

interface ConfettiPiece {
  x: number
  y: number
  size: number
  color: string
  round: boolean
}

const confettiColors = ['#14c6b4', '#f7b733', '#2e8bff', '#f5804e'] as const

/** Eleven pieces that lie the same way every time. */
function confettiPieces(): ConfettiPiece[] {
  let state = 7
  const random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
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
      const phase = (t + y) % 1
      canvas.save()
      canvas.translate(x * width + Math.sin((phase + x) * 2 * Math.PI) * 12, phase * (height + 20) - 10)
      canvas.rotate((phase + x) * 4 * Math.PI)
      canvas.globalAlpha = Math.sin(phase * Math.PI)
      canvas.fillStyle = color
      canvas.beginPath()
      if (round) canvas.arc(0, 0, 4 * size, 0, 2 * Math.PI)
      else canvas.roundRect(-5 * size, -2.5 * size, 10 * size, 5 * size, 1.5)
      canvas.fill()
      canvas.restore()
    }
  }

/** Falling paper over everything below it. It lets every touch through. */
export function Confetti() {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [pieces] = useState(confettiPieces)
  useClock(canvas, { durationMs: 3600, repeat: true, restAt: 0.5 }, (t) =>
    repaint(canvas.current!, paintConfetti(pieces, t)),
  )
  return <canvas ref={canvas} className={styles.confetti} aria-hidden />
}
