/*
 * Asks for a rating and turns every way of leaving the question into a boolean. It first tries a
 * published page, filled with the featured user comment and checked by a preflight. Without a
 * store listing, a comment or a passed preflight, the built-in dialog asks instead. The published
 * page can also fail after it has opened; it then closes with a marker of its own, which leads to
 * the same built-in dialog.
 */
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { textsOf } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { type PageRequest, preflightPage } from '@/remote_ui/view/surfaceRequest'
import { RateUsDialog } from '@/settings/rating/RateUsDialog'
import { RatingStars } from '@/settings/rating/RatingStars'
import { loadFeaturedComment, type UserComment } from '@/settings/rating/userComments'

/**
 * A failed page needs a value apart from false, since false is a real "later" and must not bring
 * up a second dialog.
 */
type Answer = boolean | 'failed'

/** Asks for a rating; true when the person agreed. Any number of stars does. */
export async function showRateUsDialog(): Promise<boolean> {
  const comment = flavour.storeListing ? await loadFeaturedComment() : null
  const request = comment && requestFor(comment)
  if (request && (await preflightPage(request))) {
    logAnalyticsEvent('rateus_dlg_show')
    const answer = await showAppPopup<Answer>(<PublishedDialog request={request} />)
    // Closing without an answer counts as a no. Only 'failed' goes on to the built-in dialog.
    if (answer !== 'failed') return answer ?? false
  }
  logAnalyticsEvent('rateus_dlg_show')
  return (await showAppPopup<boolean>(<RateUsDialog />, { barrierColor: 'rgb(8 8 12 / 60%)' })) ?? false
}

function requestFor({ title, body, name, userImage }: UserComment): PageRequest {
  const texts = textsOf('common')
  // The localized fields become plain strings here, so the page shows one language. The photo key
  // is left out altogether when the comment has none.
  const review = {
    headline: `"${resolveLanguageCode(title)}"`,
    body: resolveLanguageCode(body),
    author: resolveLanguageCode(name),
    ...(userImage && { photo: userImage }),
  }
  const page = {
    review,
    question: texts.rateYourExperience({ appName: flavour.productName }),
    rateNow: texts.rateNow,
    maybeLater: texts.maybeLater,
    star: kitIcon('star'),
  }
  return { package: 'hub', page: 'rate', data: { page }, slots: { ratingBar: () => <RatingStars /> } }
}

function PublishedDialog({ request }: { request: PageRequest }) {
  const close = useClose<Answer>()
  // Builds a handler for each button: answering('rateus_now_tap', true) returns a function that
  // logs that tap and then closes with true.
  const answering = (event: string, answer: boolean) => () => {
    logAnalyticsEvent(event)
    close(answer)
  }
  return (
    <PopupCard padded={false}>
      <RemoteSurfaceView
        {...request}
        actions={{ now: answering('rateus_now_tap', true), later: answering('rateus_later_tap', false) }}
        onNothing={() => close('failed')}
      />
    </PopupCard>
  )
}
