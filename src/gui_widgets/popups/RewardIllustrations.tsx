import type { CSSProperties } from 'react'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/popups/RewardIllustrations.module.css'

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
