/*
 * Checks with real workers when `callsToLasting` starts a new one and when it keeps the old.
 */
import { expect, test } from 'vitest'
import { callsToLasting } from '@/platform/browser/workerCalls'

type Counter = { count(): number }

test('a worker that could not be loaded is started anew, one that runs is kept', async () => {
  const code = `let calls = 0
    onmessage = ({ data }) => {
      if (++calls === 2) throw new Error('nobody caught this')
      postMessage({ id: data.id, result: calls })
    }`
  const addresses = ['/no-such-worker.js', URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))]
  const calls = callsToLasting<Counter>(() => new Worker(addresses.shift()!, { type: 'module' }))
  const failure = { name: 'PlatformError', code: 'failed' }
  await expect(calls.count()).rejects.toMatchObject(failure)
  expect(await calls.count()).toBe(1)
  // The worker's second call throws, which rejects this promise but does not end the worker: its
  // count goes on to 3, where a new one would answer 1.
  await expect(calls.count()).rejects.toMatchObject(failure)
  expect(await calls.count()).toBe(3)
  expect(addresses).toEqual([])
})
