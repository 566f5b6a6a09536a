/*
 * Asks the backend for a gift during the first run and notes on the device that it was granted.
 * The stored run count and the stored flag decide whether the call happens; its answer then feeds
 * the credit log and one analytics event.
 */
import { callCloudFunction } from '@/app/cloudFunctions'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { rawFlags, runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import { logCreditChanges } from '@/credits/wallet'
import { onboardingVariantOf } from '@/remote_ui/popups/popupTexts'

const grantedKey = 'onboarding_gift_granted'

/**
 * Gives somebody new what brought them here: credits for avatars, free photos for everything else. Once for an
 * installation, in its first run.
 */
export async function grantOnboardingGift(feature: string | null, trigger: 'deeplink' | 'popup'): Promise<void> {
  if ((await runtimeStore().readStoredValue('runCount', 'integer', 0)) !== 1) return
  // Stands before the granted check, so a later call in the same run can still change the stored
  // feature without a second gift.
  if (feature) await userPreferences().writeStored('homeOnboarding', feature)
  if ((await rawFlags().readStoredValue(grantedKey, 'integer', 0)) === 1) return

  const variant = onboardingVariantOf(feature ?? '')
  const { credits = 0, freePhotos = 0 } = await callCloudFunction('onboarding_gift', { feature: variant })
  const amount = credits + freePhotos
  if (credits) await logCreditChanges({ gift: credits }, 'Gift')
  // Written only once the backend has answered: a call that throws leaves the flag unset, and
  // another call in the first run can try again.
  await rawFlags().writeStored(grantedKey, 1)
  logAnalyticsEvent('onb_reward_gen', {
    ...(feature && { feature }),
    type: variant === 'avatar' ? 'gift' : 'free_avatar',
    amount,
    trigger,
  })
}
