import { logInfo } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { hasOwnContentHost } from '@/app/storage/storageRoot'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { retryWelcomeGift } from '@/engagement/welcomeGift'
import { startVision } from '@/media/faces/visionStart'
import { isNewVersion } from '@/startup/ioStart'

/** What follows the first page, in its order. */
export async function startStatic(): Promise<void> {
  await milestones().initContext.settled()
  await startSurfaces()
  await milestones().ioBackground.settled()
  logInfo(`App version: ${runtimeStore().readCachedTyped('appVersion', 'text')}`)
  void milestones()
    .pageHome.settled()
    .then(() => import('@/engagement/referrals/rewardDialogs'))
    .then(({ runReferralStartupStep }) => runReferralStartupStep())
  await startVision()
  await retryWelcomeGift()
}

async function startSurfaces(): Promise<void> {
  const [{ startRemoteSurfaces }, { popupHooks }, { publishing }] = await Promise.all([
    import('@/remote_ui/startSurfaces'),
    import('@/remote_ui/popups/hooks'),
    import('@/remote_ui/packages/sources'),
  ])
  publishing().possible = hasOwnContentHost
  popupHooks().isNewVersion = () => isNewVersion
  startRemoteSurfaces()
}
