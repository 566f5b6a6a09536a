import { TestClient } from '@server/test/client'
import { openTestBackend } from '@server/test/testBackend'
import { expect, it } from 'vitest'

it('leaves a start gift behind when a guest joins an account that had its own, and moves what came on top', async () => {
  const backend = await openTestBackend({ startCredits: 500 })
  const gift = async (client: TestClient) => (await client.document(`userCredit/${client.uid}`)).pro_gift
  const ana = await new TestClient(backend.origin).signIn('signUp', { email: 'a@b.co', password: 'long enough' })
  for (const [held, expected] of [
    [500, 500],
    [120, 500],
    [530, 530],
  ]) {
    const guest = await new TestClient(backend.origin).signIn()
    await guest.merge(`userCredit/${guest.uid}`, { pro_gift: held })
    await ana.post('/v1/call/user_credit_merge', { anonymousIdToken: guest.idToken })
    expect(await gift(ana)).toBe(expected)
  }
  await backend.close()
})
