import { platform, service } from '@/app/environment'
import { createFeedback } from '@/app/feedback'
import { flavour } from '@/app/flavour'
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
