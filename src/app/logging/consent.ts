import { service } from '@/app/environment'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { ValueNotifier } from '@/platform/notifier'

const key = 'cookieConsent'

/** Whether receivers may hear what people do; null until that is known. Events wait in memory that long. */
export const analyticsConsent = service(() => new ValueNotifier<boolean | null>(null))

/** What the person has answered, in this run or an earlier one; nothing when they were never asked. */
export const cookieAnswer = (): boolean | undefined => userPreferences().readCachedTyped(key, 'flag')

export async function answerCookies(allowed: boolean): Promise<void> {
  const stored = userPreferences().writeStored(key, allowed)
  analyticsConsent().value = allowed
  await stored
}
