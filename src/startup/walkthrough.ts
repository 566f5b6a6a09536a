import { logAnalyticsEvent } from '@/app/logging/analytics'
import { launchContext, onboardingFeatureOf } from '@/app/routing/links/launchContext'
import { currentUser } from '@/app/session'
import { debugSettings, userPreferences } from '@/app/storage/timedPrefsCache'
import { isFirstRun } from '@/startup/analyticsStart'

const placement = 'plc_onboarding'

/** Whether this start shows what the app can do. Somebody who comes with a sign-in code has seen that elsewhere. */
export function shouldRunWalkthrough(): boolean {
  const { link } = launchContext()
  if (link?.query.code) return false
  const override = debugSettings().readCachedTyped('walkthroughOverride', 'text')
  if (override === 'true' || override === 'false') return override === 'true'
  return isFirstRun() || onboardingFeatureOf(link) !== undefined
}

export async function showWalkthrough(): Promise<void> {
  const { presentWalkthrough } = await import('@/engagement/walkthrough/presentWalkthrough')
  await presentWalkthrough(placement)
}

/** The walkthrough of a start, and for a new guest what signing up earns. */
export async function runWalkthrough(): Promise<void> {
  const feature = onboardingFeatureOf(launchContext().link)
  if (feature) await userPreferences().writeStored('homeOnboarding', feature)
  // A browser knows its link from the beginning: none comes later.
  else logAnalyticsEvent('onb_dfrd_done', { has_link: 0, wait_ms: 0 })
  await showWalkthrough()
  if (!isFirstRun() || !currentUser().value?.isAnonymous) return
  const [{ isWelcomeGiftEnabled }, { showAccountGate }] = await Promise.all([
    import('@/accounts/welcomeGift'),
    import('@/accounts/sheet/accountGate'),
  ])
  if (isWelcomeGiftEnabled()) await showAccountGate('signUpFreeCredits', placement)
}
