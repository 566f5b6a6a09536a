/*
 * Checks which sentences reach the polite live region while the jobs of an open page change. The
 * mounted page claims avatar jobs through its feed, sayJobs listens to the job list, and
 * NoticeHost renders what is said. The observer is attached before the first job is tracked, as it
 * reports nothing that was added earlier.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { sayJobs } from '@/generate/sayJobs'
import { useJobFeed } from '@/generate/useJobFeed'
import { NoticeHost } from '@/gui_widgets/popups/NoticeHost'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const Page = () => {
  useJobFeed('avatar')
  return null
}

it('says once that a job of the open page has begun, is there or has failed', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const stop = sayJobs()
  const { container } = await render(
    <>
      <Page />
      <NoticeHost />
    </>,
  )
  const region = container.querySelector('[aria-live="polite"]')!
  const heard: string[] = []
  const observer = new MutationObserver((records) => {
    for (const { addedNodes } of records) for (const node of addedNodes) heard.push(node.textContent!)
  })
  observer.observe(region, { childList: true, subtree: true, characterData: true })

  const jobs = backgroundJobs()
  const onDevice = { onDevice: true }
  await jobs.track(newJobRecord('1', 'avatar', 'projects/a/procs/1.png', onDevice))
  // Progress leaves the job active, so its stage is the one already said and no sentence follows.
  jobs.update('1', { progress: 0.5 })
  await expect.poll(() => heard).toEqual(['Working on your photo…'])
  jobs.update('1', { status: 'completed' })
  await expect.poll(() => heard.at(-1)).toBe('Your request is done!')
  await jobs.track(newJobRecord('2', 'avatar', 'projects/a/procs/2.png', onDevice))
  await expect.poll(() => heard).toHaveLength(3)
  jobs.update('2', { status: 'failed', errorStatus: 500, onDevice: false })
  await expect.poll(() => heard.at(-1)).toContain('your credits are back')
  // Two jobs with a beginning and an end each make four; a repeated sentence would raise the
  // count.
  expect(heard).toHaveLength(4)
  stop()
})
