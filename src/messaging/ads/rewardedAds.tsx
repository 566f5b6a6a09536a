/*
 * Runs rewarded videos for two kinds of people: those who chose to watch, who see a dialog after
 * each video, and those who wait for a job, who are asked in banners. Both loops go through
 * watchVideo, which shows the video, claims its credits from the backend and then counts and logs
 * the view; a false from it ends the loop. The slot behind rewardedAds is shared, and its refusal
 * decides whether another video is on offer.
 */
import { callCloudFunction } from '@/app/cloudFunctions'
import { service } from '@/app/environment'
import { CloudFunctionException } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { creditTotal, logCreditChanges } from '@/credits/wallet'
import { dismissCurrentNotice, overlayNotices, showBanner } from '@/gui_widgets/popups/notices'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'
import { AdSlot } from '@/messaging/ads/adSlot'
import { CreditRewardOfferBanner, CreditRewardOfferDialog } from '@/messaging/ads/CreditRewardOffer'
import type { Value } from '@/platform/notifier'

/** What one video earns; the backend gives it. */
const rewardCredits = 2
const pauseMinutes = 2
/** What videos are offered for, and while what is made. */
const eligible: readonly string[] = ['enhance', 'backgroundImage', 'dress', 'glass'] satisfies JobKind[]
const thanksMs = 5000
const retryMs = 2000

/**
 * Both limits are passed as functions, so the slot can read the configuration when it needs it.
 */
export const rewardedAds = service(
  () =>
    new AdSlot(
      'rewarded',
      () => remoteConfigInt('rewarded_ad_max_per_day', 10_000),
      () => pauseMinutes,
    ),
)

const canWatch = (): boolean => rewardedAds().refusal() === null
export const canOfferVideo = (kind: string): boolean => eligible.includes(kind) && canWatch()

/** Shows a video and gets its reward from the backend, which knows of the view. Answers whether there was one. */
async function watchVideo(offer: 'ad_reward' | 'ad_rwjob'): Promise<boolean> {
  logAnalyticsEvent(`${offer}_tap`)
  // An error is presented first and then becomes 0, so it takes the same way out as a video that
  // earned nothing: a fail event, and no count.
  const earned = await earn().catch(async (error) => {
    await errorPresenter().present(error)
    return 0
  })
  if (!earned) {
    logAnalyticsEvent(`${offer}_fail`)
    return false
  }
  // Only a view whose credits were granted gets here, so a failed one is not counted.
  await rewardedAds().count()
  await logCreditChanges({ adReward: earned }, 'AdReward')
  logAnalyticsEvent(`${offer}_done`, { credits: earned })
  // The balance serves only the event below. If it cannot be read, 0 is logged and the answer
  // stays true, because the credits are already earned.
  const balanceAfter = await creditTotal().catch(() => 0)
  logAnalyticsEvent('credit_grant', { source: 'reward_ad', credits: earned, revenueUsd: 0, balanceAfter })
  return true
}

async function earn(): Promise<number> {
  // The view is registered before the video starts, and the same view is claimed afterwards. If
  // this call fails, no video is shown.
  const { view } = await callCloudFunction('ad_begin', {})
  if (!(await rewardedAds().show())) return 0
  try {
    return (await callCloudFunction('ad_reward', { view })).creditsEarned
  } catch (error) {
    // Only a lost answer leaves it open whether the claim arrived, so only that is worth a second
    // try; other errors go up at once.
    if (!isLost(error)) throw error
  }
  await wait(retryMs)
  try {
    // The same view is claimed again, not a new one. A permission-denied here is answered with the
    // 2 of rewardCredits, since the real creditsEarned never arrived; on the first claim the same
    // code is thrown as an error.
    return (await callCloudFunction('ad_reward', { view })).creditsEarned
  } catch (error) {
    // The first call had arrived, and only its answer was lost.
    if (error instanceof CloudFunctionException && error.code === 'permission-denied') return rewardCredits
    throw error
  }
}

const isLost = (error: unknown): boolean =>
  error instanceof CloudFunctionException && (error.code === 'network-error' || error.code === 'timeout')

