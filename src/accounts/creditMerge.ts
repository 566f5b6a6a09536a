import { platform, service } from '@/app/environment'
import { logInfo, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { PlatformError } from '@/platform/errors'

/** Tokens of anonymous accounts, each with the account that gets what they have. */
const key = 'pendingCreditMerges'

const merges = service(() => new FutureStreamer())

const readPending = (): Record<string, unknown> => runtimeStore().readShared(key, 'json') ?? {}

/** Moves the credits and jobs of an anonymous account to the signed-in one. What fails now is tried again later. */
export function mergeAnonymousCredits(anonymousIdToken: string, into: string): Promise<void> {
  return merges().enqueue(async () => {
    // Written first: a page that is closed now goes on at its next start.
    await runtimeStore().writeStored(key, { ...readPending(), [anonymousIdToken]: into })
    await runPending()
  })
}

/** Tries the moves again that could not be made. Only those into the signed-in account: the others wait for theirs. */
export const retryCreditMerges = (): Promise<void> => merges().enqueue(runPending)

async function runPending(): Promise<void> {
  const { cloud } = platform()
  const uid = cloud.auth.user.value?.uid
  for (const [token, into] of Object.entries(readPending())) {
    if (into !== uid) continue
    try {
      await cloud.call('user_credit_merge', { anonymousIdToken: token })
      logInfo(`Merged anonymous user credits to ${uid}`)
    } catch (error) {
      logWarning(`Failed to merge anonymous user credits: ${error}`)
      // A token that has grown too old will not get better.
      if (!(error instanceof PlatformError && error.code === 'invalid-argument')) continue
    }
    const { [token]: _done, ...left } = readPending()
    await runtimeStore().writeStored(key, left)
  }
}
