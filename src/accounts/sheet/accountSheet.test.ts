/*
 * Plays the account sheet's model against a fake platform, without the view: the tests call the
 * methods that the buttons would call, then look at the step, the logged screens and the gift on
 * the fake server. The first group signs in or steps back within the sheet, the second comes back
 * by a mailed link. Before each test the platform is built anew and a guest is signed in.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { authService } from '@/accounts/authService'
import { AccountSheetModel, openAccountSheet, type SheetOpening } from '@/accounts/sheet/accountSheetModel'
import { completePostSignIn } from '@/accounts/sheet/resumeSignup'
import { readSignupPendingPlacement, storeSignupPendingPlacement } from '@/accounts/signupPlacement'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { registeredUser } from '@/app/session'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let screens: string[]
const close = vi.fn()

// The order matters: the environment comes first because the services depend on it, and the guest
// must be signed in before a credit record can be put under that uid.
beforeEach(async () => {
  platform = fakePlatform({ cloud: fakeCloud({ signup_free_credits: '50' }) })
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  remoteConfig().addDefaults({ signup_free_credits: 50 })
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  await authService().ensureSignedIn()
  platform.cloud.server.documents.patch(`userCredit/${authService().currentUser!.uid}`, { pro_gift: 0 })
  screens = []
  // slice(11) cuts off 'screen:sign', so 'screen:signup_sheet' is kept as 'up_sheet'.
  analytics().slotListener = (slot) => void (slot.startsWith('screen:signup') && screens.push(slot.slice(11)))
  close.mockReset()
})

/**
 * Does by hand what showAccountGate and the view do otherwise: sets close and registers the sheet
 * as the open one.
 */
function open(more: Partial<SheetOpening> = {}): AccountSheetModel {
  const sheet = new AccountSheetModel({ reason: 'signUpFreeCredits', source: 'test', ...more })
  sheet.close = close
  openAccountSheet().current = sheet
  return sheet
}
const step = (sheet: AccountSheetModel) => sheet.state.value.step
const gift = () => platform.cloud.server.documents.read(`userCredit/${authService().currentUser!.uid}`)?.pro_gift

describe('the account sheet', () => {
  it('goes back step by step, and closes from its first one', async () => {
    const sheet = open()
    sheet.chooseEmail()
    await sheet.submitEmail('ana@example.com')
    expect([step(sheet), readSignupPendingPlacement()]).toEqual([
      'checkInbox',
      { reason: 'signUpFreeCredits', source: 'test' },
    ])
    // The array is filled from left to right, so step(sheet) sees the step after leave() has moved
    // it.
    expect([sheet.leave(), step(sheet)]).toEqual([false, 'email'])
    expect([sheet.leave(), step(sheet)]).toEqual([false, 'sheet'])
    expect([sheet.leave(), readSignupPendingPlacement()]).toEqual([true, null])
    expect(screens).toEqual(['up_sheet', 'up_email', 'up_inbox', 'up_email', 'up_sheet'])
  })

  it('stays where it is when the link cannot be sent', async () => {
    const sheet = open({ start: 'email' })
    platform.cloud.server.offline = true
    // Not awaited: the test goes on as soon as a second route lies above home.
    void sheet.submitEmail('ana@example.com')
    await vi.waitFor(() => expect(navigator().routes.value).toHaveLength(2))
    expect([step(sheet), readSignupPendingPlacement()]).toEqual(['email', null])
  })

  // The second sign-in creates no account, so outcomeWithGift answers before any grant: the gift
  // stays 50, the reason becomes signIn, and the screen is up_done instead of up_granted.
  it('gives a new account its credits once, and welcomes an old one back', async () => {
    platform.cloud.server.auth.providerAnswer = { provider: 'google.com', idToken: 'ana@example.com' }
    const first = open()
    await first.signInWith('google.com')
    expect([step(first), first.state.value.reason, gift()]).toEqual(['done', 'signUpFreeCredits', 50])
    await authService().signOut()
    await authService().ensureSignedIn()
    const second = open()
    await second.signInWith('google.com')
    expect(second.state.value).toMatchObject({ step: 'done', reason: 'signIn', existingAccount: true })
    expect([gift(), screens.at(-1)]).toEqual([50, 'up_done'])
  })

  it('gives the gift also to somebody new who only wanted to sign in', async () => {
    platform.cloud.server.auth.providerAnswer = { provider: 'google.com', idToken: 'ana@example.com' }
    const sheet = open({ reason: 'signIn' })
    await sheet.signInWith('google.com')
    expect(sheet.state.value).toMatchObject({ reason: 'signUpFreeCredits', existingAccount: false })
    expect(gift()).toBe(50)
  })

  // Without a gift the outcome is newAccount, which also ends with the reason signIn;
  // existingAccount alone tells this person from a returning one.
  it('welcomes somebody new as new when there is no gift', async () => {
    remoteConfig().addDefaults({ signup_free_credits: 0 })
    platform.cloud.server.auth.providerAnswer = { provider: 'google.com', idToken: 'ana@example.com' }
    const sheet = open()
    await sheet.signInWith('google.com')
    expect(sheet.state.value).toMatchObject({ step: 'done', reason: 'signIn', existingAccount: false })
  })

  // No providerAnswer is set, which here plays the closed window: the sign-in yields no outcome,
  // so showDone is not called.
  it('does not move when the person closes the provider window', async () => {
    const sheet = open()
    await sheet.signInWith('google.com')
    expect([step(sheet), registeredUser()]).toEqual(['sheet', null])
  })

  // A second recovery is turned down with false while the first one waits, and leaving settles the
  // first with false. A sheet opened at linkRecovery has no step to return to, so leave() lets it
  // close.
  it('lets somebody connect another method from any step, and goes back there', async () => {
    const sheet = open({ start: 'email' })
    const solved = sheet.beginLinkRecovery()
    expect([step(sheet), await sheet.beginLinkRecovery()]).toEqual(['linkRecovery', false])
    expect([sheet.leave(), step(sheet), await solved]).toEqual([false, 'email', false])
    const alone = open({ start: 'linkRecovery' })
    expect(alone.leave()).toBe(true)
  })
})

