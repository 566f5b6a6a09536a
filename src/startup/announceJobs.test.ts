/*
 * Checks which job endings are announced, in what order, and that none is repeated. Jobs are
 * tracked on a fake platform and finished while the app is hidden; fake timers then stand in for a
 * person who looks at the banners and dismisses them one by one.
 */
import type { ReactElement } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { dismissCurrentNotice, overlayNotices } from '@/gui_widgets/popups/notices'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { ValueNotifier } from '@/platform/notifier'
import { announceJobs } from '@/startup/announceJobs'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
beforeEach(() => {
  // Comes before announceJobs, so that the timers it sets are fake ones which the test can
  // advance.
  vi.useFakeTimers()
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  announceJobs()
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.useRealTimers()
})

const run = (id: string) => backgroundJobs().track(newJobRecord(id, 'enhance', `projects/${id}/proc/1.png`))

/** Every notice that a person sees who dismisses each after a while, with what it says of a failure. */
async function seen(): Promise<string[]> {
  // A banner stays for several rounds of the loop; the set counts it once and keeps the order of
  // first sight.
  const all = new Set<string>()
  for (let seconds = 0; seconds < 40; seconds++) {
    for (const notice of overlayNotices().notices.value) {
      if (notice.kind !== 'banner') continue
      const { key, props } = notice.banner.content as ReactElement<{ failure?: string }>
      all.add([key, props.failure].filter(Boolean).join(': '))
    }
    // Dismisses at seconds 9, 19, 29 and 39, which leaves room for four banners in a row, one more
    // than expected.
    if (seconds % 10 === 9) dismissCurrentNotice()
    await vi.advanceTimersByTimeAsync(1000)
  }
  return [...all]
}

it('tells of each end once: several while the app was hidden, failures too, and nothing that a page has told', async () => {
  const jobs = backgroundJobs()
  const lifecycle = platform.device.lifecycle as ValueNotifier<'resumed' | 'hidden'>
  for (const id of ['a', 'b', 'c', 'shown']) await run(id)
  lifecycle.value = 'hidden'
  // While this page is open, the end of the job 'shown' counts as told, even though the app is
  // hidden. That is why it stays silent after leave().
  const leave = jobs.showPage({ kinds: ['enhance'], project: 'projects/shown/', layer: 1 })
  jobs.update('a', { status: 'completed' })
  jobs.markJobFailed('b', 'x', 'internal', 500)
  jobs.markJobFailed('shown', 'x', 'internal', 500)
  jobs.update('c', { status: 'completed' })
  expect(await seen()).toEqual([])
  lifecycle.value = 'resumed'
  leave()
  // Only a failure adds text to its key, so the completed jobs appear as the bare ids 'a' and 'c'.
  expect(await seen()).toEqual(['a', expect.stringMatching(/^b: .*your credits are back/), 'c'])
  expect(await seen()).toEqual([])
})
