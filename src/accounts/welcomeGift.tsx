import { authService } from '@/accounts/authService'
import { earlierPromise, forgetPromisedGift, promiseGift } from '@/accounts/promisedGift'
import { callCloudFunction } from '@/app/cloudFunctions'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { registeredUser } from '@/app/session'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'

/** The credits that a new account gets; 0 switches the gift off. */
export const welcomeGiftAmount = (): number => remoteConfigInt('signup_free_credits')
export const isWelcomeGiftEnabled = (): boolean => welcomeGiftAmount() >= 1

/** Asks for the gift of the signed-in account. The backend decides, once for each account; false is no failure. */
export async function grantWelcomeCredits(): Promise<boolean> {
  await promiseGift()
  const { granted, creditsEarned } = await callCloudFunction('grant_welcome_credits', { app: flavour.productKey })
  await forgetPromisedGift()
  if (granted !== true) return false
  logAnalyticsEvent('signup_grant_done', { amount: Math.trunc(creditsEarned ?? welcomeGiftAmount()) })
  return true
}

/** Asks for a gift that an earlier run has promised and not given. */
export async function retryWelcomeGift(): Promise<void> {
  const promised = earlierPromise()
  const uid = registeredUser()?.uid
  if (!isWelcomeGiftEnabled() || !promised || !uid) return
  if (uid !== promised) return forgetPromisedGift()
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
