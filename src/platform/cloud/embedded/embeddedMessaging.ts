import type { Messaging, PushMessage } from '@/platform/cloud/cloud'
import type { ListenSocket } from '@/platform/cloud/embedded/listenSocket'
import type { CloudHost } from '@/platform/cloud/openCloud'
import { finishedJobKey, linkOfJob } from '@/platform/notices'
import { Notifier, ValueNotifier } from '@/platform/notifier'

/** What the server tells a person: inside the app while it is in front, else as a notification of the system. */
export function embeddedMessaging(socket: ListenSocket, { notices, device }: CloudHost, id: string): Messaging {
  const received = new Notifier<PushMessage>()
  const opened = new Notifier<PushMessage>()
  socket.notices.listen((notice) => {
    if (device.lifecycle.value === 'resumed') return received.notify(message(notice.jobId, notice))
    const { title, body, jobId } = notice
    void notices.show({ id: `job_${jobId}`, title, body, link: linkOfJob(jobId) })
  })
  device.links.listen((link) => {
    const tapped = messageOfLink(link)
    if (tapped) opened.notify(tapped)
  })
  return { token: new ValueNotifier(id), received, opened, first: messageOfLink(device.firstLink) }
}

function messageOfLink(link: string | null): PushMessage | null {
  const base = 'https://app.invalid'
  const jobId = link && URL.canParse(link, base) ? new URL(link, base).searchParams.get(finishedJobKey) : null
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
