import { callCloudFunction } from '@/app/cloudFunctions'
import { platform } from '@/app/environment'
import { CloudFunctionException } from '@/app/errors'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { registeredUser } from '@/app/session'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { creditDocument } from '@/credits/wallet'
import type { Doc } from '@/platform/cloud/documents'

/** A code from a link, until its account has redeemed it. */
const pendingCodeKey = 'referral:pendingCode'
const hasRedeemedKey = 'referral:hasRedeemed'
const lastSeenKey = 'referral:lastSeenReferralCount'

export const creditsPerReferral = (): number => remoteConfigInt('referralCreditsPerReferral', 10)
export const creditsPerReferee = (): number => remoteConfigInt('referralCreditsPerReferee', 5)
export const maxRedemptions = (): number => remoteConfigInt('referralMaxRedemptions', 10)

export const isValidReferralCode = (code: string): boolean => /^[A-Z0-9]{8}$/.test(code)

/** Keeps a friend's code until somebody with an account of their own is signed in. */
export const storeReferralCode = (code: string): Promise<void> => runtimeStore().writeStored(pendingCodeKey, code)

/** Whether a friend's link can still earn something on this device. */
export const canRedeemCodes = (): boolean => !runtimeStore().readCachedTyped(hasRedeemedKey, 'flag')

/** Redeems a friend's code for the signed-in account. Answers the credits that it earned. */
export async function redeemReferralCode(code: string): Promise<number> {
  const { creditsEarned } = await callCloudFunction('referral_redeem', { code, app: flavour.productKey })
  await runtimeStore().writeStored(hasRedeemedKey, true)
  return Math.trunc(creditsEarned ?? 0)
}

/** Redeems the code that waits. Answers what it earned; null when there was nothing to redeem, or not yet. */
export async function autoRedeemReferral(): Promise<number | null> {
  const code = runtimeStore().readCachedTyped(pendingCodeKey, 'text')
  if (!code || !registeredUser() || !canRedeemCodes()) return null
  try {
    const earned = await redeemReferralCode(code)
    await runtimeStore().remove(pendingCodeKey)
    logAnalyticsEvent('refer_redeem_done')
    return earned
  } catch (error) {
    if (!(error instanceof CloudFunctionException)) {
      logError('Referral auto-redeem error', error)
      return null
    }
    // Such a code will never do; after any other failure it is tried again.
    if (error.code === 'already-exists' || error.code === 'invalid-argument')
      await runtimeStore().remove(pendingCodeKey)
    logAnalyticsEvent('refer_redeem_fail', { reason: error.code ?? 'unknown' })
    logWarning('Referral auto-redeem failed', error)
    return null
  }
}

/** Tells when friends have redeemed the code of the account that is signed in now, also while the app was closed. */
export function startReferralWatcher(onNewFriends: (friends: number, credits: number) => void): void {
  const uid = registeredUser()?.uid
  if (!uid) return
  let lastSeen = runtimeStore().readCachedTyped(lastSeenKey, 'integer') ?? 0
  const look = (document: Doc | null) => {
    const count = document?.id === uid ? document.data.referralCount : undefined
    if (typeof count !== 'number' || count === lastSeen) return
    // The first count ever seen is no news.
    if (count > lastSeen && lastSeen > 0) onNewFriends(count - lastSeen, (count - lastSeen) * creditsPerReferral())
    lastSeen = count
    void runtimeStore().writeStored(lastSeenKey, count)
  }
  const stop = creditDocument().listen(look)
  // Others have loaded it before.
  look(creditDocument().value)
  const stopUser = platform().cloud.auth.user.listen((user) => {
    if (user?.uid === uid) return
    // Another account has friends of its own.
    stop()
    stopUser()
    void runtimeStore().remove(lastSeenKey)
  })
}
