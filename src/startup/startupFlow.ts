import { createElement } from 'react'
import { platform, service } from '@/app/environment'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { analyticsConsent } from '@/app/logging/consent'
import { logError } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { milestones } from '@/app/milestones'
import { launchContext } from '@/app/routing/links/launchContext'
import { untilHome, untilNothingAsks } from '@/app/routing/untilNothingAsks'
import { remoteConfig, remoteConfigBool, remoteConfigInt, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { isFirstRun } from '@/startup/analyticsStart'
import { requestTrackingConsent } from '@/startup/permissions'
import { comesToSignIn } from '@/startup/walkthrough'

/** Home has a moment for itself before anything is asked. */
const pauseBeforeQuestionsMs = 1000

/** What the first run asks beside the gates. Whoever adds a question gives it a place here, never one of its own. */
export const firstQuestions = service(() => ({
  cookies: askForCookies,
  welcome,
}))

/** Once home stands: the gates, the link that opened the app, and the questions of the start, one after the other. */
export async function runStartupFlow(): Promise<void> {
  logScreenView('init')
  await milestones().walkthrough.settled()
  milestones().pageHome.complete()
  await askAtStart().finally(() => milestones().startupPrompts.complete())
}

async function askAtStart(): Promise<void> {
  const followLink = () => launchContext().followPendingLink()
  const { cookies, welcome } = firstQuestions()
  // A link has dialogs of its own, which may not meet the questions of a first run. Later nothing holds it up.
  const linkFollowed = isFirstRun() ? null : followLink()
  // A tour comes before the questions: they would cover what it points at.
  if (launchContext().link?.query.showcase !== undefined) await linkFollowed

  const { runUpdateStep } = await import('@/startup/updateGate')
  const status = await runUpdateStep()
  if (status === 'forceUpdate' || status === 'maintenanceMode') return
  await wait(pauseBeforeQuestionsMs)
  const offerSignIn = status === 'updated' ? askForSignIn : async () => {}
  const questions = isFirstRun()
    ? [cookies, followLink, offerSignIn, askForTracking, welcome]
    : [offerSignIn, askForTracking]
  for (const ask of questions) {
    await untilNothingAsks()
    await ask().catch((error) => logError('A step of the start failed', error))
  }
}

/** Somebody new gets a first gift, with a popup that says so. Who came to sign in has one already. */
async function welcome(): Promise<void> {
  if (comesToSignIn(launchContext().link)) return
  const [{ grantOnboardingGift }, { popupHost }, { WelcomePopup }] = await Promise.all([
    import('@/engagement/onboardingGift'),
    import('@/remote_ui/popups/popupHost'),
    import('@/home/welcome/WelcomePopup'),
  ])
  const feature = userPreferences().readCachedTyped('homeOnboarding', 'text') ?? null
  await grantOnboardingGift(feature, 'popup')
  // Whoever has begun with something while this was loaded is greeted afterwards.
  await untilHome()
  await popupHost().showPopup('onb_popup', 'onboarding', {
    args: { feature: feature ?? '' },
    builtIn: createElement(WelcomePopup, { feature: feature ?? '' }),
  })
}

async function askForCookies(): Promise<void> {
  // Without a configuration nobody knows whom to ask. Events wait in memory until then.
  if (!remoteConfig().ready.value)
    return whenRemoteConfigReady(() => void untilNothingAsks().then(() => firstQuestions().cookies()))
  if (!remoteConfigBool('isEEA') || analyticsConsent().value !== null) return
  const { askAboutCookies } = await import('@/settings/cookies')
  await askAboutCookies()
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

async function askForSignIn(): Promise<void> {
  if (!remoteConfigBool('isHardLogin') || platform().cloud.auth.user.value) return
  const [{ showAccountGate }, { primers, showPrimer }] = await Promise.all([
    import('@/accounts/sheet/accountGate'),
    import('@/startup/primers'),
  ])
  await showPrimer(primers.login(), (close) => {
    close()
    void showAccountGate('signIn', 'permission')
  })
}
