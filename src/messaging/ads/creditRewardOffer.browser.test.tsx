/*
 * Mounts one banner and takes it through its life in order: the button stays disabled until the
 * availability check answers true, a click reports true, and a job end that turns null reports
 * false. Each phase builds on the state the one before it left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { CreditRewardOfferBanner } from '@/messaging/ads/CreditRewardOffer'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

test('the offer opens once there is a video, and gives up when the job has ended', async () => {
  const jobEnd = new ValueNotifier<Date | null>(new Date())
  const onResult = vi.fn()
  // The mock reads this variable at each call, so turning it true later only helps if the banner
  // asks again by itself.
  let isThere = false
  const available = vi.fn(async () => isThere)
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
  await vi.waitFor(() => expect(available).toHaveBeenCalled())
  await expect.element(watch).toBeDisabled()
  isThere = true
  await expect.element(watch).toBeEnabled()
  await watch.click()
  expect(onResult.mock.calls).toEqual([[true]])
  jobEnd.value = null
  expect(onResult).toHaveBeenLastCalledWith(false)
})
