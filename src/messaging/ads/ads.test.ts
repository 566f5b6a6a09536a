/*
 * Plays interstitial and rewarded ads against a fake platform and cloud, with the clock set by
 * hand. The tests replace the fakes' load or call to bring about a failed show, an early close or
 * a lost answer, then check what was shown, counted or credited.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { configureAndFetchRemoteConfig } from '@/app/storage/remoteConfig'
import type { Engine } from '@/engine/engine'
import { interstitialAds, tryShowInterstitial } from '@/messaging/ads/interstitialAds'
import { earnCreditsByVideo, rewardedAds } from '@/messaging/ads/rewardedAds'
import type { AdEvent } from '@/platform/ads'
import { PlatformError } from '@/platform/errors'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { Notifier } from '@/platform/notifier'

let platform: ReturnType<typeof fakePlatform<{ cloud: ReturnType<typeof fakeCloud> }>>
let config: Record<string, string>
beforeEach(async () => {
  // Only Date is faked, so promises and the polling of waitFor go on in real time. The hour is
  // local, as is the day by which AdSlot counts.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 5, 20) })
  config = { is_rewarded_ads: 'true' }
  platform = fakePlatform({ cloud: fakeCloud(config) })
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  navigator().replaceAll({ name: 'page', kind: 'page', content: null })
  await platform.cloud.auth.signInAnonymously()
  await configureAndFetchRemoteConfig()
  // Vitest runs a function returned from beforeEach after the test, which brings the real clock
  // back.
  return () => vi.useRealTimers()
})

/**
 * An hour of 24 is carried over by Date to midnight of the next day.
 */
const at = (hours: number, minutes: number, seconds = 0) =>
  vi.setSystemTime(new Date(2026, 2, 5, hours, minutes, seconds))
const show = async () => {
  await interstitialAds().load()
  return tryShowInterstitial()
}

it('shows three ads a day, with three minutes between them, and begins anew at midnight', async () => {
  const seen: boolean[] = []
  for (const time of [
    [20, 0],
    [20, 2, 59],
    [20, 3],
    [20, 10],
    [23, 50],
    [24, 0],
  ] as const) {
    // The cast only quiets the type checker: the seconds of a three-part time are still passed on.
    at(...(time as [number, number]))
    seen.push(await show())
  }
  // 20:02:59 is one second short of the pause, while 20:03 is exactly three minutes and passes.
  // The ad at 20:10 is the third, so 23:50 meets the daily limit, and at 24:00 the stored day no
  // longer matches and the count starts from 0.
  expect(seen).toEqual([true, false, true, true, false, true])
})

it('counts no ad that failed to show, and is ready for the next one', async () => {
  const { load } = platform.ads
  const events = new Notifier<AdEvent>()
  platform.ads.load = async () => ({
    events,
    // AdSlot listens to the events before it calls show, so one sent from within show is not
    // missed.
    show: () => events.notify({ kind: 'failed', message: 'no view' }),
    close() {},
  })
  expect(await show()).toBe(false)
  platform.ads.load = load
  // The failed show has already fetched its successor through the failing load. This call uses
  // that one up, without counting it, so that the next comes from the restored load.
  await interstitialAds().show()
  expect(await show()).toBe(true)
})

const adCredits = () => platform.cloud.server.documents.read(`userCredit/${platform.cloud.auth.user.value!.uid}`)

it('gives the reward of a video once, also when the first answer is lost', async () => {
  await rewardedAds().load()
  const { call } = platform.cloud
  let isLost = true
  platform.cloud.call = async (name, request) => {
    const answer = await call(name, request)
    // The video is seen to its end.
    if (name === 'ad_begin') vi.setSystemTime(Date.now() + 30_000)
    // The server has carried out the call by now and only its answer is lost, so a repeated claim
    // must not add to the 2 credits expected below.
    if (name !== 'ad_reward' || !isLost) return answer
    isLost = false
    throw new PlatformError('network-request-failed', 'no answer')
  }
  // Left pending, so that the test can wait for the dialog that opens on the way and close it
  // before it awaits the result.
  const earned = earnCreditsByVideo()
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
  navigator().pop(true)
  expect(await earned).toBe(true)
  expect(adCredits()).toMatchObject({ pro_adReward: 2 })
  // The next one has to wait for two minutes.
  expect(rewardedAds().refusal()).toBe('cooldown active')
})

it('gives nothing for a video that was closed early', async () => {
  const events = new Notifier<AdEvent>()
  // A rewarded ad starts out as not rewarded, so a dismissal with no reward event before it
  // resolves to false.
  platform.ads.load = async () => ({ events, show: () => events.notify({ kind: 'dismissed' }), close() {} })
  await rewardedAds().load()
  expect(await earnCreditsByVideo()).toBe(false)
  expect(adCredits()).toMatchObject({ pro_adReward: 0 })
})
