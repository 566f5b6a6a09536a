import type { CloudHost, Messaging, PushMessage } from '@/platform/cloud/cloud'
import type { ListenSocket } from '@/platform/cloud/embedded/listenSocket'
import { finishedJobKey, linkOfJob } from '@/platform/notices'
import { Notifier, ValueNotifier } from '@/platform/notifier'

/** What the server tells a person: inside the app while it is in front, else as a notification of the system. */
export function embeddedMessaging(
  socket: ListenSocket,
  { notices, device }: CloudHost,
  id: string,
  origin: string,
): Messaging {
  const received = new Notifier<PushMessage>()
  const opened = new Notifier<PushMessage>()
  const isInFront = () => device.lifecycle.value === 'resumed'
  socket.notices.listen(async ({ title, body, jobId }) => {
    const link = linkOfJob(jobId)
    const tell = () => received.notify({ ...message(jobId, new URL(link, origin).href), title, body })
    if (isInFront()) return tell()
    if (await notices.show({ id: `job_${jobId}`, title, body, link })) return
    // Without the permission for notices the person learns of it when they are back.
    if (isInFront()) return tell()
    const stop = device.lifecycle.listen(() => {
      if (!isInFront()) return
      stop()
      tell()
    })
  })
  device.links.listen((link) => {
    const tapped = messageOfLink(link)
    if (tapped) opened.notify(tapped)
  })
  return { token: new ValueNotifier(id), received, opened, first: messageOfLink(device.firstLink) }
}

/** The app follows the link of a tapped notice by itself. */
function messageOfLink(link: string | null): PushMessage | null {
  const base = 'https://app.invalid'
  const jobId = link && URL.canParse(link, base) ? new URL(link, base).searchParams.get(finishedJobKey) : null
  return jobId ? message(jobId) : null
}

const message = (jobId: string, link?: string): PushMessage => ({
  id: jobId,
  from: 'tavimo',
  collapseKey: null,
  sentAt: new Date(),
  data: { jobId, notif_id: jobId, ...(link && { link }) },
})
