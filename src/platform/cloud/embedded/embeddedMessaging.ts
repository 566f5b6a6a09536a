import type { Messaging, PushMessage } from '@/platform/cloud/cloud'
import type { ListenSocket } from '@/platform/cloud/embedded/listenSocket'
import type { CloudHost } from '@/platform/cloud/openCloud'
import { Notifier, ValueNotifier } from '@/platform/notifier'

const jobKey = 'finishedJob'

/** What the server tells a person: inside the app while it is in front, else as a notification of the system. */
export function embeddedMessaging(socket: ListenSocket, { notices, device }: CloudHost, id: string): Messaging {
  const received = new Notifier<PushMessage>()
  const opened = new Notifier<PushMessage>()
  socket.notices.listen((notice) => {
    if (device.lifecycle.value === 'resumed') return received.notify(message(notice.jobId, notice))
    const link = `/?${jobKey}=${encodeURIComponent(notice.jobId)}`
    void notices.show({ id: `job_${notice.jobId}`, title: notice.title, body: notice.body, link })
  })
  device.links.listen((link) => {
    const tapped = messageOfLink(link)
    if (tapped) opened.notify(tapped)
  })
  return { token: new ValueNotifier(id), received, opened, first: messageOfLink(device.firstLink) }
}

function messageOfLink(link: string | null): PushMessage | null {
  const base = 'https://app.invalid'
  const jobId = link && URL.canParse(link, base) ? new URL(link, base).searchParams.get(jobKey) : null
  return jobId ? message(jobId) : null
}

function message(jobId: string, text?: { title: string; body: string }): PushMessage {
  return {
    id: jobId,
    from: 'tavimo',
    collapseKey: null,
    sentAt: new Date(),
    data: { jobId },
    ...(text && { title: text.title, body: text.body }),
  }
}
