import { logAnalyticsEvent } from '@/app/logging/analytics'
import { launchContext, onboardingFeatureOf } from '@/app/routing/links/launchContext'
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
