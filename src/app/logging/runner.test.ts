/*
 * Checks what a step's caller and those who wait for it get when it fails or takes too long, and
 * that queued operations never overlap. Fake timers let the time-out pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TimeoutRunner } from '@/app/logging/runner'
import { FutureStreamer } from '@/app/logging/serialQueue'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

test('a step that fails does not throw where it runs, but where somebody waits', async () => {
  const runner = new TimeoutRunner('step')
  // Taken before the run, which settles this same promise because nothing has completed it yet.
  const waiting = runner.finished
  expect(await runner.run(() => Promise.reject(new Error('no')))).toBeUndefined()
  await expect(waiting).rejects.toThrow('no')
  // True means that the step ended in time, even though it failed.
  expect(await runner.settled()).toBe(true)
})

test('a step that takes too long gives way to its fallback', async () => {
  const runner = new TimeoutRunner<string>('slow', 10)
  const result = runner.run(
    () => new Promise<string>(() => {}),
    () => 'instead',
  )
  // The limit of 10 seconds is 10,000 milliseconds.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await result).toBe('instead')
  expect(await runner.finished).toBe('instead')
})

test('queued operations run one at a time, also after a failure', async () => {
  const queue = new FutureStreamer()
  const seen: string[] = []
  const step = (name: string, fails = false) =>
    queue.enqueue(async () => {
      seen.push(`${name} begins`)
      // Gives way in the middle, so an overlapping operation could show up between the two
      // entries.
      await Promise.resolve()
      seen.push(`${name} ends`)
      if (fails) throw new Error(name)
    })
  const second = step('a').then(() => step('b', true))
  await expect(second).rejects.toThrow('b')
  await step('c')
  await queue.idle()
  expect(seen).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends'])
  expect(queue.pending).toBe(0)
})
