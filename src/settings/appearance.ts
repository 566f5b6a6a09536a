import { logAnalyticsEvent } from '@/app/logging/analytics'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { themeMode } from '@/gui_widgets/theme/theme'

/** Recolours the whole app and keeps the choice. */
export async function toggleAppearance(): Promise<void> {
  const before = themeMode().value
  themeMode().value = before === 'dark' ? 'light' : 'dark'
  // Statistics know the switch by what it showed before.
  logAnalyticsEvent('set_appear_change', { value: before })
  await userPreferences().writeStored('isDarkMode', before === 'light')
}
