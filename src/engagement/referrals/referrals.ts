import { authService } from '@/accounts/authService'
import { callCloudFunction } from '@/app/cloudFunctions'
import { service } from '@/app/environment'
import { CloudFunctionException } from '@/app/errors'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { currentUser, registeredUser } from '@/app/session'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { creditDocument, loadReferralCode } from '@/credits/wallet'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import type { Doc } from '@/platform/cloud/documents'

/** A code from a link, until its account has redeemed it. */
const pendingCodeKey = 'referral:pendingCode'
const hasRedeemedKey = 'referral:hasRedeemed'
/** How many friends of each account this device knows of. */
const knownFriendsKey = 'referral:knownFriends'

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

/** What came of a friend's code. A refusal that is not final is tried again at the next start. */
type Redemption =
  { readonly earned: number } | { readonly refusal: string; readonly code: string; readonly isFinal: boolean }

/** The start of the app and the link that opened it may ask for the same code at once: only one of them gets an answer. */
const redemptions = service(() => new FutureStreamer())

/** Redeems the code that waits. Null when there was nothing to redeem, or not yet. */
export const autoRedeemReferral = (): Promise<Redemption | null> => redemptions().enqueue(redeemPendingCode)

async function redeemPendingCode(): Promise<Redemption | null> {
  const code = runtimeStore().readCachedTyped(pendingCodeKey, 'text')
  if (!code || !registeredUser() || !canRedeemCodes()) return null
  try {
    const earned = await redeemReferralCode(code)
    await runtimeStore().remove(pendingCodeKey)
    logAnalyticsEvent('refer_redeem_done')
    return { earned }
  } catch (error) {
    const refusal = (error instanceof CloudFunctionException && error.code) || 'unknown'
    const isFinal = refusal === 'already-exists' || refusal === 'invalid-argument'
    if (isFinal) await runtimeStore().remove(pendingCodeKey)
    logAnalyticsEvent('refer_redeem_fail', { reason: refusal })
    logWarning('Referral auto-redeem failed', error)
    return { refusal, code, isFinal }
  }
}

/** Why a code earned nothing, as people read it. Whoever has to show their mailbox first is sent a link. */
export async function tellRefusal(refusal: string, code: string): Promise<string> {
  const texts = textsOf('common')
  if (refusal === 'unverified-email') return askForMailbox()
  // The backend refuses it like an unknown one.
  if (refusal === 'invalid-argument' && code === (await loadReferralCode().catch(() => null)))
    return texts.cannotUseOwnReferralCode
  const known: Readonly<Record<string, string>> = {
    'already-exists': texts.alreadyRedeemedReferralCode,
    'invalid-argument': texts.referralCodeNotFound,
    'resource-exhausted': texts.referralCodeUsageLimit,
    'network-error': texts.networkError,
    timeout: texts.networkError,
  }
  return known[refusal] ?? generalErrorText()
}

/** Only a person whose mailbox is known can be a friend. */
async function askForMailbox(): Promise<string> {
  const texts = textsOf('common')
  try {
    await authService().sendVerificationEmail()
    return texts.verificationLinkSent({ email: currentUser().value?.email ?? '' })
  } catch (error) {
    logWarning('No link for the redemption went out', error)
    return texts.couldNotSendVerificationEmail
  }
}

/** Tells from now on when friends have redeemed the code of whoever is signed in, also while the app was closed. */
export function startReferralWatcher(onNewFriends: (friends: number, credits: number) => void): void {
  const known: Record<string, unknown> = { ...runtimeStore().readCachedTyped(knownFriendsKey, 'json') }
  const look = (document: Doc | null) => {
    const count = document?.data.referralCount
    if (!document || typeof count !== 'number' || count === known[document.id]) return
    // The friends that an account brings to a new device are no news.
    const news = count - Number(known[document.id] ?? count)
    known[document.id] = count
    void runtimeStore().writeStored(knownFriendsKey, known)
    if (news > 0) onNewFriends(news, news * creditsPerReferral())
  }
  creditDocument().listen(look)
  // Others have loaded it before.
  look(creditDocument().value)
}
