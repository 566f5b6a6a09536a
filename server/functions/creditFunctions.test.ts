/*
 * Checks what people gain, pay and keep when guests join accounts, jobs fail, gifts repeat and
 * codes are redeemed. Each test opens a backend of its own, signs clients in, sends calls and jobs
 * to its origin, and reads the outcome from answers and documents such as userCredit. Where the
 * generator is held, the test decides when a job ends and with what error, so a merge can fall
 * between the charge and the refund. Polling a balance marks the moment when the charge has been
 * taken.
 */
import { writeFileSync } from 'node:fs'
import { TestClient } from '@server/test/client'
import { heldGenerator, openTestBackend } from '@server/test/testBackend'
import { expect, it, vi } from 'vitest'
import { buildGeminiImageSteps, buildVeoJobInputs } from '@/jobs/flowSteps'

const photo = { kind: 'imageGenerate', creditdata: 20, free_request: true, steps: buildGeminiImageSteps('x', {}) }
const film = { kind: 'textAnimate', output_path: 'x.mp4', steps: buildVeoJobInputs('x', {}) }
const gift = async (client: TestClient) => (await client.document(`userCredit/${client.uid}`)).pro_gift
/**
 * A good answer gives its body, any other just its error code, so results and refusals can stand
 * side by side in one expected list.
 */
const call = async (client: TestClient, name: string, body: object = {}) => {
  const answer = await client.post(`/v1/call/${name}`, body)
  return answer.status === 200 ? answer.body : answer.body.code
}
it('leaves a start gift behind when a guest joins an account that had its own, and moves what came on top', async () => {
  const backend = await openTestBackend({ startCredits: 500 })
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  // The rows share one account, so each builds on the one before: 500 and 120 lie within the start
  // gift and add nothing, 530 adds the 30 above it.
  for (const [held, expected] of [
    [500, 500],
    [120, 500],
    [530, 530],
  ] as const) {
    const guest = await new TestClient(backend.origin).signIn()
    await guest.setCredits({ gift: held })
    await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
    expect(await gift(ana)).toBe(expected)
  }
  await backend.close()
})

it('makes no credits of a guest whose job fails after the merge, and loses none', async () => {
  const generator = heldGenerator()
  const backend = await openTestBackend({ startCredits: 500 }, generator)
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  for (const [held, expected] of [
    [500, 500],
    [530, 530],
  ] as const) {
    const guest = await new TestClient(backend.origin).signIn()
    await guest.setCredits({ gift: held })
    const id = await guest.submit({ ...film, creditdata: 80 })
    // The merge must come after the charge and before the failure, so this waits until the 80 are
    // gone: 500 becomes 420, and 530 becomes 450.
    await expect.poll(() => gift(guest)).toBe(held - 80)
    await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
    await generator.endJob(new Error('a fault'))
    // The job was handed over with the merge, so it is the account and not the guest that sees it
    // fail.
    expect((await ana.ended(id)).status).toBe(500)
    // Merging the same guest again would bring to light credits that the refund left on the wrong
    // side. The sum has to stay 500, or 530 where the guest once held 30 more than the start gift.
    await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
    expect(await gift(ana)).toBe(expected)
  }
  await backend.close()
})

it('takes for a look what its entries cost, each once for the same photo, also for whoever signs in then', async () => {
  const generator = heldGenerator()
  const backend = await openTestBackend({ workers: 4 }, generator)
  const guest = await new TestClient(backend.origin).signIn()
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  await guest.setCredits({ gift: 100 })
  const ask = async (client: TestClient, photo: string, creditdata: number, entries: string[]) => {
    await client.upload('remote/image.png', photo)
    const items = entries.map((entry) => `packages/funnel_stylmo/assets/${entry}.webp`)
    return client.submit({ kind: 'hairVariant', path_in_image: 'remote/image.png', items, creditdata })
  }
  // Carries one look through to its end and gives the error code, or the status if there is none,
  // with the balance after it.
  const wear = async (client: TestClient, photo: string, creditdata: number, entries: string[], fault?: Error) => {
    const id = await ask(client, photo, creditdata, entries)
    const ended = client.ended(id)
    // A look that is refused ends without the generator, so waiting for endJob alone could hang;
    // the race goes on as soon as either is done.
    await Promise.race([ended, generator.endJob(fault)])
    const { status, error_code: code } = await ended
    return [code ?? status, await gift(client)]
  }
  const [copper, red, fresh] = ['hair/copper', 'clothes/red', 'makeup/fresh']
  // The failed look gives its 10 back and does not count as paid, so the next one still pays for
  // copper. After that only red is new on this photo: 90 − 10 = 80.
  expect(await wear(guest, 'one', 10, [copper!], new Error('a fault'))).toEqual(['internal', 100])
  expect(await wear(guest, 'one', 10, [copper!, fresh!])).toEqual([200, 90])
  expect(await wear(guest, 'one', 10, [copper!, red!])).toEqual([200, 80])

  // Two at once: who ends first pays for what both wear.
  const both = [await ask(guest, 'three', 10, [copper!]), await ask(guest, 'three', 20, [copper!, red!])]
  // While both are under way each has paid in full: 80 − 10 − 20 = 50. Once both have ended, the
  // 10 for the copper that they share come back, which makes 60.
  await expect.poll(() => gift(guest)).toBe(50)
  for (const _ of both) await generator.endJob()
  for (const id of both) expect((await guest.ended(id)).status).toBe(200)
  expect(await gift(guest)).toBe(60)

  // Nothing is paid yet for this photo, so the two entries cost 20 and an offer of 10 is refused
  // without a charge.
  expect(await wear(guest, 'two', 10, [copper!, red!])).toEqual(['price_changed', 60])
  expect(await wear(guest, 'one', 0, ['hair/../../x'])).toEqual(['bad_request', 60])
  await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
  // What the guest paid for on photo "one" holds for the account after the merge, so the look
  // costs nothing and the 60 that moved stay whole.
  expect(await wear(ana, 'one', 0, [red!, copper!])).toEqual([200, 60])
  await backend.close()
})

