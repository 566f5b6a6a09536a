/*
 * Runs push messages, device fields and the reminder basket against a fake platform. What a
 * message leads to is recorded in two lists, cards for what would be shown and followed for the
 * paths of links, and the tests compare these. Each test starts with a new environment and empty
 * lists.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { milestones } from '@/app/milestones'
import { launchContext } from '@/app/routing/links/launchContext'
import { notificationStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { followDeviceFields } from '@/messaging/deviceFields'
import { cancelRelatedNotifications } from '@/messaging/notificationBasket'
import { followPushMessages, handlePushMessage } from '@/messaging/pushMessages'
import type { PushMessage } from '@/platform/cloud/cloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const cards: unknown[] = []
// Vitest moves this call above the imports. That works because cards is touched only when a card
// is shown, long after the list exists.
vi.mock('@/messaging/pushCard', () => ({ showPushCard: async (card: unknown) => void cards.push(card) }))
// The rest of the module stays real; only the logging function is replaced.
vi.mock('@/app/logging/analytics', async (original) => ({
  ...(await original<object>()),
  logAnalyticsEvent: vi.fn(),
}))

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const followed: string[] = []
beforeEach(() => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  launchContext().dispatcher = async ({ url }) => void followed.push(url!.pathname)
  // Emptied in place, because the mock and the dispatcher hold on to these same arrays.
  cards.length = followed.length = 0
  vi.mocked(logAnalyticsEvent).mockClear()
})

const message = (data: Record<string, string>, title?: string): PushMessage => ({
  id: 'm',
  from: 'backend',
  collapseKey: null,
  sentAt: new Date(),
  data,
  title,
})
const link = 'https://tavimo.test/result'

// The columns are the name, the state of the app when the message came, the message, the number of
// cards and the paths followed.
it.each([
  ['shows a card for a message with words', 'foreground', message({ notif_id: '1', link }, 'Ready'), 1, []],
  ['follows a silent one', 'foreground', message({ notif_id: '1', link }), 0, ['/result']],
  [
    'goes on with earlier work at once',
    'foreground',
    message({ notif_id: '1', link, type: 'continue_prev' }, 'Go on'),
    0,
    ['/result'],
  ],
  ['follows a tapped one', 'background', message({ notif_id: '1', link }, 'Ready'), 0, ['/result']],
  ['leaves one without a link', 'initial', message({}, 'Hello'), 0, []],
] as const)('%s', async (_, status, sent, shown, links) => {
  await handlePushMessage(sent, status)
  expect([cards.length, followed]).toEqual([shown, links])
})

it('leaves the end of a job to the page that followed it', async () => {
  followPushMessages()
  // Only this job is tracked here, and it has stopped before the messages come. The one called
  // other is unknown to this run, so its message is the one that must give a card.
  await backgroundJobs().track(newJobRecord('own', 'enhance', 'projects/a/proc/1.png'))
  await backgroundJobs().stopTrackingJob('own')
  for (const id of ['own', 'other'])
    platform.cloud.server.received.notify(message({ notif_id: id, jobId: id }, 'Ready'))
  // Completed only after both messages are in, so the test covers messages that arrive before this
  // milestone.
  milestones().ioBackground.complete()
  await expect.poll(() => cards).toEqual([expect.objectContaining({ id: 'other' })])
})

it('tells the backend about this device, also for whoever signs in later', async () => {
  const { auth, server } = platform.cloud
  // Nobody has signed in yet, so the fields are first only remembered for this run. The sign-in
  // below makes them be written again under the new uid, which happens in the background and is
  // therefore polled.
  await followDeviceFields()
  const { user } = await auth.signInAnonymously()
  await expect
    .poll(() => server.documents.read(`users/${user.uid}`))
    .toMatchObject({
      fcm_token: 'fake-installation',
      platform: 'android',
      language: 'en',
      timezone: 'UTC',
      timezone_offset_minutes: 0,
    })
})

it('takes back only the latest reminder that still waits, about the work that was saved', async () => {
  const at = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()
  // Without a scheduledTime the spread adds nothing, so the key is missing altogether rather than
  // undefined.
  const item = (id: number, scheduledTime?: string, more = {}) => ({
    id,
    notificationType: 'editor',
    ...(scheduledTime && { scheduledTime }),
    ...more,
  })
  // For editor reminders, 1 and 2 still wait, due in 2 and 3 hours. 3 is over, 4 has no time, 5
  // was canceled before, and 6 is of another type although it comes later. So the latest is 2.
  const items = [
    item(1, at(2)),
    item(2, at(3)),
    item(3, at(-1)),
    item(4),
    item(5, at(9), { canceled_time: at(-1) }),
    item(6, at(9), { notificationType: 'aiCreate' }),
  ]
  await notificationStore().writeStored('notificationBasket', { items })
  // This feature has no reminder type, so the call must leave the basket as it is; otherwise more
  // than one new cancellation would show up below.
  await cancelRelatedNotifications('faceSwap')
  await cancelRelatedNotifications('edit')
  const stored = (await notificationStore().readStoredValue('notificationBasket', 'json'))!.items as typeof items
  // 5 had its canceled_time from the start; 2 is the one that was added.
  expect(stored.filter((one) => 'canceled_time' in one).map((one) => one.id)).toEqual([2, 5])
})
