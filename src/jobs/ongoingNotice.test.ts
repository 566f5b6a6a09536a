import { beforeEach, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import { JobActivities } from '@/jobs/ongoingNotice'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  appRegistry().add({ tools: [{ kind: 'enhance', name: 'common.autoEnhance' }] })
})

const job = (id: string, at: number, more: Partial<JobRecord> = {}) =>
  newJobRecord(id, more.featureName ?? 'enhance', `out/${id}.png`, { createdAt: new Date(at), ...more })

it('speaks of the newest job, counts the others, and tells how it ended', () => {
  const activities = new JobActivities()
  expect(activities.next([job('old', 0, { status: 'failed' })])).toBeNull()
  expect(activities.next([job('a', 1, { progress: 0.4 })])).toMatchObject({
    phase: 'running',
    title: 'Auto Enhance',
    subtitle: 'Working on your photo…',
    progress: 0.4,
  })
  const expectedEnd = new Date(9000)
  expect(activities.next([job('b', 2, { featureName: 'other', expectedEnd, progress: 0.1 }), job('a', 1)])).toEqual({
    phase: 'running',
    title: 'Tavimo',
    subtitle: '+ 1 more in progress',
    jobCount: 2,
    expectedEnd,
    progress: undefined,
  })
  expect(activities.next([])).toMatchObject({ phase: 'succeeded', title: 'Tavimo is ready' })
  expect(activities.next([])).toBeNull()
})

it('names the first job that failed while it was followed', () => {
  const activities = new JobActivities()
  activities.next([job('a', 1), job('b', 2, { featureName: 'other' })])
  activities.next([job('a', 1, { status: 'failed' }), job('b', 2, { featureName: 'other' })])
  const end = activities.next([
    job('a', 1, { status: 'failed' }),
    job('b', 2, { featureName: 'other', status: 'failed' }),
  ])
  expect(end).toMatchObject({ phase: 'failed', title: 'Auto Enhance didn’t finish' })
})
