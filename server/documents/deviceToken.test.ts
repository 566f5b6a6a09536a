/*
 * Two people name the same device one after the other in their own profiles, and reads through
 * both clients show who still holds it.
 */
import { TestClient } from '@server/test/client'
import { openTestBackend } from '@server/test/testBackend'
import { expect, it } from 'vitest'

it('lets a device tell one person only, and nobody else read its token', async () => {
  const backend = await openTestBackend()
  const [ana, ben] = [await new TestClient(backend.origin).signIn(), await new TestClient(backend.origin).signIn()]
  const device = { fcm_token: 'phone', timezone: 'UTC' }
  await ana.merge(`users/${ana.uid}`, device)
  expect(await ben.document(`users/${ana.uid}`)).toEqual({})
  await ben.merge(`users/${ben.uid}`, device)
  // Ben's write took only the token out of Ana's profile; her other field stays.
  expect(await ana.document(`users/${ana.uid}`)).toEqual({ timezone: 'UTC' })
  expect(await ben.document(`users/${ben.uid}`)).toEqual(device)
  await backend.close()
})