const thanks = () => ({
  title: textsOf('common').youWonCredits({ credits: rewardCredits }),
  message: textsOf('common').youHaveEarnedTwoCredits,
})

/** For somebody who has chosen to watch: shows the video, and then what it earned. */
export async function earnCreditsByVideo(): Promise<boolean> {
  logAnalyticsEvent('ad_reward_show')
  let hasEarned = false
  // Each pass is one earned video. When the first succeeds and the second fails, the loop ends but
  // the answer is still true.
  while (await watchVideo('ad_reward')) {
    hasEarned = true
    // Asked before the dialog opens. When no further video may show, the dialog only gives thanks,
    // and the loop ends whatever its answer is.
    const again = canWatch()
    const more = await showAppPopup<boolean>(
      <CreditRewardOfferDialog rewardCredits={rewardCredits} {...thanks()} watchEnabled={again} />,
    )
    if (!again || !more) break
  }
  return hasEarned
}

/** Offers a video to people who wait for a result, once for each. */
export function offerVideosWhileWaiting(): void {
  const jobs = backgroundJobs()
  const offered = new Set<string>()
  jobs.listen(() => {
    // One job is taken per notification. A job without an expected end is not marked, so it can
    // still be offered a video once it has one.
    const job = jobs.jobs.find((one) => isActive(one) && one.expectedEnd && !offered.has(one.id))
    if (!job) return
    // Marked before the checks below, so a job that is refused now is not tried again when a later
    // change arrives.
    offered.add(job.id)
    if (!eligible.includes(job.featureName)) return
    const refusal = rewardedAds().refusal()
    if (refusal) logInfo(`RewardedAd (job): ${refusal}`)
    else void offerWhile(job)
  })
}

async function offerWhile({ id }: JobRecord): Promise<void> {
  const jobs = backgroundJobs()
  const isWaiting = () => jobs.jobs.some((one) => one.id === id && isActive(one))
  // A live view of the job list rather than a stored value: true while this job is active, null
  // once it has ended or left the list. The listener is called on every change of the list, even
  // when the value stays the same.
  const jobEnd: Value<true | null> = {
    get value() {
      return isWaiting() || null
    },
    listen: (listener) => jobs.listen(() => listener(isWaiting() || null)),
  }
  logAnalyticsEvent('ad_rwjob_show')
  if (!(await askInBanner(`${id} offer`, { jobEnd }))) return logAnalyticsEvent('ad_rwjob_skip')
  while (await watchVideo('ad_rwjob')) {
    // The job may have ended while the video ran. Then there is nothing left to wait for, so the
    // thanks go away by themselves after 5000 ms and their answer is ignored.
    if (!isWaiting())
      return void askInBanner(`${id} thanks`, { ...thanks(), watchEnabled: false, autoDismissAfter: thanksMs })
    const again = { watchEnabled: canWatch(), availabilityCheck: async () => canWatch() }
    if (!(await askInBanner(`${id} more`, { ...thanks(), ...again, jobEnd }))) return
  }
}

type BannerOptions = Omit<Parameters<typeof CreditRewardOfferBanner>[0], 'rewardCredits' | 'onResult'>

/** Answers whether the person wants to watch; a banner that goes in any other way is a no. */
function askInBanner(key: string, options: BannerOptions): Promise<boolean> {
  // A promise settles once, so answer resolves before it dismisses the banner. The other way
  // round, onRemoved could come first with its false and turn a yes into a no.
  return new Promise((resolve) => {
    const answer = (watch: boolean) => {
      resolve(watch)
      const { notices } = overlayNotices()
      // The dismissal hits whatever notice is current, so it is made only while this banner is
      // still among the notices.
      if (notices.value.some((one) => one.kind === 'banner' && one.banner.content.key === key)) dismissCurrentNotice()
    }
    showBanner({
      content: <CreditRewardOfferBanner key={key} rewardCredits={rewardCredits} onResult={answer} {...options} />,
      position: 'bottom',
      onRemoved: () => resolve(false),
    })
  })
}
