import { userPreferences } from '@/app/storage/timedPrefsCache'

const key = 'hasUsedEnhancer'

/** Whether nobody has enhanced a photo here yet: the first result explains how to look at it. Asking ends it. */
export async function takeFirstUse(): Promise<boolean> {
  const first = await userPreferences().readStoredValue(key, 'flag', true)
  if (first) await userPreferences().writeStored(key, false)
  return first
}
