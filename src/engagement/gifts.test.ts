/*
 * Checks that welcome gifts and friends' codes outlast interruptions without being granted twice,
 * and that news of friends is told once. Accounts, credits and stored preferences live in a fake
 * platform, made anew before each test. `restart` puts a new environment on that same platform,
 * which is how a test plays the next start of the app: what was stored stays, what was held in
 * memory begins again. Where a test restarts is therefore part of what it checks.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { authService } from '@/accounts/authService'
import { grantWelcomeCredits, retryWelcomeGift } from '@/accounts/welcomeGift'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import {
  autoRedeemReferral,
  startReferralWatcher,
  storeReferralCode,
  tellRefusal,
} from '@/engagement/referrals/referrals'
import type { Engine } from '@/engine/engine'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const restart = () => {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // The configuration belongs to the new environment, so its default has to be added after each
  // restart.
  remoteConfig().addDefaults({ signup_free_credits: 50 })
}
/**
 * The default is worked out at each call: `credit()` reads whoever is signed in at that moment,
 * and a friend's document needs the uid.
 */
const credit = (uid = authService().currentUser!.uid) => platform.cloud.server.documents.read(`userCredit/${uid}`)!
const signUp = async (name: string) => {
  await authService().signOut()
  await authService().signUpWithEmail(`${name}@example.com`, name, 'Sunny-day!1')
  const { uid } = authService().currentUser!
  // Starts the gift at 0, so a 50 seen later was added after the account was made.
  platform.cloud.server.documents.patch(`userCredit/${uid}`, { pro_gift: 0 })
  return uid
}

beforeEach(() => {
  platform = fakePlatform({
    cloud: fakeCloud({ signup_free_credits: '50', referralMaxRedemptions: '10', referralCreditsPerReferee: '5' }),
  })
  restart()
})

describe('the welcome gift', () => {
  const pending = () => userPreferences().readCachedTyped('welcomeGiftPendingUid', 'text')

  // Nothing asks for the gift before the restart, so the retry has to learn of it from what was
  // stored. The uid is compared to show that the same account is still signed in.
  it('comes at the next start when the page closed as soon as the account was made', async () => {
    const uid = await signUp('ana')
    restart()
    await retryWelcomeGift()
    expect([uid, credit(uid).pro_gift]).toEqual([authService().currentUser!.uid, 50])
  })

  it('comes at the next start when its request was cut short, and only once', async () => {
    const uid = await signUp('ana')
    // Makes all calls to the cloud fail until `mockRestore`, also those that are not about the
    // gift.
    const call = vi.spyOn(platform.cloud, 'call').mockRejectedValue(new PlatformError('network-request-failed', 'gone'))
    await expect(grantWelcomeCredits()).rejects.toMatchObject({ code: 'network-error' })
    call.mockRestore()
    await retryWelcomeGift() // in the same run the person may be about to claim it
    expect([pending(), credit().pro_gift]).toEqual([uid, 0])
    // The retry before this left the gift at 0 and the account pending; after the restart the same
    // call brings it.
    restart()
    await retryWelcomeGift()
    // The entries are evaluated in order: the 50 is read before the gift is asked for again, and
    // false says that this request granted nothing.
    expect([pending(), credit().pro_gift, await grantWelcomeCredits()]).toEqual([undefined, 50, false])
  })

  it('is never asked for on behalf of another account', async () => {
    const uid = await signUp('ana')
    // Puts another uid in place of the one that signing up had left.
    await userPreferences().writeStored('welcomeGiftPendingUid', 'somebody')
    await authService().signOut()
    await authService().ensureSignedIn()
    restart()
    await retryWelcomeGift()
    // The account from `ensureSignedIn` leaves the entry alone. Once Ana is back, the retry below
    // removes it but gives her nothing, as the uid is not hers.
    expect(pending()).toBe('somebody')
    await platform.cloud.auth.signIn({ provider: 'password', email: 'ana@example.com', password: 'Sunny-day!1' })
    expect(authService().currentUser!.uid).toBe(uid)
    await retryWelcomeGift()
    expect([pending(), credit().pro_gift]).toEqual([undefined, 0])
  })
})

