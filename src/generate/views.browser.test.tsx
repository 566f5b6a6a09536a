import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { computeJobProgress, isJobLate } from '@/generate/jobProgress'
import { ProcessingOverlay } from '@/generate/ProcessingOverlay'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import { backgroundJobs, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import { storeExpectedEndTime } from '@/jobs/follow'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(() => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
})

/** Jobs on the device need no backend. */
const track = (id: string, project: string, more: Partial<JobRecord> = {}) =>
  backgroundJobs().track(newJobRecord(id, 'enhance', `projects/${project}/proc/${id}.png`, { onDevice: true, ...more }))

function Page({ project, onFinished }: { project: string; onFinished?: (job: JobRecord) => void }) {
  const { running, failed } = useJobFeed('enhance', { project: `projects/${project}/`, onFinished })
  const results = useProjectResults(`projects/${project}/`)
  return (
    <p>
      {project}: {running.length} running, {failed.length} failed, {results.length} results
    </p>
  )
}

it('gives each page its own jobs, and every finished one once', async () => {
  const taken: string[] = []
  const take = (job: JobRecord) => taken.push(job.id)
  await track('early', '1', { status: 'completed' })
  await track('a', '1')
  await track('b', '2')
  await track('own', '1', { pageHandled: true })
  const screen = await render(
    <>
      <Page project="1" onFinished={take} />
      <Page project="1" onFinished={take} />
      <Page project="2" onFinished={take} />
    </>,
  )
  await expect.element(page.getByText('2: 1 running, 0 failed, 0 results')).toBeVisible()
  expect(backgroundJobs().openJobKinds).toHaveLength(3)
  await platform.files.write('projects/1/proc/a.png', 'x')
  backgroundJobs().update('a', { status: 'completed' })
  backgroundJobs().update('b', { status: 'failed' })
  await expect.element(page.getByText('1: 0 running, 0 failed, 1 results').first()).toBeVisible()
  await expect.element(page.getByText('2: 0 running, 1 failed, 0 results')).toBeVisible()
  expect(taken).toEqual(['early', 'a'])
  screen.unmount()
  await vi.waitFor(() => expect(backgroundJobs().openJobKinds).toEqual([]))
})

it('shows how far the job in front is', async () => {
  await storeExpectedEndTime(new Date(Date.now() + 2000))
  await render(<ProcessingOverlay />)
  await expect.element(page.getByText(/^[5-9]\d%$/)).toBeVisible()
})

it.each([
  [5000, 0.5],
  [11_000, 1],
])('after %i of 10,000 ms the progress is %f', (nowMs, progress) => {
  expect(computeJobProgress(0, 10_000, nowMs)).toBe(progress)
})

it('calls a job late when it has been full for a while', () => {
  expect(computeJobProgress(0, 0, 3500)).toBe(0)
  expect(computeJobProgress(0, 0, 4000)).toBe(1)
  expect([isJobLate(0, 0, 4900), isJobLate(0, 0, 5000), isJobLate(3000, 0, 5900), isJobLate(null, 0, 9e9)]).toEqual([
    false,
    true,
    false,
    false,
  ])
})
