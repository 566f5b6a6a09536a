import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { jobProgress } from '@/generate/jobProgress'
import { ProcessingOverlay } from '@/generate/ProcessingOverlay'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import { backgroundJobs, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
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

const inTime = (more: Partial<JobRecord>) => newJobRecord('a', 'enhance', 'a.png', { createdAt: new Date(0), ...more })

it('shows how far a job is, and lets go of it', async () => {
  await track('a', '1', { createdAt: new Date(Date.now() - 6000), expectedEnd: new Date(Date.now() + 4000) })
  await render(<ProcessingOverlay job={backgroundJobs().jobs[0]!} />)
  await expect.element(page.getByText(/^[6-9]\d%$/)).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(backgroundJobs().jobs).toEqual([])
})

it.each([
  [10_000, 5000, { share: 0.5, late: false }],
  [10_000, 11_000, { share: 0.99, late: false }],
  [10_000, 17_000, { share: 0.99, late: true }],
  [0, 500, { share: 0.5, late: false }],
  [null, 5000, { share: 0, late: false }],
  [null, 7000, { share: 0, late: true }],
])('a job that should end after %s ms is after %i at %o', (end, nowMs, progress) => {
  expect(jobProgress(inTime({ expectedEnd: end === null ? undefined : new Date(end) }), nowMs)).toEqual(progress)
})
