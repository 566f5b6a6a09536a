import type { CSSProperties } from 'react'
import styles from '@/engagement/RewardIllustrations.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'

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

/** What was earned, in a coin that pops up. */
export const CreditsBadge = ({ amount, label }: { amount: number; label: string }) => (
  <span className={`${styles.stage} ${styles.badge}`}>
    <span className={styles.rays} />
    <span className={styles.coin}>
      <b>+{amount}</b>
      <small>{label}</small>
    </span>
  </span>
)

const confettiColors = ['#14c6b4', '#f7b733', '#2e8bff', '#f5804e']
const fallMs = 3600

/** Always the same pieces, so that the picture does not change from one showing to the next. */
const confetti = Array.from({ length: 22 }, (_, index) => {
  const share = (step: number) => ((index + 1) * step) % 1
  return {
    id: index,
    style: {
      insetInlineStart: `${share(0.618034) * 100}%`,
      animationDelay: `${-share(0.754878) * fallMs}ms`,
      animationDuration: `${fallMs / (0.7 + 0.6 * share(0.56984))}ms`,
      background: confettiColors[index % confettiColors.length],
    },
  }
})

/** Falls behind something to be happy about, and lets touches through. */
export const Confetti = () => (
  <span className={styles.confetti} aria-hidden>
    {confetti.map(({ id, style }) => (
      <span key={id} className={id % 2 ? styles.bar : styles.dot} style={style} />
    ))}
  </span>
)
