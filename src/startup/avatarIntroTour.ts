import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { isPortraitLayout } from '@/app/screen'
import { startTour, type TourAnchor, type TourFlow } from '@/engagement/tours/tours'
import { type HomeShowcaseAnchor, showcaseAnchors, showcaseAnchorText } from '@/home/showcaseAnchors'
import { textsOf } from '@/l10n/useTexts'

const homeAnchor = (anchor: HomeShowcaseAnchor): TourAnchor => ({
  id: showcaseAnchors[anchor],
  text: showcaseAnchorText(anchor),
})

/** From home's first two buttons to the styles of the avatars page. */
const avatarIntro = (): TourFlow => ({
  name: 'home_avatar_intro',
  version: 1,
  steps: [
    { delayMs: 1000, anchors: [homeAnchor('edit')] },
    {
      delayMs: 200,
      anchors: [homeAnchor('aiPhoto')],
      // The page stays open: the tour goes on there.
      onStepComplete: () => void pushPage('page_init_avatars'),
    },
    // Only the portrait layout lists the styles.
    ...(isPortraitLayout().value
      ? [{ delayMs: 1500, anchors: [{ id: 'firstAvatarRow', text: textsOf('avatars').avatarTourHint }] }]
      : []),
  ],
  onFinish: () => {
    logInfo('Complete showcase flow finished')
    logAnalyticsEvent('shwc_avatar_done')
  },
})

/** The tour of a season, for links that name one. Nothing happens for a name that stands for none. */
export async function startSeasonalTour(season: string): Promise<void> {
  if (season === 'halloween' || season === 'christmas') await startTour(avatarIntro())
}
