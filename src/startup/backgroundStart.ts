import { authService } from '@/accounts/authService'
import { platform } from '@/app/environment'
import { milestones } from '@/app/milestones'
import { configureAndFetchRemoteConfig, remoteConfig } from '@/app/storage/remoteConfig'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { followCookieAnswer } from '@/startup/analyticsStart'
import { watchKeptWork } from '@/startup/keptWork'

/** What the first page does not wait for. The steps run side by side. */
export async function startInBackground(): Promise<void> {
  followCookieAnswer()
  watchKeptWork()
  await Promise.all([milestones().signedIn.run(() => authService().start()), configureAndFetchRemoteConfig()])
  platform().device.online.listen((online) => online && void catchUp())
  await backgroundJobs().restore()
}

/** What a start without a connection had to leave out. */
async function catchUp(): Promise<void> {
  await authService().ensureSignedIn({ silent: true })
  if (!remoteConfig().ready.value) await configureAndFetchRemoteConfig()
}
