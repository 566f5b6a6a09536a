import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { remoteConfigString } from '@/app/storage/remoteConfig'

/** Opens the place where the person reads the mail that was just sent. Answers whether anything opened. */
export function openMailInbox(): boolean {
  // A backend without a mail server shows its mails on a page of its own.
  const outbox = remoteConfigString('mail_outbox', '')
  const address = outbox ? new URL(outbox, globalThis.location?.href).href : 'mailto:'
  if (platform().handover.openUrl(address)) return true
  logWarning('Could not open the email inbox')
  logAnalyticsEvent('url_launch_fail', { scheme: 'inbox', reason: 'refused' })
  return false
}
