import { emailActionOf } from '@/accounts/emailActionLink'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { type IncomingLink, launchContext, onboardingFeatureOf } from '@/app/routing/links/launchContext'
import { debugSettings, userPreferences } from '@/app/storage/timedPrefsCache'
import { isFirstRun } from '@/startup/analyticsStart'

const placement = 'plc_onboarding'

/** Whether a link brings somebody who has begun elsewhere, and only signs in here. */
export const comesToSignIn = (link: IncomingLink | null): boolean =>
  Boolean(link?.query.code) || emailActionOf(link?.url ?? null)?.action === 'signIn'

/** Whether this start shows what the app can do. Somebody who comes to sign in has seen that elsewhere. */
export function shouldRunWalkthrough(): boolean {
  const { link } = launchContext()
  if (comesToSignIn(link)) return false
  const override = debugSettings().readCachedTyped('walkthroughOverride', 'text')
  if (override === 'true' || override === 'false') return override === 'true'
  return isFirstRun() || onboardingFeatureOf(link) !== undefined
}

export async function showWalkthrough(onShown?: () => void): Promise<void> {
  const { presentWalkthrough } = await import('@/engagement/walkthrough/presentWalkthrough')
  await presentWalkthrough(placement, onShown)
}

/** The walkthrough of a start. `onShown` runs once it covers the screen. */
export async function runWalkthrough(onShown: () => void): Promise<void> {
  const feature = onboardingFeatureOf(launchContext().link)
  if (feature) await userPreferences().writeStored('homeOnboarding', feature)
  // A browser knows its link from the beginning: none comes later.
  else logAnalyticsEvent('onb_dfrd_done', { has_link: 0, wait_ms: 0 })
  await showWalkthrough(onShown)
}
