/*
 * Checks that closing aborts running work, waits for its clearing up and turns later runs into
 * null.
 */
import { expect, it } from 'vitest'
import { Operations } from '@/gui_editor_video/operations'

it('ends the running work with its film, waits for that, and starts none afterwards', async () => {
  const operations = new Operations()
  let isCleared = false
  const running = operations.run(async (signal) => {
    // The clearing goes on after the abort, so `isCleared` holds only if `close` waits for it.
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
    await Promise.resolve()
    isCleared = true
    throw new Error('Stopped before it was finished')
  })
  // While the film is open, errors reach the caller.
  await expect(operations.run(() => Promise.reject(new Error('broken')))).rejects.toThrow('broken')
  await operations.close()
  expect(isCleared).toBe(true)
  expect([await running, await operations.run(async () => 'late')]).toEqual([null, null])
})
