/*
 * Runs the account operations over HTTP against a test backend: sign-up and sign-in, mailed links
 * and codes, limits on tries, deletion, guests, referrals and funnel codes. Most cases share one
 * backend, so they use addresses of their own, and codes are fetched from its outbox page as a
 * person would take them from a mail. Time is moved by replacing Date.now, which then stands still
 * until the mocks are restored. Cases that need their own mail server or restarts open a second
 * backend.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { hashPassword } from '@server/accounts/passwords'
import { type Answer, TestClient } from '@server/test/client'
import { openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

/**
 * Shared by the cases below, with its data kept from one to the next: the deletion case relies on
 * the account that the first case makes.
 */
let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend({ funnelCodes: { WELCOME: 'funnel@example.com' } })
})
afterAll(() => backend.close())

/**
 * A new client starts without the tokens of another one, so it stands for a different visitor.
 */
const client = () => new TestClient(backend.origin)
const password = 'long enough'
/**
 * Reduces answers to one word apiece, so that a whole series can be compared at once.
 */
const codes = (answers: Answer[]) => answers.map(({ status, body }) => (status === 200 ? 'done' : body.code))

/** The code in the newest mail to this address. */
async function mailedCode(email: string): Promise<{ link: string; oobCode: string }> {
  // The address in the mail is HTML, so its ampersands are turned back first. The code sits two
  // levels deep: the outer address has a link parameter, and the address in there carries oobCode.
  const page = await (await fetch(`${backend.origin}/__/outbox`)).text()
  const mail = page.split('<article>').find((one) => one.includes(email))!
  const link = /href="([^"]+)"/.exec(mail)![1]!.replaceAll('&#38;', '&')
  return { link, oobCode: new URL(new URL(link).searchParams.get('link')!).searchParams.get('oobCode')! }
}

