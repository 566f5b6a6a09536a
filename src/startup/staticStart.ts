/*
 * Starts what can wait until home stands, and wires parts that do not import each other.
 * `startStatic` waits for two milestones: remote surfaces and export steps follow the first, while
 * the rest also needs the background start. Larger modules are imported when their turn comes.
 */
import { retryWelcomeGift } from '@/accounts/welcomeGift'
import { logError, logInfo } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { showEmoji } from '@/gui_widgets/theme/showEmoji'
import { followDeviceFields } from '@/messaging/deviceFields'
import { cancelRelatedNotifications } from '@/messaging/notificationBasket'
import { offerNoticesWhileWaiting } from '@/messaging/notificationFlyer'
import { askNotifications } from '@/messaging/notificationPermission'
import { isNewVersion } from '@/startup/ioStart'
import { protectScreenshots } from '@/startup/screenshotProtection'

/** What follows the first page, in its order. */
export async function startStatic(): Promise<void> {
  // Nothing below may take the processor from home.
  await milestones().pageHome.settled()
  await startSurfaces()
  await enterExportSteps()
  await milestones().ioBackground.settled()
  // Not awaited, so loading the referral code does not hold up the steps below.
  void import('@/engagement/referrals/rewardDialogs').then(({ runReferralStartupStep }) => runReferralStartupStep())
  showEmoji()
  protectScreenshots()
  offerNoticesWhileWaiting()
  void followDeviceFields()
  // One of the two flags is enough. With both off, the code for ads is not loaded.
  if (remoteConfigBool('is_interstitial_ads') || remoteConfigBool('is_rewarded_ads'))
    void import('@/messaging/ads/setUpAds').then(({ setUpAds }) => setUpAds())
  logInfo(`App version: ${runtimeStore().readCachedTyped('appVersion', 'text')}`)
  await retryWelcomeGift()
}

async function startSurfaces(): Promise<void> {
  const [{ startRemoteSurfaces }, { popupHooks }, { isTourRunning }] = await Promise.all([
    import('@/remote_ui/startSurfaces'),
    import('@/remote_ui/popups/hooks'),
    import('@/engagement/tours/tours'),
  ])
  // The hooks are filled in before `startRemoteSurfaces` runs, so the surfaces find them from
  // their beginning.
  Object.assign(popupHooks(), {
    // A function, so the value is read when a popup asks and not when the hooks are set.
    isNewVersion: () => isNewVersion,
    isTourStepOnScreen: isTourRunning,
    requestNotificationPermission: askNotifications,
    rateApp: async () => (await import('@/settings/rating/rating')).requestStoreReview(),
  })
  // The earlier action is kept and still gives the result; the tour is started beside it. Without
  // an earlier action the result is undefined.
  const { onbEditor } = popupHooks().actions
  popupHooks().actions.onbEditor = (args) => {
    void import('@/startup/tours').then(({ startEditorTour }) => startEditorTour())
    return onbEditor?.(args)
  }
  popupHooks().actions.onbSignUp = async () =>
    (await import('@/accounts/sheet/accountGate')).showAccountGate('signUpFreeCredits', 'plc_onboarding')
  startRemoteSurfaces()
}

async function enterExportSteps(): Promise<void> {
  const { exportSteps } = await import('@/media/pick/saveMedia')
  exportSteps().after.push(cancelRelatedNotifications)
  // An export waits at most for the rating code to load, not for the question itself.
  exportSteps().after.push(async () => {
    const { askForRatingAtHome } = await import('@/settings/rating/rating')
    // Nothing waits until the person is home.
    askForRatingAtHome().catch((error) => logError('A rating could not be asked for', error))
  })
}
