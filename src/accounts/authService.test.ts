/*
 * Runs the account service against a fake platform whose server keeps accounts, documents and
 * mails in reach of the tests. `beginAnew` leaves a guest with 120 credits signed in; `existing`
 * builds on it and leaves a confirmed account with 50. A test that needs both therefore calls
 * `existing` first and `beginAnew` after it. The amounts then show what happened: 170 means that
 * the guest's credits moved into the account, 50 that they did not.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { AccountError, type AccountErrorKind } from '@/accounts/accountError'
import { authService } from '@/accounts/authService'
import { mergeAnonymousCredits, retryCreditMerges } from '@/accounts/creditMerge'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { logBook } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import { registeredUser } from '@/app/session'
import type { Engine } from '@/engine/engine'
import type { Credential } from '@/platform/cloud/auth'
import type { ErrorCode } from '@/platform/errors'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/**
 * The fake's own type, because the tests reach for its `server`, which they use to prepare and
 * inspect data.
 */
type TestPlatform = ReturnType<typeof fakePlatform<Record<never, never>>>
let platform: TestPlatform
let server: TestPlatform['cloud']['server']

/**
 * A new environment on the same platform, as after a reload: what the platform keeps is still
 * there. The empty object only fills the engine's place.
 */
const restart = () => setEnvironment(new AppEnvironment(platform, {} as Engine))
const uid = () => platform.cloud.auth.user.value?.uid
/**
 * The default is worked out at each call, so without an id it reads whoever is signed in at that
 * moment.
 */
const credits = (id = uid()) => server.documents.read(`userCredit/${id}`)?.pro_gift
/**
 * The fake takes the token for the person's address, so a test chooses who answers by the text it
 * passes.
 */
const google = (idToken: string): Credential => ({ provider: 'google.com', idToken })
const facebook = (accessToken: string): Credential => ({ provider: 'facebook.com', accessToken })
const password = 'Sunny-day!1'
/**
 * Compares the kind alone, so the provider or address in the error does not matter.
 */
const failsWith = (kind: AccountErrorKind) => expect.objectContaining({ kind })

/** Somebody with an anonymous account and 120 credits, on a device that was used for nothing else. */
async function beginAnew(): Promise<string> {
  // Signing out first leaves nobody for `ensureSignedIn` to keep, so the id returned belongs to a
  // new guest.
  await platform.cloud.auth.signOut()
  await authService().ensureSignedIn()
  server.documents.patch(`userCredit/${uid()}`, { pro_gift: 120 })
  return uid()!
}

/** An account of this address that exists already, with 50 credits. */
async function existing(email: string): Promise<string> {
  await beginAnew()
  // Signing up turns the guest into the account, which would still own 120 credits; the 50 written
  // below make the two distinguishable.
  await authService().signUpWithEmail(email, 'Ana', password)
  // The newest mail is the one that signing up has just sent. Without this step, signing in with
  // the password later would fail with `emailNotVerified`.
  await authService().applyVerificationLink(new URL(server.auth.mails.at(-1)!.link))
  server.documents.patch(`userCredit/${uid()}`, { pro_gift: 50 })
  return uid()!
}

// The order counts: `server` and the environment are both taken from the new platform, so no
// account or document carries over from the test before.
beforeEach(async () => {
  platform = fakePlatform()
  server = platform.cloud.server
  restart()
})

describe('signing up', () => {
  it('keeps the anonymous account with what it has', async () => {
    const before = await beginAnew()
    await authService().signUpWithEmail(' ana@example.com ', ' Ana ', password)
    const { currentUser, lastSignInCreatedAccount } = authService()
    // The same id as before shows that the guest was upgraded and not replaced, and the blanks
    // around address and name are gone.
    expect(currentUser).toMatchObject({ uid: before, email: 'ana@example.com', displayName: 'Ana', isAnonymous: false })
    expect([credits(), lastSignInCreatedAccount]).toEqual([120, true])
    expect(server.auth.mails).toMatchObject([{ kind: 'verifyEmail', email: 'ana@example.com' }])
  })

  it('with an address that has an account changes nothing', async () => {
    await existing('ana@example.com')
    const before = await beginAnew()
    await expect(authService().signUpWithEmail('ana@example.com', 'Ana', password)).rejects.toEqual(
      failsWith('emailAlreadyInUse'),
    )
    // The failed attempt must not sign the guest out or touch their credits.
    expect([uid(), authService().currentUser?.isAnonymous, credits()]).toEqual([before, true, 120])
  })
})

