/*
 * Renders two widgets in a real browser and uses them as a person would. The first test drives a
 * reward offer through an availability check and a notifier for the job's end; the second picks
 * between two forms on a wide screen. Each test starts with a fresh environment on a fake
 * platform.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { updateScreenMetrics } from '@/app/screen'
import type { Engine } from '@/engine/engine'
import { ToolPageHost } from '@/gui_widgets/bars/ToolPageHost'
import { CreditRewardOfferBanner } from '@/gui_widgets/popups/CreditRewardOffer'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

test('the offer opens once there is a video, and gives up when the job has ended', async () => {
  const jobEnd = new ValueNotifier<Date | null>(new Date())
  const onResult = vi.fn()
  // Counts its own calls, the current one included: the first check answers false, the second
  // true. That is why the button is first disabled and then enabled without the test doing
  // anything.
  const available = vi.fn(async () => available.mock.calls.length > 1)
  const screen = await render(
    <CreditRewardOfferBanner
      rewardCredits={5}
      watchEnabled={false}
      availabilityCheck={available}
      jobEnd={jobEnd}
      onResult={onResult}
    />,
  )
  const watch = screen.getByRole('button')
  await expect.element(watch).toBeDisabled()
  await expect.element(watch).toBeEnabled()
  await watch.click()
  expect(onResult.mock.calls).toEqual([[true]])
  // A job end of null, in place of the date so far, must make the offer report false, even after
  // it has reported true.
  jobEnd.value = null
  expect(onResult).toHaveBeenLastCalledWith(false)
})

test('on a wide screen a tool shows the form that is chosen beside it', async () => {
  await page.viewport(1280, 800)
  // The app's own metrics get the same size as the viewport, so that both agree on a wide screen.
  updateScreenMetrics({ width: 1280, height: 800, safe: { top: 0, right: 0, bottom: 0, left: 0 } })
  const options = ['Hair', 'Beard'] as const
  const forms = options.map((label) => ({ label, thumbnail: null, page: <p>{`${label} page`}</p> }))
  // The result of map is an array of unknown length to the type checker, so the pair is written
  // out again.
  const screen = await render(<ToolPageHost options={[forms[0]!, forms[1]!]} />)
  await expect.element(screen.getByText('Hair page')).toBeInTheDocument()
  await screen.getByRole('button', { name: 'Beard' }).click()
  await expect.element(screen.getByText('Beard page')).toBeInTheDocument()
})
