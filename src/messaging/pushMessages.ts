/*
 * Routes the backend's push messages to analytics and then to an in-app card or a link. A message
 * in front waits for the background start-up work and is only logged when its job is one the app
 * follows itself. Tapped messages and the one that opened the app skip that check. All that go on
 * meet in one handler, which tells them apart by their status.
 */
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { followLink } from '@/app/routing/links/launchContext'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import type { PushMessage } from '@/platform/cloud/cloud'
import { readSelectedProject } from '@/projects/projectFolder'

/** In front, tapped while the app was hidden, or tapped to open it. */
type MessageStatus = 'foreground' | 'background' | 'initial'

/** Takes the messages of the backend from the first moment on: none comes twice. */
export function followPushMessages(): void {
  const { received, opened, first } = platform().cloud.messaging
  const jobs = backgroundJobs()
  // Ids are only ever added, so a job that has left the list still counts when its message comes
  // late.
  const followed = new Set<string>()
  jobs.listen(() => {
    for (const { id } of jobs.jobs) followed.add(id)
  })
  received.listen(async (message) => {
    // The jobs of an earlier run are found again by then.
    await milestones().ioBackground.settled()
    if (followed.has(message.data.jobId ?? '')) logInfo(`The app tells of the job ${message.data.jobId} itself`)
    else await handlePushMessage(message, 'foreground')
  })
  opened.listen((message) => void handlePushMessage(message, 'background'))
  if (first) void handlePushMessage(first, 'initial')
}

export async function handlePushMessage(message: PushMessage, status: MessageStatus): Promise<void> {
  const { id, from, collapseKey, sentAt, data, title, body } = message
  const { notif_id: notifId = 'null', type, link } = data
  logInfo(`Got a message whilst in ${status} with data: ${JSON.stringify(data)}`)
  logAnalyticsEvent(status === 'foreground' ? 'notif_msg_recv' : 'notif_msg_tap', {
    type: 'remote_notification',
    status,
    notif_id: notifId,
    message_id: id,
    from,
    collapse_key: collapseKey ?? 'null',
    sent_time: sentAt.toISOString(),
    data: JSON.stringify(data),
    notification_title: title ?? 'null',
    notification_body: body ?? 'null',
  })
  const goesOn = type === 'continue_prev'
  if (goesOn && status !== 'foreground')
    logAnalyticsEvent('notif_cprev_tap', { notif_id: notifId, status, has_proj: readSelectedProject() ? 1 : 0 })
  // A card needs the real id, not the 'null' written for analytics, and some text to show. Once
  // shown it ends the handling here, so the link is not followed as well.
  if (status === 'foreground' && data.notif_id && !goesOn && (title || body)) {
    try {
      const { showPushCard } = await import('@/messaging/pushCard')
      // The await keeps a rejection inside the try; a bare return would bypass the fallback to the
      // link.
      return await showPushCard({ id: data.notif_id, title, body, link })
    } catch (error) {
      logError('CloudMessaging=> Foreground growth handler failed; following the link', error)
    }
  }
  if (link) await followLink('remote_notification', link, data.notif_id)
}