describe('signing in to an account that exists', () => {
  it('brings the credits of the anonymous account along', async () => {
    const account = await existing('ana@example.com')
    await beginAnew()
    await authService().signInWithEmail('ana@example.com', password)
    // 50 of the account and 120 of the guest make 170.
    expect([uid(), credits(), authService().lastSignInCreatedAccount]).toEqual([account, 170, false])
  })

  it('leaves the anonymous account as it is when it fails, and never makes an account', async () => {
    await existing('ana@example.com')
    const before = await beginAnew()
    // Counted before the attempts, so that an account made by mistake would show even if nobody
    // were signed in to it.
    const accounts = server.auth.accounts.size
    const tries: [string, string, AccountErrorKind][] = [
      ['ana@example.com', 'Rainy-day!1', 'wrongPassword'],
      ['anna@example.com', password, 'userNotFound'],
    ]
    for (const [email, tried, kind] of tries)
      await expect(authService().signInWithEmail(email, tried)).rejects.toEqual(failsWith(kind))
    // Only after the other attempts, which need the server's answer to tell a wrong password from
    // an unknown address.
    server.offline = true
    await expect(authService().signInWithEmail('ana@example.com', password)).rejects.toEqual(failsWith('networkError'))
    expect([uid(), credits(), server.auth.accounts.size]).toEqual([before, 120, accounts])
  })

  it('finishes when only the credits cannot move, and moves them once there is a connection', async () => {
    await existing('ana@example.com')
    await beginAnew()
    // Moving credits goes through `call`, while signing in does not, so only the second half of
    // the operation fails.
    const call = vi.spyOn(platform.cloud, 'call').mockRejectedValue(new PlatformError('network-request-failed', 'gone'))
    await authService().signInWithEmail('ana@example.com', password)
    // The guest's 120 are still waiting.
    expect(credits()).toBe(50)
    call.mockRestore()
    // The waiting credits have to survive a new environment, so they cannot be held in its memory
    // alone.
    restart()
    await authService().start()
    expect(credits()).toBe(170)
    // A second start must find nothing left to move; otherwise the 120 would be added again and
    // give 290.
    await authService().start()
    expect(credits()).toBe(170)
  })

  it('keeps what another tab still has to bring along', async () => {
    const into = await beginAnew()
    const call = vi.spyOn(platform.cloud, 'call').mockRejectedValue(new PlatformError('network-request-failed', 'gone'))
    // Two environments on one platform share its storage as two tabs of a browser do.
    const tabs = [1, 2].map(() => new AppEnvironment(platform, {} as Engine))
    // The first tab writes again after the second one. If it wrote back a list it remembered from
    // its first turn, `guest 1` would be lost.
    for (const [turn, tab] of [tabs[0]!, tabs[1]!, tabs[0]!].entries()) {
      setEnvironment(tab)
      await mergeAnonymousCredits(`guest ${turn}`, into)
    }
    restart()
    // Forgets the calls made so far but keeps the rejection, so what is read below comes from the
    // retry alone. All three tokens turn up although each request fails, so one failure does not
    // hold up the rest.
    call.mockClear()
    await retryCreditMerges()
    const tokens = call.mock.calls.map(([, request]) => (request as { anonymousIdToken: string }).anonymousIdToken)
    expect(tokens).toEqual(['guest 0', 'guest 1', 'guest 2'])
  })

  it('asks for a confirmed address, mails the way to confirm it, and leaves the guest as they are', async () => {
    await beginAnew()
    // The link in the mail is left unopened here, so the address stays unconfirmed.
    await authService().signUpWithEmail('ana@example.com', 'Ana', password)
    const guest = await beginAnew()
    await expect(authService().signInWithEmail('ana@example.com', password)).rejects.toEqual(
      failsWith('emailNotVerified'),
    )
    expect([uid(), authService().currentUser?.isAnonymous, credits()]).toEqual([guest, true, 120])
    // The first mail comes from signing up, the second from the refused sign-in.
    expect(server.auth.mails.map((mail) => mail.kind)).toEqual(['verifyEmail', 'verifyEmail'])
  })
})