describe('accounts', () => {
  it('slows down guessing, also when all guesses come at once', async () => {
    await client().signIn('signUp', { email: 'slow@example.com', password })
    const guess = (text: string) =>
      client().post('/v1/auth/signInPassword', { email: 'slow@example.com', password: text })
    // The answers may come in any order. Sorted by name, too-many-requests stands before
    // wrong-password.
    const answers = codes(await Promise.all(Array.from({ length: 7 }, (_, index) => guess(`wrong ${index}`)))).sort()
    expect(answers).toEqual([...Array(2).fill('too-many-requests'), ...Array(5).fill('wrong-password')])
    // The right password is refused as well, since a try is counted before the password is looked
    // at.
    expect(codes([await guess(password)])).toEqual(['too-many-requests'])
    // One millisecond more than fifteen minutes, after which the tries count anew.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 900_001)
    expect(codes([await guess(password)])).toEqual(['done'])
    vi.restoreAllMocks()
  })

  it('locks nobody out for what others try, least of all where somebody was signed in before', async () => {
    const email = 'wanted@example.com'
    // Plain fetch instead of the test client, because the sender's address and the cookie have to
    // be chosen for each request.
    const post = (operation: string, from: string, body: object, cookie = '') =>
      fetch(`${backend.origin}/v1/auth/${operation}`, {
        method: 'POST',
        body: JSON.stringify({ email, ...body }),
        headers: { 'x-forwarded-for': from, cookie },
      })
    const signIn = async (from: string, cookie?: string, text: unknown = password) =>
      (await post('signInPassword', from, { password: text }, cookie)).status
    // The first part of the header is the cookie itself; what follows the semicolon are its
    // attributes.
    const cookie = (await post('signUp', '203.0.113.1', { password })).headers.get('set-cookie')!.split(';')[0]!

    // What is no text is wrong, too, and known to be at once.
    const guess = (from: string) => signIn(from, '', 7)
    for (let index = 0; index < 5; index++) expect(await guess('2001:db8::1')).toBe(400)
    // The five tries of the first address also count for its neighbour in the same IPv6 network,
    // while somebody elsewhere still gets in.
    expect([await guess('2001:db8::2'), await signIn('203.0.113.2')]).toEqual([429, 200])
    // A hundred addresses with one guess apiece stay under the limit of five for one asker, but
    // use up the hundred that the account has for strangers. The cookie from the sign-up still
    // opens the way.
    for (let index = 0; index < 100; index++) await guess(`198.51.100.${index}`)
    expect([await signIn('203.0.113.3'), await signIn('203.0.113.3', cookie)]).toEqual([429, 200])

    const ask = async (from: string) => (await post('sendSignInLink', from, {})).status
    // Ten mails for one address may be asked for from one place. The eleventh is refused there,
    // and another place can still ask.
    for (let index = 0; index < 10; index++) await ask('198.51.100.1')
    expect([await ask('198.51.100.1'), await ask('203.0.113.1')]).toEqual([429, 200])
  })

  it('checks the passwords of different people in turns', async () => {
    const order: string[] = []
    const hash = async (name: string) => {
      await hashPassword(password, name)
      order.push(name)
    }
    // The twelve calls are made before the last one. In a plain queue that one would end at index
    // 12; taking turns between names brings it in among the first six.
    await Promise.all([...Array.from({ length: 12 }, () => hash('many')), hash('one')])
    expect(order.indexOf('one')).toBeLessThan(6)
  })

  it('lets in by password only who has confirmed the address, where that is asked, and mails the way', async () => {
    const email = 'late@example.com'
    await client().signIn('signUp', { email, password })
    // The confirmed flag is what makes the server insist on a confirmed address. This refused
    // sign-in is also what sends the mail that is read below.
    const signIn = () => client().post('/v1/auth/signInPassword', { email, password, confirmed: true })
    expect(codes([await signIn()])).toEqual(['unverified-email'])
    const { oobCode } = await mailedCode(email)
    await client().post('/v1/auth/applyCode', { oobCode })
    expect(codes([await signIn()])).toEqual(['done'])
  })

  it('resets a password once and ends the sessions that knew the old one', async () => {
    const email = 'reset@example.com'
    const old = await client().signIn('signUp', { email, password })
    await client().post('/v1/auth/sendReset', { email })
    const { oobCode } = await mailedCode(email)
    const reset = (newPassword: string) => client().post('/v1/auth/confirmReset', { oobCode, newPassword })
    expect((await client().post('/v1/auth/checkReset', { oobCode })).body).toEqual({ email })
    // The order matters: a password that is too short is refused before the code is spent, so the
    // same code still works for the second try and fails for the third.
    expect(codes([await reset('short'), await reset('a new one'), await reset('another')])).toEqual([
      'weak-password',
      'done',
      'invalid-action-code',
    ])
    // Both tokens of the old session are dead: the ID token because its session is closed, the
    // refresh token because no session is found for it.
    expect(
      codes([
        await old.post('/v1/auth/reload'),
        await old.post('/v1/auth/refresh', { refreshToken: old.refreshToken }),
      ]),
    ).toEqual(['unauthenticated', 'user-not-found'])
    const signIn = (text: string) => client().post('/v1/auth/signInPassword', { email, password: text })
    expect(codes([await signIn(password), await signIn('a new one')])).toEqual(['wrong-password', 'done'])

    await client().post('/v1/auth/sendReset', { email })
    const late = await mailedCode(email)
    // One millisecond past an hour is too late for a code to reset a password.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_001)
    expect(codes([await client().post('/v1/auth/checkReset', late)])).toEqual(['expired-action-code'])
    vi.restoreAllMocks()
  })

  it('gives an address to whoever holds its mailbox, not to who registered it first', async () => {
    const email = 'victim@example.com'
    const eve = await client().signIn('signUp', { email, password })
    await client().post('/v1/auth/sendSignInLink', { email })
    const { link } = await mailedCode(email)
    const owner = await client().signIn('signInCredential', { credential: { provider: 'password', email, link } })
    // It is the same account, taken over and not made anew. The session and the password that were
    // there before the mailbox was shown no longer work.
    expect(owner.uid).toBe(eve.uid)
    expect(
      codes([await eve.post('/v1/auth/reload'), await client().post('/v1/auth/signInPassword', { email, password })]),
    ).toEqual(['unauthenticated', 'wrong-password'])
  })

  it('really sends its mails when there is a server for them', async () => {
    let received = ''
    // Just enough of a mail server: whatever arrives is answered with 250, except DATA, which gets
    // 354. After that it stays silent until the line with the single dot, as an answer in between
    // would confuse the sender.
    const smtp = createServer((socket) => {
      let inData = false
      socket.on('error', () => {}) // whoever has sent a mail may hang up at once
      socket.write('220 ready\r\n')
      socket.on('data', (chunk) => {
        received += chunk
        // The end of the mail may come in a piece of its own.
        if (inData && !received.endsWith('\r\n.\r\n')) return
        inData = received.endsWith('DATA\r\n')
        socket.write(inData ? '354 go on\r\n' : '250 fine\r\n')
      })
    }).listen(0, '127.0.0.1')
    await once(smtp, 'listening')
    const { port } = smtp.address() as AddressInfo
    const server = await openTestBackend({ smtp: `smtp://127.0.0.1:${port}` })
    const reply = await new TestClient(server.origin).post('/v1/auth/sendSignInLink', { email: 'ana@example.com' })
    expect(reply.status).toBe(200)
    expect(received).toContain('RCPT TO:<ana@example.com>')
    // The mail's encoding breaks long lines with an equals sign at the end. Those breaks are taken
    // out, or the address could be cut in two.
    expect(received.replaceAll('=\r\n', '')).toContain(`${server.origin}/__/auth/links?link`)
    await server.close()
    smtp.close()
  })

  it('opens mailed links in the app and nowhere else', async () => {
    const location = async (inner: string) => {
      const path = `/__/auth/links?link=${encodeURIComponent(inner)}`
      return (await fetch(backend.origin + path, { redirect: 'manual' })).headers.get('location')
    }
    // From the inner address mode and oobCode are kept, and its host and the next parameter are
    // dropped. A text that is no address leaves an empty query.
    expect(await location('https://evil.example/x?mode=signIn&oobCode=abc&next=//evil.example')).toBe(
      '/?mode=signIn&oobCode=abc',
    )
    expect(await location('no link')).toBe('/?')
    const names: [string, number][] = [
      ['127.0.0.1', 200],
      ['localhost:4180', 200],
      ['evil.example', 403],
    ]
    // With node:http the Host header goes out as it is given here. The outbox answers to local
    // names, with or without a port, and to no foreign one.
    const { request } = await import('node:http')
    for (const [host, status] of names) {
      const answer = new Promise((resolve) =>
        request(`${backend.origin}/__/outbox`, { headers: { host } }, (reply) =>
          resolve(reply.resume().statusCode),
        ).end(),
      )
      expect(await answer).toBe(status)
    }
  })

  it('asks for a fresh sign-in before it deletes, and then leaves nothing', async () => {
    const email = 'gone@example.com'
    const ana = await client().signIn('signUp', { email, password })
    await ana.merge(`users/${ana.uid}`, { displayName: 'Ana' })
    await ana.upload('remote/image.png', 'mine')
    const address = (await ana.post('/v1/call/s3_download_url', { paths: ['remote/image.png'], expiry_seconds: 60 }))
      .body.urls[0]
    // Sign-in counts as recent for 300,000 milliseconds, so this is one too many.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 300_001)
    expect(codes([await ana.post('/v1/auth/delete')])).toEqual(['requires-recent-login'])
    const again = (credential: object) =>
      ana.post('/v1/auth/reauthenticate', { credential: { provider: 'password', email, ...credential } })
    // The second credential names the account from the first case. It is refused as another
    // person's before its password is checked.
    expect(
      codes([await again({ password: 'wrong one' }), await again({ password, email: 'slow@example.com' })]),
    ).toEqual(['wrong-password', 'user-mismatch'])
    // The renewed ID token carries the new time of proof; with the old one the deletion would be
    // refused again.
    ana.idToken = (await again({ password })).body.idToken
    expect(codes([await ana.post('/v1/auth/delete')])).toEqual(['done'])
    vi.restoreAllMocks()

    const ben = await client().signIn()
    expect(await ben.document(`users/${ana.uid}`)).toBeNull()
    expect((await fetch(backend.origin + address)).status).toBe(404)
    expect(codes([await client().post('/v1/auth/signInPassword', { email, password })])).toEqual(['user-not-found'])
  })

  it('keeps guests for as long as they can come back, and for a day whom nobody can open any more', async () => {
    const server = await openTestBackend()
    const guest = async () => {
      const client = await new TestClient(server.origin).signIn()
      await client.upload('remote/image.png', 'mine')
      // The address has to outlive the jump in time below: 500,000 seconds are more than the
      // 86,500 that pass, so a 404 means that the file is gone and not that its address ran out.
      const request = { paths: ['remote/image.png'], expiry_seconds: 500_000 }
      const [address] = (await client.post('/v1/call/s3_download_url', request)).body.urls
      return { client, isThere: async () => (await fetch(server.origin + address)).status === 200 }
    }
    // Three fates: one guest keeps a session, one signs out, and one signs out after an account
    // has taken over what they had.
    const [away, left, taken] = [await guest(), await guest(), await guest()]
    const ana = await new TestClient(server.origin).signIn('signUp', { email: 'ana@example.com', password })
    await ana.post('/v1/call/user_credit_merge', { anonymousIdToken: taken.client.idToken })
    for (const { client } of [left, taken]) await client.post('/v1/auth/signOut', { refreshToken: client.refreshToken })

    const found = async () => [await away.isThere(), await left.isThere(), await taken.isThere()]
    // This start may note who was left, but their day has just begun, so nothing is missing yet.
    await server.restart()
    expect(await found()).toEqual([true, true, true])
    // A day is 86,400,000 milliseconds; this goes 100 seconds beyond it.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 86_500_000)
    await server.restart()
    // Polled, because the removal lets other work run between its steps and need not be done when
    // the server answers again.
    await expect.poll(found).toEqual([true, false, true])
    vi.restoreAllMocks()
    await server.close()
  })

  it('rewards a referral on both sides, once', async () => {
    const [ana, ben] = [
      await client().signIn('signUp', { email: 'r1@example.com', password }),
      await client().signIn('signUp', { email: 'r2@example.com', password }),
    ]
    const { referralCode } = await ana.document(`userCredit/${ana.uid}`)
    const redeem = (who: TestClient, code: unknown) => who.post('/v1/call/referral_redeem', { code, app: 'tavimo' })
    expect(codes([await redeem(ben, referralCode)])).toEqual(['unverified-email'])
    await ben.showMailbox()
    expect(referralCode).toMatch(/^[A-Z0-9]{8}$/)
    // One's own code, a code that nobody has, and a guest who redeems are refused, and none of
    // this uses up Ben's one chance.
    expect(
      codes([
        await redeem(ana, referralCode),
        await redeem(ben, 'NOBODYS1'),
        await redeem(await client().signIn(), referralCode),
      ]),
    ).toEqual(['invalid-argument', 'invalid-argument', 'permission-denied'])
    // Spaces around the code and small letters are forgiven, as people type it by hand.
    expect((await redeem(ben, ` ${String(referralCode).toLowerCase()} `)).body).toEqual({ creditsEarned: 5 })
    expect(codes([await redeem(ben, referralCode)])).toEqual(['already-exists'])
    expect(await ana.document(`userCredit/${ana.uid}`)).toMatchObject({ pro_referral: 10, referralCount: 1 })
    expect(await ben.document(`userCredit/${ben.uid}`)).toMatchObject({ pro_referral: 5, hasRedeemed: true })
  })

  it('signs in from the web funnel with a known code only', async () => {
    const ana = await client().signIn()
    const verify = async (code: string) => (await ana.post('/v1/call/webfunnel_verify_code', { code })).body
    // The second guess is a name that plain JavaScript objects inherit: a careless lookup among
    // the codes would find something there.
    for (const guess of ['GUESS', 'constructor']) expect(await verify(guess)).toEqual({ success: false })
    const { customToken, uid } = await verify('WELCOME')
    expect((await client().signIn('signInCustomToken', { token: customToken })).uid).toBe(uid)
    // An ID token is signed by the same server but is of another kind, and does not pass for a
    // custom token.
    expect(codes([await client().post('/v1/auth/signInCustomToken', { token: ana.idToken })])).toEqual([
      'invalid-custom-token',
    ])
  })
})
