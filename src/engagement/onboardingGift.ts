import { logAnalyticsEvent } from '@/app/logging/analytics'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { rawFlags, runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import { creditTotal, logCreditChanges, setCreditBucket } from '@/credits/wallet'
import { freeRequestsKey } from '@/jobs/submit'

const grantedKey = 'onboarding_gift_granted'

/**
 * Gives somebody new what brought them here: credits for avatars, free photos for everything else. Once for an
 * installation, in its first run.
 */
export async function grantOnboardingGift(feature: string | null, trigger: 'deeplink' | 'popup'): Promise<void> {
  if ((await runtimeStore().readStoredValue('runCount', 'integer', 0)) !== 1) return
  if (feature) await userPreferences().writeStored('homeOnboarding', feature)
  if ((await rawFlags().readStoredValue(grantedKey, 'integer', 0)) === 1) return

  const isAvatar = feature === 'avatar'
  const amount = isAvatar ? remoteConfigInt('onb_avatar_gift_credits', 300) : remoteConfigInt('onb_free_ai_photo', 3)
  if (isAvatar) {
    await setCreditBucket('gift', (await creditTotal('gift')) + amount)
    await logCreditChanges({ gift: amount }, 'Gift')
  } else {
    const free = await runtimeStore().readStoredValue(freeRequestsKey, 'integer', 0)
    await runtimeStore().writeStored(freeRequestsKey, Math.max(0, free + amount))
  }
  await rawFlags().writeStored(grantedKey, 1)
  logAnalyticsEvent('onb_reward_gen', {
    ...(feature && { feature }),
    type: isAvatar ? 'gift' : 'free_avatar',
    amount,
    trigger,
  })
}
