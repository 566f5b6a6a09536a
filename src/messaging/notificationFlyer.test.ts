/*
 * Checks with a fake clock when the offer of notices comes and goes: after 4 seconds of waiting,
 * until the job ends or half a minute is over, and then not for a week. The setup subscribes to
 * the jobs before a test starts one, and sets the permission to denied, the one status in which
 * people are asked.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { offerNoticesWhileWaiting } from '@/messaging/notificationFlyer'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(() => {
  vi.useFakeTimers()
  platform = fakePlatform()
  platform.permissions.statuses.notifications = 'denied'
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  offerNoticesWhileWaiting()
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers()
})

const start = (pageHandled: boolean) =>
  backgroundJobs().track(newJobRecord('job', 'dress', 'projects/a/proc/1.png', { pageHandled }))
/**
 * The async variant also lets promises settle between timers, which the chain of waits behind the
 * flyer needs.
 */
const after = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  return overlayNotices().notices.value.length
}

it('offers a notice to somebody who waits long, for as long as they wait', async () => {
  await start(true)
  // The calls run from left to right and add up: nothing at 3 seconds, the flyer at 5, since it
  // comes after 4.
  expect([await after(3), await after(2)]).toEqual([0, 1])
  backgroundJobs().update('job', { status: 'completed' })
  expect(await after(0.2)).toBe(0)
})

it('goes after half a minute, and does not come again for a week', async () => {
  await start(true)
  // The flyer comes at 4 seconds and stays for 30, so it is still there at 30 and gone at 38.
  expect([await after(30), await after(8)]).toEqual([1, 0])
  await backgroundJobs().stopTrackingJob('job')
  await start(true)
  expect(await after(6)).toBe(0)
  await backgroundJobs().stopTrackingJob('job')
  // The week counts from the moment of the offer, which is already some seconds back, so the pause
  // is surely over.
  await after(7 * 24 * 3600)
  await start(true)
  expect(await after(6)).toBe(1)
})

it.each(['granted', 'permanentlyDenied'] as const)('asks nobody whose answer is "%s"', async (answer) => {
  platform.permissions.statuses.notifications = answer
  await start(true)
  expect(await after(10)).toBe(0)
})

it('leaves people alone who do something else meanwhile', async () => {
  await start(false)
  expect(await after(10)).toBe(0)
})
