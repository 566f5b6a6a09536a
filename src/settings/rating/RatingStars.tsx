import { useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/settings/rating/RateUsDialog.module.css'
import { lastRating } from '@/settings/rating/rating'

const stars = [1, 2, 3, 4, 5]
/** The chosen stars are seen before the dialog goes. */
const seenMs = 350

/** Five stars. A tap on one answers the dialog that they stand in with yes. */
export function RatingStars() {
  const texts = useTexts('common')
  const close = useClose<boolean>()
  const [rating, setRating] = useState(0)
  const rate = (star: number) => {
    if (rating) return
    setRating(star)
    logAnalyticsEvent('rateus_stars_pick', { rating: star })
    lastRating().stars = star
    setTimeout(() => close(true), seenMs)
  }
  return (
    <div className={styles.stars}>
      {stars.map((star) => (
        <button
          key={star}
          type="button"
          aria-label={texts.starCount({ count: star })}
          data-lit={star <= rating || undefined}
          onClick={() => rate(star)}
        >
          <AppIcon icon="star" size={34} active={star <= rating} label="" />
        </button>
      ))}
    </div>
  )
}
