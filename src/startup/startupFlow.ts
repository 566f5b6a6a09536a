import { createElement } from 'react'
import { platform } from '@/app/environment'
import { analytics, logScreenView } from '@/app/logging/analytics'
import { milestones } from '@/app/milestones'
import { launchContext } from '@/app/routing/links/launchContext'
import { remoteConfigBool, remoteConfigInt, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { askNotificationsAtStart, requestTrackingConsent } from '@/startup/permissions'
import { primers, showPrimer } from '@/startup/primers'
import { runUpdateStep } from '@/startup/updateGate'

/** Home has a moment for itself before anything is asked. */
const pauseBeforeQuestionsMs = 1000

/** Once home stands: the gates, the questions of the start, and the link that opened the app. */
export async function runStartupFlow(): Promise<void> {
  logScreenView('init')
  await milestones().walkthrough.settled()
  if (runtimeStore().readCachedTyped('runCount', 'integer') === 1) whenRemoteConfigReady(askForCookies)
  whenRemoteConfigReady(() => askAtStart().finally(() => milestones().startupPrompts.complete()))
  // Without a configuration nothing is asked, but whoever waits for the questions goes on.
  void milestones()
    .ioBackground.settled()
    .then(() => milestones().startupPrompts.settled())
    .then(() => milestones().startupPrompts.complete())
  milestones().pageHome.complete()
  await launchContext().followPendingLink()
  if (runtimeStore().readCachedTyped('runCount', 'integer') === 1) await welcome()
}

/** Somebody new gets a first gift, with a popup that says so. Who came by a sign-in link has one already. */
async function welcome(): Promise<void> {
  if (launchContext().link?.query.code) return
  const [{ grantOnboardingGift }, { popupHost }, { WelcomePopup }] = await Promise.all([
    import('@/engagement/onboardingGift'),
    import('@/remote_ui/popups/popupHost'),
    import('@/home/welcome/WelcomePopup'),
  ])
  const feature = userPreferences().readCachedTyped('homeOnboarding', 'text') ?? null
  await grantOnboardingGift(feature, 'popup')
  await popupHost().showPopup('onb_popup', 'onboarding', {
    args: { feature: feature ?? '' },
    builtIn: createElement(WelcomePopup),
  })
}

async function askForCookies(): Promise<void> {
  if (!remoteConfigBool('isEEA')) return
  const { CookieConsentPage } = await import('@/startup/CookieConsentPage')
  // A dialog that is closed without an answer counts as consent to the usual.
  analytics().consent((await showAppPopup<boolean>(createElement(CookieConsentPage))) ?? true)
}

async function askAtStart(): Promise<void> {
  const upToDate = await runUpdateStep()
  if (upToDate && remoteConfigBool('isHardLogin') && !platform().cloud.auth.user.value) await askForSignIn()
  await new Promise((resolve) => setTimeout(resolve, pauseBeforeQuestionsMs))
  askForTracking()
  await askForNotices()
}

function askForTracking(): void {
  const variant = remoteConfigInt('appTrackingVariant')
  if (variant !== 1 && variant !== 2) {
    requestTrackingConsent()
    return
  }
  const primer = variant === 1 ? primers.trackingA : primers.trackingB
  const consent = (close: () => void) => {
    requestTrackingConsent()
    close()
  }
  void showPrimer(primer(), consent, requestTrackingConsent)
}

async function askForNotices(): Promise<void> {
  if (remoteConfigInt('notificationVariant') !== 1) {
    await askNotificationsAtStart()
    return
  }
  const ask = async (close: () => void) => {
    if ((await askNotificationsAtStart()) === 'granted') close()
  }
  await showPrimer(primers.notification(), ask, askNotificationsAtStart)
}

async function askForSignIn(): Promise<void> {
  const { showAccountGate } = await import('@/accounts/sheet/accountGate')
  await showPrimer(primers.login(), (close) => {
    close()
    void showAccountGate('signIn', 'permission')
  })
}