it('brings what a guest likes, saves and says of themselves to the account, over nothing that it has', async () => {
  const backend = await openTestBackend()
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  const guest = await new TestClient(backend.origin).signIn()
  await ana.merge(`users/${ana.uid}`, { displayName: 'Ana', bio: '' })
  await guest.merge(`users/${guest.uid}`, { displayName: 'Guest', bio: 'Hello' })
  await guest.merge(`users/${guest.uid}/likedTemplates/city_lights`, { name: 'City lights' })
  // A like is kept twice, below the user and below the template under the user's uid. The merge
  // has to carry both over, or the template would go on listing the guest.
  await guest.merge(`templates/city_lights/likes/${guest.uid}`, { likedAt: { $time: [1, 0] } })
  await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
  // The name is set on both sides and the account's own stays; the guest fills in only the bio.
  expect(await ana.document(`users/${ana.uid}`)).toMatchObject({ displayName: 'Ana', bio: 'Hello' })
  expect(await ana.document(`users/${ana.uid}/likedTemplates/city_lights`)).toMatchObject({ name: 'City lights' })
  const likes = await ana.post('/v1/db/query', { collection: 'templates/city_lights/likes' })
  expect(likes.body.docs.map((one: { id: string }) => one.id)).toContain(ana.uid)
  await backend.close()
})

it('takes its own price, once for each step', async () => {
  const backend = await openTestBackend()
  const ana = await new TestClient(backend.origin).signIn()
  await ana.setCredits({ gift: 3, referral: 4 })
  // The price in the body is there to be ignored: 5 is taken although 0 is sent.
  const spend = (kind: unknown, step: unknown) => call(ana, 'credits_spend', { kind, step, price: 0 })
  // The first step takes 3 from the gift and 2 from the referral balance, and its repeat answers
  // the same without taking more. The 2 that are left do not cover "a-2". The last two fail on the
  // kind and on the step's name.
  expect([
    await spend('eraser', 'a-1'),
    await spend('eraser', 'a-1'),
    await spend('eraser', 'a-2'),
    await spend('nothing', 'a-3'),
    await spend('eraser', '../x'),
  ]).toEqual([{ spent: 5 }, { spent: 5 }, 'resource-exhausted', 'invalid-argument', 'invalid-argument'])
  expect(await ana.document(`userCredit/${ana.uid}`)).toMatchObject({ pro_gift: 0, pro_referral: 2 })
  await backend.close()
})

it('gives what brought somebody here once, however many guests they were', async () => {
  const backend = await openTestBackend()
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  for (let times = 0; times < 2; times++) {
    const guest = await new TestClient(backend.origin).signIn()
    expect(await call(guest, 'onboarding_gift', { feature: 'avatar' })).toEqual({ credits: 300 })
    expect(await call(guest, 'onboarding_gift', { feature: 'editor' })).toEqual({})
    await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
    // The second guest got 300 as well, but the account has had such a gift, so the sum stays 300
    // instead of growing to 600.
    expect(await gift(ana)).toBe(300)
  }
  const ben = await new TestClient(backend.origin).signIn()
  expect(await call(ben, 'onboarding_gift')).toEqual({ freePhotos: 3 })
  const ends = []
  // A button that shows no price for a free photo is as right as one that does.
  for (const creditdata of [20, 0, 0, 0])
    ends.push((await ben.ended(await ben.submit({ ...photo, creditdata }))).status)
  // Three free photos pay for three jobs, whether the request names 20 or 0. The fourth finds
  // neither a free photo nor credits.
  expect(ends).toEqual([200, 200, 200, 402])
  await backend.close()
})

