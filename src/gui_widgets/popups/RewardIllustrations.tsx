import { type CSSProperties, useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { type Painter, repaint } from '@/gui_widgets/animated/Painting'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/popups/RewardIllustrations.module.css'
import { useTexts } from '@/l10n/useTexts'

// Small pictures of plain shapes for the sheets about signing up and earning credits. They say nothing that the text
// beside them does not say.

const sparkles: Record<'gift' | 'envelope', readonly (CSSProperties & { size: number })[]> = {
  gift: [
    { top: 6, left: 14, color: '#ffd873', size: 16 },
    { top: 20, right: 10, color: '#14c6b4', size: 12 },
    { bottom: 16, left: 8, color: '#2e8bff', size: 11 },
  ],
  envelope: [
    { top: 0, right: 18, color: '#f7b733', size: 14 },
    { bottom: 8, left: 12, color: '#f7b733', size: 10 },
  ],
}

const Sparkles = ({ of }: { of: keyof typeof sparkles }) =>
  sparkles[of].map(({ size, color, ...place }) => (
    <span key={size} className={styles.sparkle} style={{ ...place, color, width: size, height: size }} />
  ))

/** For offers that earn credits. */
export const GiftBox = () => (
  <span className={`${styles.stage} ${styles.gift}`} aria-hidden>
    <span className={styles.glow} />
    <Sparkles of="gift" />
    <span className={styles.box}>
      <span className={styles.body} />
      <span className={styles.ribbon} />
      <span className={styles.lid} />
      <span className={styles.bow} />
    </span>
  </span>
)

/** For sign-ins by mail. */
export const Envelope = () => (
  <span className={`${styles.stage} ${styles.envelope}`} aria-hidden>
    <span className={styles.glow} />
    <Sparkles of="envelope" />
    <span className={styles.letter}>
      <AppIcon icon="mail" size={44} label="" />
    </span>
  </span>
)

/** What somebody has just earned. */
export function CreditsBadge({ credits }: { credits: number }) {
  const texts = useTexts('common')
  return (
    <span className={`${styles.stage} ${styles.badge}`}>
      <span className={styles.rays} aria-hidden />
      <span className={styles.coin}>
        <strong>+{credits}</strong>
        {texts.credits}
      </span>
    </span>
  )
}

const colors = ['#14c6b4', '#f7b733', '#2e8bff', '#f5804e'] as const

/** Each piece has its column, its start and its speed; they lie the same way every time. */
const pieces = (() => {
  let state = 14
  const random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  return Array.from({ length: 22 }, () => ({ x: random(), y: random(), speed: 0.7 + 0.6 * random() }))
})()

const paintConfetti =
  (t: number): Painter =>
  (canvas, width, height) => {
    for (const [index, { x, y, speed }] of pieces.entries()) {
      const phase = (t * speed + y) % 1
      canvas.globalAlpha = 1 - phase
      canvas.fillStyle = colors[index % colors.length]!
      canvas.beginPath()
      if (index % 2 === 0) canvas.arc(x * width, phase * (height + 40) - 20, 4, 0, 2 * Math.PI)
      else canvas.roundRect(x * width - 4, phase * (height + 40) - 26, 8, 12, 2)
      canvas.fill()
    }
  }

/** Falling paper over everything around it. It lets every touch through. */
export function Confetti() {
  const canvas = useRef<HTMLCanvasElement>(null)
  useClock(canvas, { durationMs: 3600, repeat: true, restAt: 0.5 }, (t) => repaint(canvas.current!, paintConfetti(t)))
  return <canvas ref={canvas} className={styles.confetti} aria-hidden />
}
