/*
 * Draws the rating question and offers two ways out: a tap on a star closes with true from within
 * the row of stars, while the text button logs the postponement and closes with false.
 */
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { Button } from '@/gui_widgets/controls/Button'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/settings/rating/RateUsDialog.module.css'
import { RatingStars } from '@/settings/rating/RatingStars'

/** Asks for a few stars. Closes with whether any were given. */
export function RateUsDialog() {
  const texts = useTexts('common')
  const close = useClose<boolean>()
  const later = () => {
    logAnalyticsEvent('rateus_later_tap')
    // False lets the caller tell a postponed rating from a given one.
    close(false)
  }
  return (
    <div className={styles.card}>
      <h2>{texts.enjoyingApp({ appName: flavour.productName })}</h2>
      <p>{texts.tapAStarToLeaveAQuickRating}</p>
      <RatingStars />
      <Button kind="text" onClick={later} className={styles.later}>
        {texts.maybeLater}
      </Button>
    </div>
  )
}
