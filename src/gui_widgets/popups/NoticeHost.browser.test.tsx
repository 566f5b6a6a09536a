/*
 * Runs a real banner in the browser with its clock under control, to check when a touch makes it
 * leave. The banner waits 8 seconds before it heeds touches at all, and after that one on its own
 * card still does not count.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { showJobEnd } from '@/gui_widgets/popups/JobEndBanner'
import { NoticeHost } from '@/gui_widgets/popups/NoticeHost'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it('keeps the way to a result in sight until the person goes on with something else', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await render(<NoticeHost />)
  showJobEnd({ id: '1', onOpen: () => {} })
  const way = page.getByRole('button', { name: 'Show Project' })
  await expect.element(way).toBeVisible()
  const touch = (target: Element) => target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  // Comes before the 8 seconds are over, so nothing listens for it yet.
  touch(document.body)
  vi.advanceTimersByTime(60_000)
  touch(way.element())
  vi.advanceTimersByTime(60_000)
  await expect.element(way).toBeVisible()
  // The first touch outside the card after the wait: the banner is marked as leaving and is gone
  // 200 ms later.
  touch(document.body)
  vi.advanceTimersByTime(1000)
  await expect.poll(() => way.query()).toBeNull()
})
