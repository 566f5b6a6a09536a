import { service } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { pageRouteName, pushPage } from '@/app/routing/pages'
import { debugSettings } from '@/app/storage/timedPrefsCache'

/** Whether the debug console can be opened, and details are logged that only its readers need. */
export const loggingEnabled = service(() => debugSettings().watch('loggingEnabled', 'flag', false))

export const toggleLogging = (): Promise<void> => debugSettings().writeStored('loggingEnabled', !loggingEnabled().value)

/** Opens the console, or the log right above it. One that is open already stays. */
export async function openDebugConsole(openLogViewer = false): Promise<void> {
  if (!loggingEnabled().value || navigator().top?.name === pageRouteName('page_debug')) return
  await pushPage('page_debug', { openLogViewer })
}
