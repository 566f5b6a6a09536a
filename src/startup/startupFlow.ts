import { createElement } from 'react'
import { platform } from '@/app/environment'
import { analytics, logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { wait } from '@/app/logging/waits'
import { milestones } from '@/app/milestones'
import { launchContext } from '@/app/routing/links/launchContext'
import { remoteConfigBool, remoteConfigInt, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { askNotifications, askNotificationsAtStart, requestTrackingConsent } from '@/startup/permissions'

/** Home has a moment for itself before anything is asked. */
const pauseBeforeQuestionsMs = 1000

/** Once home stands: the gates, the questions of the start, and the link that opened the app. */
export async function runStartupFlow(): Promise<void> {
  logScreenView('init')
  await milestones().walkthrough.settled()
  milestones().pageHome.complete()
  const linkFollowed = launchContext().followPendingLink()
  // A tour comes before the questions: they would cover what it points at.
  if (launchContext().link?.query.showcase !== undefined) await linkFollowed
  const isFirstRun = runtimeStore().readCachedTyped('runCount', 'integer') === 1
  if (isFirstRun) whenRemoteConfigReady(askForCookies)
  whenRemoteConfigReady(() => askAtStart().finally(() => milestones().startupPrompts.complete()))
  // Without a configuration nothing is asked, but whoever waits for the questions goes on.
  void milestones()
    .ioBackground.settled()
    .then(() => milestones().startupPrompts.settled())
    .then(() => milestones().startupPrompts.complete())
  await linkFollowed
  if (!isFirstRun) return
  await wait(pauseBeforeQuestionsMs)
  await welcome()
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
  // Consent is something that a person gives: the dialog stays until it is answered, and no answer is none.
  const answer = await showAppPopup<boolean>(createElement(CookieConsentPage), { barrierDismissible: false })
  analytics().consent(answer === true)
}

async function askAtStart(): Promise<void> {
  const { runUpdateStep } = await import('@/startup/updateGate')
  const upToDate = await runUpdateStep()
  if (upToDate && remoteConfigBool('isHardLogin') && !platform().cloud.auth.user.value) await askForSignIn()
  await wait(pauseBeforeQuestionsMs)
  await askForTracking()
  await askForNotices()
}

async function askForTracking(): Promise<void> {
  logAnalyticsEvent('att_dialog_show')
  const variant = remoteConfigInt('appTrackingVariant')
  if (variant !== 1 && variant !== 2) {
    requestTrackingConsent()
    return
  }
  const { primers, showPrimer } = await import('@/startup/primers')
  const primer = variant === 1 ? primers.trackingA : primers.trackingB
  const consent = (close: () => void) => {
    requestTrackingConsent()
    close()
  }
  await showPrimer(primer(), consent, requestTrackingConsent)
}

async function askForNotices(): Promise<void> {
  if (remoteConfigInt('notificationVariant') !== 1) {
    await askNotificationsAtStart()
    return
  }
  const { primers, showPrimer } = await import('@/startup/primers')
  const ask = async (close: () => void) => {
    if ((await askNotifications()) === 'granted') close()
  }
  await showPrimer(primers.notification(), ask, askNotificationsAtStart)
}

async function askForSignIn(): Promise<void> {
  const [{ showAccountGate }, { primers, showPrimer }] = await Promise.all([
    import('@/accounts/sheet/accountGate'),
    import('@/startup/primers'),
  ])
  await showPrimer(primers.login(), (close) => {
    close()
    void showAccountGate('signIn', 'permission')
  })
}
