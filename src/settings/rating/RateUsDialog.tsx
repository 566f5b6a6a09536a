import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { Button } from '@/gui_widgets/controls/Button'
import { useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/settings/rating/RateUsDialog.module.css'
import { RatingStars } from '@/settings/rating/RatingStars'

/** Asks for a few stars. Closes with whether any were given. */
export function RateUsDialog() {
  const texts = useTexts('common')
  const route = useRoute()
  const later = () => {
    logAnalyticsEvent('rateus_later_tap')
    if (route) navigator().close(route, false)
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
