import { BreathingGlow, Sparkle } from '@/gui_widgets/animated/effects'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/popups/RewardIllustrations.module.css'
import { useTexts } from '@/l10n/useTexts'

// Small pictures of plain shapes for the sheets about signing up and earning credits. They say nothing that the text
// beside them does not say.

/** For offers that earn credits. */
export const GiftBox = () => (
  <span className={`${styles.stage} ${styles.gift}`} aria-hidden>
    <BreathingGlow color="#f7b733" />
    <Sparkle size={16} color="#ffd873" top={6} left={14} />
    <Sparkle size={12} color="#14c6b4" top={20} right={10} />
    <Sparkle size={11} color="#2e8bff" bottom={16} left={8} />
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
    <BreathingGlow color="#14c6b4" />
    <Sparkle size={14} color="#f7b733" top={0} right={18} />
    <Sparkle size={10} color="#f7b733" bottom={8} left={12} />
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
