import { authService } from '@/accounts/authService'
import { callCloudFunction } from '@/app/cloudFunctions'
import { service } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { registeredUser } from '@/app/session'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'

/** The account whose gift was asked for, until the answer has come. */
const pendingKey = 'welcomeGiftPendingUid'
/** Whether that was in this run: then the person may be about to claim it. */
const thisRun = service(() => ({ hasAsked: false }))

/** The credits that a new account gets; 0 switches the gift off. */
export const welcomeGiftAmount = (): number => remoteConfigInt('signup_free_credits')
export const isWelcomeGiftEnabled = (): boolean => welcomeGiftAmount() >= 1

/** From now on the signed-in account gets its gift at the next start at the latest. */
export async function markWelcomeGiftPending(): Promise<void> {
  const uid = authService().currentUser?.uid
  thisRun().hasAsked = true
  if (uid) await userPreferences().writeStored(pendingKey, uid)
  else await userPreferences().remove(pendingKey)
}

/** Asks for the gift of the signed-in account. The backend decides, once for each account; false is no failure. */
export async function grantWelcomeCredits(): Promise<boolean> {
  await markWelcomeGiftPending()
  const { granted, creditsEarned } = await callCloudFunction('grant_welcome_credits', { app: flavour.productKey })
  await userPreferences().remove(pendingKey)
  if (granted !== true) return false
  logAnalyticsEvent('signup_grant_done', { amount: Math.trunc(creditsEarned ?? welcomeGiftAmount()) })
  return true
}

/** Asks again for a gift that an earlier run did not get an answer about. */
export async function retryWelcomeGift(): Promise<void> {
  const pendingUid = userPreferences().readCachedTyped(pendingKey, 'text')
  const uid = registeredUser()?.uid
  if (!isWelcomeGiftEnabled() || !pendingUid || !uid || thisRun().hasAsked) return
  if (uid !== pendingUid) return userPreferences().remove(pendingKey)
  await grantWelcomeCredits().catch((error) => logWarning('Welcome-gift grant retry deferred', error))
}

/** Gives a new account its gift and shows it. Answers whether there was one. */
export async function grantWelcomeGiftOnSignIn(): Promise<boolean> {
  if (!isWelcomeGiftEnabled() || !authService().lastSignInCreatedAccount || !registeredUser()) return false
  const granted = await grantWelcomeCredits().catch((error) => {
    logWarning('Welcome-gift grant on sign-in deferred', error)
    return false
  })
  if (!granted) return false
  const { WelcomeRewardPage } = await import('@/accounts/WelcomeRewardPage')
  await showAppPopup(<WelcomeRewardPage credits={welcomeGiftAmount()} />, {
    routeName: 'welcome_reward',
    useSafeArea: false,
  })
  return true
}