describe('a friend’s code', () => {
  const waiting = () => runtimeStore().readCachedTyped('referral:pendingCode', 'text')

  it('waits for an account and earns credits for both', async () => {
    const friend = await signUp('bo')
    await storeReferralCode(String(credit(friend).referralCode))
    await authService().signOut()
    await authService().ensureSignedIn()
    // Without a registered account nothing is redeemed, and null is no refusal: the code stays for
    // the account made next.
    expect([await autoRedeemReferral(), waiting()]).toEqual([null, credit(friend).referralCode])
    await signUp('ana')
    expect(await autoRedeemReferral()).toEqual({ earned: 5 })
    expect([waiting(), credit().hasRedeemed, credit(friend).referralCount]).toEqual([undefined, true, 1])
  })

  it('is redeemed once when the start of the app and the link that opened it ask for it at once', async () => {
    const friend = await signUp('bo')
    await signUp('ana')
    await storeReferralCode(String(credit(friend).referralCode))
    // Both calls start before either has an answer. The second gets null rather than a refusal for
    // a code already used.
    expect(await Promise.all([autoRedeemReferral(), autoRedeemReferral()])).toEqual([{ earned: 5 }, null])
  })

  // The second column tells whether the code stays for another try, the opposite of `isFinal`: a
  // wrong or used code is dropped, while a limit or an outage keeps it.
  it.each([
    ['invalid-argument', false],
    ['already-exists', false],
    ['resource-exhausted', true],
    ['unavailable', true],
  ] as const)('that fails with "%s" says so, and is kept: %s', async (code, kept) => {
    await signUp('ana')
    await storeReferralCode('FRIEND01')
    vi.spyOn(platform.cloud, 'call').mockRejectedValue(new PlatformError(code, 'no'))
    expect(await autoRedeemReferral()).toMatchObject({ isFinal: !kept })
    expect(waiting()).toBe(kept ? 'FRIEND01' : undefined)
  })

  it('is not "not found" when it is their own', async () => {
    await signUp('ana')
    await storeReferralCode(String(credit().referralCode))
    const outcome = await autoRedeemReferral()
    // Narrows the type to a refusal for the next line, and fails the test if the code was accepted
    // or nothing was tried.
    if (!outcome || 'earned' in outcome) throw new Error('It was taken')
    expect(await tellRefusal(outcome.refusal, outcome.code)).toBe(textsOf('common').cannotUseOwnReferralCode)
  })
})

it('tells a person about every friend who has come since the last look, but not on a new device', async () => {
  const uid = await signUp('ana')
  const count = async (referralCount: number) => {
    platform.cloud.server.documents.patch(`userCredit/${uid}`, { referralCount })
    // Leaves the watcher a moment to hear of this count before the next one replaces it.
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  const watch = () => {
    const told: [number, number][] = []
    startReferralWatcher((friends, credits) => told.push([friends, credits]))
    return told
  }
  const first = watch()
  // The first count is where the watcher starts from, so it tells nothing.
  await count(0)
  // From 0 to 1 is one friend and from 1 to 3 two more. The drop to 2 tells nothing but lowers the
  // known count, so the return to 3 tells of one again.
  for (const friends of [1, 3, 2, 3]) await count(friends)
  expect(first).toEqual([
    [1, 10],
    [2, 20],
    [1, 10],
  ])
  await count(5)
  restart()
  // Known friends are kept by uid. With 3 known and 5 on the server, the new watcher tells of two
  // at once.
  await runtimeStore().writeStored('referral:knownFriends', { [uid]: 3 })
  const second = watch()
  await vi.waitFor(() => expect(second).toEqual([[2, 20]]))
  // Emptying the preferences plays a new device: the 5 friends found there become the starting
  // point, and the sixth is the first to be told.
  for (const key of platform.preferences.keys()) platform.preferences.remove(key)
  restart()
  const elsewhere = watch()
  await count(5)
  await count(6)
  expect(elsewhere).toEqual([[1, 10]])
})