describe('signing in with a provider', () => {
  it('makes the anonymous account the own one, and finds it again', async () => {
    const account = await beginAnew()
    server.auth.providerAnswer = google('ana@example.com')
    expect(await authService().signInWithGoogle()).toBe(true)
    // The same id: the provider was added to the guest's account. The service says `google` where
    // the credential says `google.com`.
    expect([uid(), authService().currentSignInProvider]).toEqual([account, 'google'])
    await beginAnew()
    await authService().signInWithGoogle()
    // The second guest's 120 join the 120 that the account kept from its time as a guest.
    expect([uid(), credits()]).toEqual([account, 240])
  })

  it('does nothing when the person closes the window', async () => {
    const before = await beginAnew()
    // No answer stands for a closed window, which gives `false` and no error.
    server.auth.providerAnswer = null
    expect([await authService().signInWithGoogle(), uid()]).toEqual([false, before])
  })

  it('links a method that met an account of another one, once the person has signed in there', async () => {
    const account = await existing('ana@example.com')
    await beginAnew()
    server.auth.providerAnswer = facebook('ana@example.com')
    await expect(authService().signInWithFacebook()).rejects.toEqual(failsWith('accountExistsWithOtherMethod'))
    // The refused credential is kept with its address, to be linked after a sign-in to the account
    // that owns it.
    expect(authService().pendingCredential).toMatchObject({ email: 'ana@example.com', providerLabel: 'Facebook' })
    await authService().signInWithEmail('ana@example.com', password)
    // Linking does not get in the way of the credits: 50 and 120 still make 170.
    expect([uid(), credits()]).toEqual([account, 170])
    expect(authService().currentUser?.providers).toEqual(['password', 'facebook.com'])
    expect(authService().pendingCredential).toBeNull()
  })

  it('never links it to somebody else, and forgets it after ten minutes', async () => {
    await existing('ana@example.com')
    await existing('bo@example.com')
    await beginAnew()
    server.auth.providerAnswer = facebook('ana@example.com')
    await expect(authService().signInWithFacebook()).rejects.toThrow()
    await expect(authService().signInWithEmail('bo@example.com', password)).rejects.toEqual(
      failsWith('pendingEmailMismatch'),
    )
    // The sign-in itself has worked, although the call was rejected; only the link was refused.
    expect(authService().currentUser).toMatchObject({ email: 'bo@example.com', providers: ['password'] })
    // Taken after the credential was put aside, so one millisecond over 600,000 is surely past its
    // ten minutes.
    const stashedAt = Date.now()
    vi.useFakeTimers({ now: stashedAt + 600_001 })
    expect(authService().pendingCredential).toBeNull()
    vi.useRealTimers()
  })

  it('asks before it links accounts whose addresses say nothing', async () => {
    await existing('ana@example.com')
    await beginAnew()
    server.auth.providerAnswer = google('ana@example.com')
    // Gives the navigator a page to begin with, so the question can open above it and be answered
    // by `pop`.
    navigator().replaceAll({ name: 'home', kind: 'page', content: null })
    // This conflict carries a credential but no address, so nothing shows whether it belongs to
    // the account signed in to next.
    const conflict = new PlatformError('email-already-in-use', 'taken', { credential: google('ana@example.com') })
    const link = vi.spyOn(platform.cloud.auth, 'link').mockRejectedValueOnce(conflict)
    await expect(authService().signInWithGoogle()).rejects.toThrow()
    // Linking has to work again by the time the question is answered.
    link.mockRestore()
    await authService().signInWithEmail('ana@example.com', password)
    // The sign-in finishes without waiting for the answer, and until then nothing is linked.
    expect(authService().currentUser?.providers).toEqual(['password'])
    // Closes the question with a yes. The linking then runs on its own, so its result has to be
    // waited for.
    navigator().pop(true)
    await vi.waitFor(() => expect(authService().currentUser?.providers).toEqual(['password', 'google.com']))
  })
})

describe('links in mails', () => {
  // Reads the newest mail at each call, so the same expression means another link once another
  // mail is sent.
  const lastLink = () => new URL(server.auth.mails.at(-1)!.link)

  it('sign up the anonymous account, and later sign in to it', async () => {
    const account = await beginAnew()
    await authService().sendSignInLink(' ana@example.com')
    await authService().signInWithEmailLink('ana@example.com', lastLink().href)
    // Opening the link proves the address, so the account is confirmed without a further mail.
    expect([uid(), registeredUser()?.emailVerified, credits()]).toEqual([account, true, 120])
    await beginAnew()
    await authService().sendSignInLink('ana@example.com')
    await authService().signInWithEmailLink('ana@example.com', lastLink().href)
    expect([uid(), credits()]).toEqual([account, 240])
    // No new mail was sent, so this is the link just used, and it works only once.
    await expect(authService().signInWithEmailLink('ana@example.com', lastLink().href)).rejects.toEqual(
      failsWith('invalidActionCode'),
    )
  })

  it('set a new password once', async () => {
    await existing('ana@example.com')
    await expect(authService().sendPasswordResetEmail('anna@example.com')).rejects.toEqual(failsWith('userNotFound'))
    await authService().sendPasswordResetEmail('ana@example.com')
    expect(await authService().confirmPasswordResetFromLink(lastLink(), 'Other-day!1')).toBe(true)
    // The same link again: its code was spent on the first change.
    await expect(authService().confirmPasswordResetFromLink(lastLink(), 'Third-day!1')).rejects.toEqual(
      failsWith('invalidActionCode'),
    )
    await authService().signInWithEmail('ana@example.com', 'Other-day!1')
    // A link for another purpose, or one with an empty code, is no reset link: the answer is
    // `false`, without an error.
    expect(await authService().confirmPasswordResetFromLink(new URL('https://a.b/?mode=signIn&oobCode=1'), '')).toBe(
      false,
    )
    expect(
      await authService().confirmPasswordResetFromLink(new URL('https://a.b/?mode=resetPassword&oobCode='), ''),
    ).toBe(false)
  })
})

