import { platform, service } from '@/app/environment'
import { userPreferences } from '@/app/storage/timedPrefsCache'

/** The account that has not got its welcome gift yet. */
const key = 'welcomeGiftPendingUid'
/** Whether it was promised in this run: then the person may be about to claim it. */
const thisRun = service(() => ({ hasPromised: false }))

/** From now on the signed-in account gets its gift at the next start at the latest. */
export async function promiseGift(): Promise<void> {
  const uid = platform().cloud.auth.user.value?.uid
  thisRun().hasPromised = true
  if (uid) await userPreferences().writeStored(key, uid)
  else await forgetPromisedGift()
}

export const forgetPromisedGift = (): Promise<void> => userPreferences().remove(key)

/** The account that an earlier run has promised a gift. */
export const earlierPromise = (): string | undefined =>
  thisRun().hasPromised ? undefined : userPreferences().readCachedTyped(key, 'text')
