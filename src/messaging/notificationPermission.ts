import { platform, service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import type { PermissionStatus } from '@/platform/permissions'

// Two questions of the system at once would cover each other.
const questions = service(() => new FutureStreamer())

/**
 * Asks for notices, after a tap that wants them, and answers what was decided. A failure counts as a refusal. Once they
 * were refused, only the browser's settings can change it.
 */
export async function askNotifications(): Promise<PermissionStatus> {
  const { permissions } = platform()
  logAnalyticsEvent('nd_notif_show')
  const before = await permissions.status('notifications').catch(() => null)
  const status = await questions()
    .enqueue(() => permissions.request('notifications'))
    .catch((error): PermissionStatus => {
      logWarning('Notification permission request failed', error)
      logAnalyticsEvent('notif_perm_fail', { reason: error instanceof Error ? error.name : typeof error })
      return 'denied'
    })
  logAnalyticsEvent('notif_perm_done', { result: status })
  // Whoever has refused just now knows it.
  if (status === 'permanentlyDenied' && before === status) {
    const confirmLabel = textsOf('common').ok
    await showWarningConfirm(textsOf('io').notificationsAreBlocked, { confirmLabel, harmless: true })
  }
  return status
}