describe('deleting the account', () => {
  it('asks who is there when the last sign-in is old', async () => {
    await existing('ana@example.com')
    // An hour later by the faked clock, the sign-in no longer counts as recent, and deleting is
    // refused until the person proves who they are.
    vi.useFakeTimers({ now: Date.now() + 3_600_000 })
    await expect(authService().deleteAccount()).rejects.toEqual(failsWith('recentLoginRequired'))
    // A wrong password here leaves the person signed in, so they can try again.
    await expect(authService().reauthenticateWithPassword('Rainy-day!1')).rejects.toEqual(failsWith('wrongPassword'))
    await authService().reauthenticateWithPassword(password)
    expect([await authService().deleteAccount(), authService().currentUser]).toEqual([true, null])
    vi.useRealTimers()
  })

  it('changes nothing when the person closes the provider window', async () => {
    server.auth.providerAnswer = google('ana@example.com')
    await beginAnew()
    await authService().signInWithGoogle()
    vi.useFakeTimers({ now: Date.now() + 3_600_000 })
    // Set only after the sign-in, which needed an answer. Deleting asks the provider again, and
    // now the window is closed.
    server.auth.providerAnswer = null
    expect([await authService().deleteAccount(), authService().currentUser?.email]).toEqual([false, 'ana@example.com'])
    vi.useRealTimers()
  })
})

describe('failures', () => {
  it.each<[ErrorCode, AccountErrorKind, string]>([
    ['user-disabled', 'userDisabled', 'disabled'],
    ['too-many-requests', 'tooManyRequests', 'Too many'],
    ['invalid-credential', 'invalidEmail', 'not valid'],
    ['unavailable', 'authUnavailable', 'not ready'],
    ['internal', 'authFailed', 'authentication error'],
  ])('%s reads as %s', async (code, kind, text) => {
    // Replaces the platform's answer, so no account is needed and each row tests only how a code
    // is translated. `internal` is not in the table of kinds and falls back to the general one.
    vi.spyOn(platform.cloud.auth, 'signIn').mockRejectedValue(new PlatformError(code, 'no'))
    const failure = await authService()
      .signInWithEmail('ana@example.com', password)
      .catch((error) => error)
    // Checked first, because a sign-in that went through would leave no error to read a kind from.
    expect(failure).toBeInstanceOf(AccountError)
    expect([failure.kind, failure.userMessage]).toEqual([kind, expect.stringContaining(text)])
  })

  it('of a sign-in that the browser cannot write down are none', async () => {
    await existing('ana@example.com')
    await beginAnew()
    // Bound before the spy takes its place; otherwise the replacement would call itself without
    // end.
    const signIn = platform.cloud.auth.signIn.bind(platform.cloud.auth)
    vi.spyOn(platform.cloud.auth, 'signIn').mockImplementation(async (credential) => {
      // The person is signed in by now; what fails is only keeping it for later, so the service
      // goes on and moves the credits.
      await signIn(credential)
      throw new PlatformError('keychain-error', 'no room')
    })
    await authService().signInWithEmail('ana@example.com', password)
    expect([registeredUser()?.email, credits()]).toEqual(['ana@example.com', 170])
  })

  it('leave no password, code or token in the log', async () => {
    const write = vi.spyOn(logBook, 'infoSink').mockImplementation(() => {})
    const writeError = vi.spyOn(logBook, 'errorSink').mockImplementation(() => {})
    await existing('ana@example.com')
    // Wrong on purpose, and so is the link below with an `x` added to it: failures are logged too
    // and must not give anything away.
    await authService()
      .signInWithEmail('ana@example.com', 'Rainy-day!1')
      .catch(() => {})
    await authService().sendSignInLink('ana@example.com')
    await authService()
      .signInWithEmailLink('ana@example.com', `${server.auth.mails.at(-1)!.link}x`)
      .catch(() => {})
    // Errors are turned into text first, since `JSON.stringify` would leave out their messages and
    // hide a leak there.
    const logged = JSON.stringify([
      write.mock.calls,
      writeError.mock.calls.map(([text, error]) => [text, String(error)]),
    ])
    // Proves that the log was captured at all; an empty one would pass the check below without
    // meaning anything.
    expect(logged).toContain('signing in with email')
    for (const secret of [password, 'Rainy-day!1', 'code1', 'code2', 'token of']) expect(logged).not.toContain(secret)
  })
})