it('gives a free photo back to whom it belongs by then, and to nobody who had a gift before', async () => {
  const generator = heldGenerator()
  const backend = await openTestBackend({}, generator)
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  const photos = async (client: TestClient) => (await client.document(`userCredit/${client.uid}`)).freePhotos
  for (let times = 0; times < 2; times++) {
    const guest = await new TestClient(backend.origin).signIn()
    await call(guest, 'onboarding_gift')
    const id = await guest.submit(photo)
    // One of three free photos is in use before the merge; the failure then gives it back to the
    // account, 2 + 1 = 3.
    await expect.poll(() => photos(guest)).toBe(2)
    await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
    await generator.endJob(new Error('a fault'))
    await ana.ended(id)
    // In the second round the account has had its gift, so neither the guest's photos nor the
    // refund may raise the 3.
    expect(await photos(ana)).toBe(3)
  }
  await backend.close()
})

it('counts friends for a person, not for each of their guests, and knows who comes again', async () => {
  const backend = await openTestBackend({ startCredits: 500 })
  const client = () => new TestClient(backend.origin)
  const account = (email: string) => client().signIn('signUp', { email, password: 'long enough' })
  const credit = (one: TestClient) => one.document(`userCredit/${one.uid}`)
  const ana = await account('ana@example.com')
  const friends: TestClient[] = []
  for (let index = 0; index < 12; index++) friends.push(await account(`friend${index}@example.com`))
  const first = await client().signIn()
  const code = (await credit(first)).referralCode
  // referral_redeem refuses an account whose mailbox is not shown.
  for (const one of friends) await one.showMailbox()
  for (const one of friends.slice(0, 6))
    expect(await call(one, 'referral_redeem', { code })).toEqual({ creditsEarned: 5 })
  const second = await client().signIn()
  const other = (await credit(second)).referralCode
  // Six and five redemptions keep each guest below the limit of 10, though together they pass it.
  for (const one of friends.slice(6, 11)) await call(one, 'referral_redeem', { code: other })
  for (const guest of [first, second]) await call(ana, 'user_credit_merge', { anonymousIdToken: guest.idToken })
  // Of 11 redemptions 10 count, at 10 credits each, which makes 100. The start gifts of both
  // guests stay behind, so pro_gift is still 500.
  expect(await credit(ana)).toMatchObject({ pro_referral: 100, referralCount: 10, pro_gift: 500 })
  // The first guest's code now leads to the account, whose count is full.
  expect(await call(friends[11]!, 'referral_redeem', { code })).toBe('resource-exhausted')

  const gifts = async (one: TestClient) => {
    await call(one, 'grant_welcome_credits')
    await call(one, 'onboarding_gift', { feature: 'avatar' })
    return gift(one)
  }
  // 500 to start with, 50 as welcome and 300 for the avatar.
  expect(await gifts(ana)).toBe(850)
  await ana.post('/v1/auth/delete')
  const again = await account('ana@example.com')
  // Deleting the account and signing up with the same address brings none of the gifts again, nor
  // does linking that address to a new guest below.
  expect(await gifts(again)).toBe(0)
  await again.post('/v1/auth/delete')
  const guest = await client().signIn()
  const credential = { provider: 'password', email: 'ana@example.com', password: 'long enough' }
  guest.idToken = (await guest.post('/v1/auth/link', { credential })).body.idToken
  expect(await gifts(guest)).toBe(0)
  await backend.close()
})

it('rewards an advertisement that it let somebody begin, once', async () => {
  const backend = await openTestBackend({ testers: [] })
  const ana = await new TestClient(backend.origin).signIn()
  // Without testers and with advertisements off, all three are refused. A view of null must not
  // pass for one that was begun.
  expect([
    await call(ana, 'ad_begin'),
    await call(ana, 'ad_reward', { view: null }),
    await call(ana, 'credits_set', { source: 'gift', value: 1000 }),
  ]).toEqual(Array(3).fill('permission-denied'))

  const configFile = `${backend.settings.dataFolder}/config.json`
  writeFileSync(configFile, '{"is_rewarded_ads":true}')
  await backend.restart({ configFile })
  // The clock stands still until the test moves it, so the 5000 ms pass without waiting.
  let nowMs = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => nowMs)
  const { view } = await call(ana, 'ad_begin')
  const reward = () => call(ana, 'ad_reward', { view })
  const tooSoon = await reward()
  nowMs += 5000
  // A try that comes too soon leaves the view open, exactly 5000 ms are enough, and the reward
  // uses the view up.
  expect([tooSoon, await reward(), await reward()]).toEqual([
    'invalid-argument',
    { creditsEarned: 2 },
    'permission-denied',
  ])
  vi.restoreAllMocks()
  expect((await ana.document(`userCredit/${ana.uid}`)).pro_adReward).toBe(2)
  await backend.close()
})