describe('coming back by the mailed link', () => {
  // Follows the newest mail, the one it has just sent, so an earlier link from submitEmail stays
  // unused.
  async function comeBack(): Promise<void> {
    await authService().sendSignInLink('ana@example.com')
    await authService().signInWithEmailLink('ana@example.com', platform.cloud.server.auth.mails.at(-1)!.link)
  }

  // The key is written out here and has to match the one in promisedGift. It holds the uid between
  // the sign-in and the claim, and is gone once the gift is given.
  it('goes on at the reward, which waits until it is claimed', async () => {
    const sheet = open({ reason: 'signUpRewarded' })
    await sheet.submitEmail('ana@example.com')
    await comeBack()
    expect([await completePostSignIn(), step(sheet), gift()]).toEqual([true, 'verified', 0])
    expect(userPreferences().readCachedTyped('welcomeGiftPendingUid', 'text')).toBe(authService().currentUser?.uid)
    await sheet.claimWelcomeGift()
    expect([step(sheet), sheet.state.value.reason, gift()]).toEqual(['done', 'signUpRewarded', 50])
    expect(userPreferences().readCachedTyped('welcomeGiftPendingUid', 'text')).toBeUndefined()
  })

  // Newness is judged by uid: the first guest keeps theirs on signing up, while the second ends in
  // the existing account, under another uid.
  it('knows in the tab that waited who is new, and connects the method that was to be connected', async () => {
    const waiting = open()
    await waiting.submitEmail('ana@example.com')
    await comeBack()
    await waiting.signedInElsewhere()
    expect(waiting.state.value).toMatchObject({ step: 'done', existingAccount: false })

    await authService().signOut()
    await authService().ensureSignedIn()
    const sheet = open()
    platform.cloud.server.auth.providerAnswer = { provider: 'facebook.com', accessToken: 'ana@example.com' }
    // The address already belongs to an account with another method, so this sign-in fails and
    // leaves a pending credential, from which chooseEmail then takes the address.
    await authService()
      .signInWithFacebook()
      .catch(() => void sheet.beginLinkRecovery())
    sheet.chooseEmail()
    await sheet.submitEmail(sheet.state.value.email)
    // Another tab follows the link: it shares the session, but not what waits here.
    await platform.cloud.auth.signIn({
      provider: 'password',
      email: 'ana@example.com',
      link: platform.cloud.server.auth.mails.at(-1)!.link,
    })
    void sheet.signedInElsewhere()
    await vi.waitFor(() => expect(registeredUser()?.providers).toEqual(['password', 'facebook.com']))
    expect(sheet.state.value).toMatchObject({ step: 'done', existingAccount: true })
  })

  // The first visit creates the account and the second finds it. The placement is stored by hand
  // because submitEmail, which would store it, is not called.
  it('promises nothing to an account that existed', async () => {
    await comeBack()
    await authService().signOut()
    await authService().ensureSignedIn()
    const sheet = open()
    await storeSignupPendingPlacement({ reason: 'signUpFreeCredits', source: 'test' })
    await comeBack()
    await completePostSignIn()
    expect(sheet.state.value).toMatchObject({ step: 'done', reason: 'signIn', existingAccount: true })
  })
})

// The first bar parts the reason from the source, so 'hub|x' stays whole. An unknown reason gives
// way to signUpFreeCredits, and text without a bar is all source.
it.each([
  ['signUpRewarded|hub|x', { reason: 'signUpRewarded', source: 'hub|x' }],
  ['other|hub', { reason: 'signUpFreeCredits', source: 'hub' }],
  ['hub', { reason: 'signUpFreeCredits', source: 'hub' }],
])('reads the stored placement "%s"', async (text, placement) => {
  await userPreferences().writeStored('signupPendingPlacement', text)
  expect(readSignupPendingPlacement()).toEqual(placement)
})
