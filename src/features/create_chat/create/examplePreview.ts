import { logAnalyticsEvent } from '@/app/logging/analytics'
import { showInspiration } from '@/catalogue/inspirations/showInspiration'
import type { MediaItem } from '@/content/catalogue'
import { textsOf } from '@/l10n/useTexts'

/** Shows an example with its prompt. Answers whether the person wants to use it. */
export async function showExamplePreview(item: MediaItem): Promise<boolean> {
  const isWanted = await showInspiration(item, textsOf('aicreate').usePrompt)
  if (isWanted) logAnalyticsEvent('ac_inspir_tap')
  return isWanted
}
