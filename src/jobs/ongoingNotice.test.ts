/*
 * Checks how a list of jobs becomes a notice. Two tests feed lists straight to JobActivities,
 * where the order of the calls matters because each one builds on what the earlier ones left
 * behind. The other runs the whole chain on a fake platform: a tracked job changes the shared job
 * state, and the notice that results is read back from the platform.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { backgroundJobs, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import type { JobWish } from '@/jobs/jobRequest'
import { JobActivities, ongoingNotice } from '@/jobs/ongoingNotice'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { ValueNotifier } from '@/platform/notifier'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(() => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // No tool is registered for 'other', so its jobs go by the product name.
  appRegistry().add({ tools: [{ kind: 'enhance', name: 'common.autoEnhance' }] })
})

/**
 * `at` is in milliseconds and decides which job counts as the newest.
 */
const job = (id: string, at: number, more: Partial<JobRecord> = {}) =>
  newJobRecord(id, more.featureName ?? 'enhance', `out/${id}.png`, { createdAt: new Date(at), ...more })

it('speaks of the newest job, counts the others, and tells how it ended', () => {
  const activities = new JobActivities()
  // This job was never seen running, so its failure is no news.
  expect(activities.next([job('old', 0, { status: 'failed' })])).toBeNull()
  expect(activities.next([job('question', 0, { featureName: 'aiEditCommon' })])).toBeNull()
  expect(activities.next([job('a', 1, { progress: 0.4 })])).toMatchObject({
    phase: 'running',
    title: 'Auto Enhance',
    subtitle: 'Working on your photo…',
    progress: 0.4,
  })
  const expectedEnd = new Date(9000)
  // The newer job stands first in the list, so the age decides and not the position. Its progress
  // of 0.1 gives way to the expected end.
  expect(activities.next([job('b', 2, { featureName: 'other', expectedEnd, progress: 0.1 }), job('a', 1)])).toEqual({
    phase: 'running',
    title: 'Tavimo',
    subtitle: '+ 1 more in progress',
    jobCount: 2,
    expectedEnd,
    progress: undefined,
  })
  // The list is empty by now: the title comes from what was remembered of the last running job.
  expect(activities.next([])).toMatchObject({ phase: 'succeeded', title: 'Tavimo is ready' })
  // An end is told once, and telling it clears the memory.
  expect(activities.next([])).toBeNull()
})

it('shows one notice of an end, which leads to its result, and leaves an end to the backend that tells of it itself', async () => {
  const { device, notices } = platform
  ;(device.lifecycle as ValueNotifier<'hidden'>).value = 'hidden'
  ongoingNotice().start()
  const end = async (id: string, wish: JobWish) => {
    const running = job(id, 1, { onDevice: true, wish })
    await backgroundJobs().track(running)
    await vi.waitFor(() => expect(notices.shown.get('background_jobs')).toMatchObject({ quiet: true }))
    backgroundJobs().update(id, { status: 'completed' })
    // A notice that has been taken away passes here too, which is how the second job ends.
    await vi.waitFor(() => expect(notices.shown.get('background_jobs')?.quiet).not.toBe(true))
    return notices.shown.get('background_jobs')?.link
  }
  expect(await end('a', {})).toBe('/?finishedJob=a')
  expect(await end('b', { notice: { title: 'An answer', body: '' } })).toBeUndefined()
})

it('names the first job that failed while it was followed', () => {
  const activities = new JobActivities()
  activities.next([job('a', 1), job('b', 2, { featureName: 'other' })])
  // The failure of the first job is kept while the second still runs, and the later failure does
  // not replace it.
  activities.next([job('a', 1, { status: 'failed' }), job('b', 2, { featureName: 'other' })])
  const end = activities.next([
    job('a', 1, { status: 'failed' }),
    job('b', 2, { featureName: 'other', status: 'failed' }),
  ])
  expect(end).toMatchObject({ phase: 'failed', title: 'Auto Enhance didn’t finish' })
})
