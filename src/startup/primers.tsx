/*
 * Shows a sheet that explains a question before it is put to the person. `primers` holds the
 * contents, and `showPrimer` turns one into a request, asks whether that page can be shown and
 * then opens the sheet with it. The caller learns the outcome through two callbacks: one for
 * consent, and a fallback for everything else.
 */
import { flavour } from '@/app/flavour'
import { logError } from '@/app/logging/log'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { preflightPage } from '@/remote_ui/view/surfaceRequest'

/** Explains a question before the system asks it. */
export interface PrimerContent {
  title: string
  description: string
  positive: string
  positiveColor: number
  /** Below the widget kit's package. */
  animation: string
  gradient: readonly number[]
}

const night = [0xff21253c, 0xff21263c, 0xff25264c, 0xff303e81, 0xff323182]
const sea = [0xff158bf7, 0xff005e90, 0xff005e90, 0xff005e90, 0xff0acafb]

/**
 * Functions instead of finished objects, so the texts are looked up when a primer is shown, in the
 * language of that moment.
 */
export const primers = {
  trackingA: (): PrimerContent => ({
    title: textsOf('io').morePersonalizedEditing,
    description: textsOf('io').withYourPermissionWeCanImprove,
    positive: textsOf('io').enableTracking,
    positiveColor: 0xff00a0d4,
    animation: 'assets/lotties/general/trackingA.json',
    gradient: sea,
  }),
  trackingB: (): PrimerContent => ({
    title: textsOf('io').morePersonalizedEditing,
    description: textsOf('io').allowTrackingToPersonalize({ app: flavour.productName }),
    positive: textsOf('io').enableTracking,
    positiveColor: 0xff00a0d4,
    animation: 'assets/lotties/general/trackingB.json',
    gradient: sea,
  }),
  login: (): PrimerContent => ({
    title: textsOf('common').signInForPerks,
    description: textsOf('common').signInForPerksDescription,
    positive: textsOf('common').signIn,
    positiveColor: 0xff604ab7,
    animation: 'assets/lotties/auth/advice_login.json',
    gradient: night,
  }),
} satisfies Record<string, () => PrimerContent>

type Close = () => void

/** Shows the explanation until it is closed. `fallback` runs when it cannot show or is closed without an answer. */
export async function showPrimer(
  content: PrimerContent,
  onPositive: (close: Close) => void,
  fallback: () => void = () => {},
): Promise<void> {
  // The animation is taken out because it needs its package in front:
  // `assets/lotties/auth/advice_login.json` becomes
  // `packages/gui_widgets/assets/lotties/auth/advice_login.json`. The other fields go to the page
  // as they are.
  const { animation, ...texts } = content
  const data = {
    page: { ...texts, negative: textsOf('common').maybeLater, animation: `packages/gui_widgets/${animation}` },
  }
  const request = { package: 'hub', page: 'primer', data }
  // A failed check counts as a no, so the caller still gets its fallback and is not held up.
  const shows = await preflightPage(request).catch((error) => {
    logError(`The primer "${content.title}" cannot be asked about; going on without it`, error)
    return false
  })
  if (!shows) {
    fallback()
    return
  }
  let answered = false
  const positive = (close: Close) => {
    // Set before the callback runs, because the callback may close the sheet at once, and the
    // check after the sheet must not take that for a refusal.
    answered = true
    onPositive(close)
  }
  await showSheet(<Primer request={request} onPositive={positive} />, 'primer')
  // Reached once the sheet is gone. Declining and closing both leave `answered` false, so both end
  // in the fallback.
  if (!answered) fallback()
}

function Primer({
  request,
  onPositive,
}: {
  request: Parameters<typeof preflightPage>[0]
  onPositive: (close: Close) => void
}) {
  const close = useClose()
  // Consent does not close the sheet by itself: the callback is handed `close` and decides when. A
  // page that turns out to have nothing to show closes as well, which leads to the fallback.
  const actions = { positive: () => onPositive(close), negative: () => close(), close: () => close() }
  return <RemoteSurfaceView {...request} actions={actions} onNothing={close} />
}
