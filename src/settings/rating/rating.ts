import { platform, service } from '@/app/environment'
import { createFeedback } from '@/app/feedback'
import { flavour } from '@/app/flavour'
import { wait } from '@/app/logging/waits'
import { navigator } from '@/app/routing/navigator'
import { untilHome } from '@/app/routing/untilNothingAsks'
import { runtimeStore, userPreferences } from '@/app/storage/timedPrefsCache'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'

const hourMs = 3_600_000
const [pauseAfterNo, pauseAfterReview] = [24 * hourMs, 30 * 24 * hourMs]

/** Asks whether the person likes the app: after something went well now and then, from the settings always. */
export async function maybeShowRatingDialog({ fromSettings = false } = {}): Promise<void> {
  if (!fromSettings && (isNewHere() || wasAskedLately())) return
  const { showRateUsDialog } = await import('@/settings/rating/showRateUsDialog')
  if (await showRateUsDialog()) await requestStoreReview()
  else await runtimeStore().writeStored('lastRatedTime', new Date())
}

const homeward = service(() => ({ isWaiting: false }))
/** Home is seen before anything lies above it. */
const pauseAtHomeMs = 800

/** Asks once the person is back home: after something went well, but not in the middle of it. */
export async function askForRatingAtHome(): Promise<void> {
  const waiting = homeward()
  if (waiting.isWaiting) return
  waiting.isWaiting = true
  do {
    await untilHome()
    await wait(pauseAtHomeMs)
    // Some go on at once.
  } while (navigator().routes.value.length > 1)
  waiting.isWaiting = false
  await maybeShowRatingDialog()
}

/** Somebody who saves their first pictures wants to see them, not a question. */
const isNewHere = (): boolean => (runtimeStore().readCachedTyped('saveCount', 'integer') ?? 0) < 3

function wasAskedLately(): boolean {
  const asked = runtimeStore().readCachedTyped('lastRatedTime', 'time')
  const reviewed = userPreferences().readCachedTyped('lastStoreRatedTime', 'time')
  const isWithin = (pause: number, time: Date | undefined) => time !== undefined && Date.now() - time.getTime() < pause
  return isWithin(pauseAfterNo, asked) || isWithin(pauseAfterReview, reviewed)
}

/** The stars that the person gave last. */
export const lastRating = service(() => ({ stars: 0 }))

/** Leads to the app's page in the store. Outside of any store the makers get the stars themselves. */
export async function requestStoreReview(): Promise<void> {
  if (flavour.storeListing) platform().handover.openUrl(flavour.storeListing)
  else if (await createFeedback(null, `${lastRating().stars} of 5 stars`))
    void showMessageBar(textsOf('common').feedbackReceived, { success: true })
  else return void showMessageBar(generalErrorText())
  await userPreferences().writeStored('lastStoreRatedTime', new Date())
  await runtimeStore().writeStored('lastRatedTime', new Date())
}
