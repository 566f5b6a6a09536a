/*
 * Renders small pages around the job hooks on a fake platform and checks which page gets which job
 * and who takes the result. The tests track jobs, change them through `backgroundJobs().update`,
 * and then read the text of a page or the shared list `taken`. The last ones cover the carousel of
 * a project, the progress overlay and the numbers behind it.
 */
import { useState } from 'react'
import { beforeEach, expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { ProcessingOverlay } from '@/generate/ProcessingOverlay'
import { useProjectCarousel } from '@/generate/ProjectCarousel'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import { usePortraitRun } from '@/generate/usePortraitRun'
import { RouteContext } from '@/gui_widgets/routeContext'
import { backgroundJobs, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import { jobProgress } from '@/jobs/jobProgress'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(() => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
})

/** Jobs on the device need no backend. */
const track = (id: string, project: string, more: Partial<JobRecord> = {}) =>
  backgroundJobs().track(newJobRecord(id, 'enhance', `projects/${project}/proc/${id}.png`, { onDevice: true, ...more }))

interface PageProps {
  /** Without one the page has room for any result. */
  project?: string
  /** How high it lies among the open pages, and whether another one covers it. */
  layer?: number
  covered?: boolean
  /**
   * The ids of the jobs that this page began. A new Set makes a new page for the feed, since its
   * memo compares by identity.
   */
  started?: Set<string>
}

/**
 * Written to by every View, so its order also shows which page took a job first.
 */
const taken: string[] = []

function View({ name, project, started }: PageProps & { name: string }) {
  const { running, failed } = useJobFeed('enhance', {
    project: project ? `projects/${project}/` : null,
    started,
    onFinished: ({ id }) => taken.push(`${name} takes ${id}`),
  })
  // Without a project this passes undefined on, and the list of results stays empty.
  const results = useProjectResults(project && `projects/${project}/`)
  return (
    <p>
      {name}: {running.length} running, {failed.length} failed, {results.length} results
    </p>
  )
}

/**
 * Stands in for the router: the layer serves as the route key, which useJobFeed reads as the
 * height of the page.
 */
const Page = ({ name, ...props }: PageProps & { name: string }) => {
  const { layer = 1, covered = false } = props
  const route = { key: layer, name, kind: 'page', content: null } as const
  return (
    <RouteContext value={{ route, current: !covered, covered }}>
      <View name={name} {...props} />
    </RouteContext>
  )
}

beforeEach(() => void taken.splice(0))

it('gives each page the jobs of its project, and every finished one once', async () => {
  // Completed before any page is mounted: the feed has to find it when the page registers, without
  // a further update.
  await track('early', '1', { status: 'completed' })
  for (const [id, project] of Object.entries({ a1: '1', a2: '1', b: '2', c: '3' })) await track(id, project)
  // The feed leaves out jobs that are `pageHandled`, so the first page counts two running ones,
  // not three. The job still counts as shown.
  await track('own', '1', { pageHandled: true })
  const screen = await render(
    <>
      <Page name="first" project="1" />
      <Page name="second" project="2" />
    </>,
  )
  await expect.element(page.getByText('first: 2 running, 0 failed, 0 results')).toBeVisible()
  await expect.element(page.getByText('second: 1 running, 0 failed, 0 results')).toBeVisible()
  const jobs = backgroundJobs()
  // No open page has project 3, so `c` is the one that is not shown.
  const isShown = () => ['a1', 'b', 'c', 'own'].map((id) => jobs.isShown(jobs.job(id)!))
  expect(isShown()).toEqual([true, true, false, true])
  // Of the two jobs that complete in project 1 only this one gets a file, hence one result below.
  await platform.files.write('projects/1/proc/a1.png', 'x')
  for (const id of ['a1', 'a2', 'c']) jobs.update(id, { status: 'completed' })
  jobs.update('b', { status: 'failed' })
  await expect.element(page.getByText('first: 0 running, 0 failed, 1 results')).toBeVisible()
  await expect.element(page.getByText('second: 0 running, 1 failed, 0 results')).toBeVisible()
  // `c` has completed too, but no page takes it.
  expect(taken).toEqual(['first takes early', 'first takes a1', 'first takes a2'])
  await screen.unmount()
  // Unmounting withdraws the page. The failed job is still tracked, as only finished ones are
  // taken off the list by the feed.
  expect(jobs.isShown(jobs.job('b')!)).toBe(false)
})

it('leaves a result to the page that is seen, on top, and has begun it', async () => {
  for (const id of ['mine', 'other', 'hidden']) await track(id, id)
  // A second try of `mine`. The starter knows only the id of the first one, and is still expected
  // to get this job.
  await track('again', 'mine', { firstTry: 'mine' })
  const pages = (covered: boolean) => (
    <>
      <Page name="below" covered={covered} project="hidden" />
      <Page name="starter" layer={2} started={new Set(['mine'])} />
      <Page name="top" layer={3} />
    </>
  )
  const screen = await render(pages(true))
  for (const id of ['mine', 'again', 'other', 'hidden']) backgroundJobs().update(id, { status: 'completed' })
  // Read without waiting, so an update has to reach the feeds before it returns. The project of
  // `hidden` has its own page, but that one is covered, and the job goes to the top.
  expect(taken).toEqual(['starter takes mine', 'starter takes again', 'top takes other', 'top takes hidden'])
  await track('late', 'hidden')
  await screen.rerender(pages(false))
  backgroundJobs().update('late', { status: 'completed' })
  // Once uncovered, the page of the job's own project comes before one that lies higher but merely
  // has room for any.
  expect(taken.at(-1)).toBe('below takes late')
})

function Portrait({ photo }: { photo: string | null }) {
  // Made once and kept when the photo changes, as the result outlives a render of its frame.
  const [shown] = useState(() => new ValueNotifier<string | null>(null))
  const run = usePortraitRun('enhance', null, shown, { project: null, photos: [photo] })
  const start = async () => {
    const job = newJobRecord(`of ${photo}`, 'enhance', `projects/${photo}/proc/1.png`, { onDevice: true })
    await backgroundJobs().track(job)
    return { job }
  }
  return (
    <button type="button" onClick={() => void run.start(start)}>
      {photo}: {run.running ? 'running' : (run.result ?? 'nothing')}
    </button>
  )
}

// Each started job is remembered with the photos picked at that time. After the change to `bob`,
// `started.has` is false for the job of `ann`, and a page with a photo is not free for the results
// of others, so neither its progress nor its result appears.
it('never shows what was made of one photo above another', async () => {
  const screen = await render(<Portrait photo="ann" />)
  await page.getByRole('button').click()
  await expect.element(page.getByText('ann: running')).toBeVisible()
  await screen.rerender(<Portrait photo="bob" />)
  await expect.element(page.getByText('bob: nothing')).toBeVisible()
  await page.getByRole('button').click()
  const jobs = backgroundJobs()
  for (const id of ['of ann', 'of bob']) jobs.update(id, { status: 'completed' })
  await expect.element(page.getByText('bob: projects/bob/proc/1.png')).toBeVisible()
  // Its banner tells of the other one.
  expect(jobs.jobs.map((job) => [job.id, jobs.isShown(job)])).toEqual([['of ann', false]])
})

const Opened = () => useProjectCarousel('projects/1/', ['enhance']).current

it('hands on the newest result when a project opens, as that is the one that shows', async () => {
  // The second file is the newer one both by name and by order of writing.
  for (const name of ['1', '2']) await platform.files.write(`projects/1/proc/${name}.png`, 'x')
  await render(<Opened />)
  await expect.element(page.getByText('projects/1/proc/2.png')).toBeVisible()
})

/**
 * Created at time zero, so that `nowMs` is also the time that the job has taken.
 */
const inTime = (more: Partial<JobRecord>) => newJobRecord('a', 'enhance', 'a.png', { createdAt: new Date(0), ...more })

it('shows how far a job is, and lets go of it', async () => {
  const minutes = (count: number) => new Date(Date.now() + count * 60_000)
  // 60 of 100 expected minutes have passed. The pattern below accepts 40 to 99%, so it does not
  // hang on the exact curve.
  await track('a', '1', { createdAt: minutes(-60), expectedEnd: minutes(40) })
  await render(<ProcessingOverlay job={backgroundJobs().jobs[0]!} />)
  await expect.element(page.getByText(/^[4-9]\d%$/)).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(backgroundJobs().jobs).toEqual([])
})

// The rows expect a steady rise to 0.85 at the expected end, then 1 - 0.15 × end / now: after 20
// of 10 seconds that is 1 - 0.15 / 2 = 0.925. The share stops at 0.99. An end at 0 ms counts as
// one at 1000, so 500 ms give half of 0.85.
it.each([
  [10_000, 5000, { share: 0.425, late: false }],
  [10_000, 10_000, { share: 0.85, late: false }],
  [10_000, 20_000, { share: 0.925, late: true }],
  [10_000, 60_000, { share: 0.975, late: true }],
  [10_000, 900_000, { share: 0.99, late: true }],
  [0, 500, { share: 0.425, late: false }],
  [null, 5000, { share: 0, late: false }],
  [null, 7000, { share: 0, late: true }],
])('a job that should end after %s ms is after %i at %o', (end, nowMs, progress) => {
  const { share, late } = jobProgress(inTime({ expectedEnd: end === null ? undefined : new Date(end) }), nowMs)
  // Rounded, as floating point rarely hits a fraction such as 0.425 exactly.
  expect({ share: Number(share.toFixed(4)), late }).toEqual(progress)
})
