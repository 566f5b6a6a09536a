/*
 * Both tests share one backend and one account, and push documents of a million characters through
 * it to see that memory stays bounded: once for what listeners were sent, once for a list that is
 * asked for.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { TestClient } from '@server/test/client'
import { openTestBackend, type TestBackend } from '@server/test/testBackend'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'

let backend: TestBackend
let ana: TestClient
beforeAll(async () => {
  backend = await openTestBackend()
  ana = await new TestClient(backend.origin).signIn()
})
afterAll(() => backend.close())

const large = 'x'.repeat(1_000_000)

it('keeps no copy of what it sent', async () => {
  // The flag works on contexts made after it, which is why the collector is fetched from a new
  // one.
  setFlagsFromString('--expose-gc')
  const held = () => {
    runInNewContext('gc')()
    const { heapUsed, external } = process.memoryUsage()
    return heapUsed + external
  }
  await ana.merge(`users/${ana.uid}`, { bio: large })
  const socket = new WebSocket(`${backend.origin.replace('http', 'ws')}/v1/db/listen`)
  const next = () => new Promise<string>((resolve) => socket.once('message', (data) => resolve(String(data))))
  await new Promise((resolve) => socket.once('open', resolve))
  socket.send(JSON.stringify({ token: ana.idToken }))
  const before = held()
  for (let listen = 1; listen <= 30; listen++) {
    // Waiting begins before the request goes out, so that the answer cannot slip by.
    const answer = next()
    socket.send(JSON.stringify({ listen, path: `users/${ana.uid}` }))
    expect((await answer).slice(0, 30)).toContain(`{"listen":${listen},"snapshot"`)
  }
  // What is free goes a little later where others need the cores.
  await vi.waitFor(() => expect(held() - before).toBeLessThan(15_000_000))
  socket.close()
})

it('refuses a list that would fill its memory', async () => {
  const add = (name: string) => ana.merge(`users/${ana.uid}/savedTemplates/${name}`, { name: large, savedAt: 1 })
  const list = () => ana.post('/v1/db/query', { collection: `users/${ana.uid}/savedTemplates`, orderBy: 'savedAt' })
  await add('one')
  expect((await list()).body.docs).toHaveLength(1)
  // Eight such documents still fit under the limit of 8,388,608 bytes; together with the first
  // these make nine, which is over it.
  for (let index = 0; index < 8; index++) await add(`more${index}`)
  expect(await list()).toMatchObject({ status: 429, body: { code: 'resource-exhausted' } })
})
