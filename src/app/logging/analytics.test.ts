/*
 * Checks how events, screens and user properties reach receivers that are ready, slow, broken or
 * switched off. The tests pass recording sinks to the facade's start, log through the exported
 * functions and compare what each sink wrote down. Every test gets a new environment first, while
 * the log book is one for the whole process, so its error count is compared with an earlier
 * reading.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import {
  analytics,
  isValidEventName,
  logAnalyticsEvent,
  logScreenView,
  relayAnalyticsEvent,
  setUserPropertyEverywhere,
} from '@/app/logging/analytics'
import { setCurrentFeature, setCurrentFunnel, withFeature } from '@/app/logging/eventContext'
import { logBook } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import type { AnalyticsSink } from '@/platform/cloud/cloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/** A receiver that writes down what it gets. */
function receiver(name: AnalyticsSink['name'], start: () => Promise<boolean> = async () => true) {
  const got: unknown[][] = []
  // Each entry starts with the kind of call, followed by its arguments, so one list also shows the
  // order across kinds.
  const note =
    (kind: string) =>
    (...values: unknown[]) =>
      void got.push([kind, ...values])
  const sink: AnalyticsSink = {
    name,
    ids: {},
    start,
    event: note('event'),
    screen: note('screen'),
    property: note('property'),
    user: note('user'),
    consent: note('consent'),
  }
  return { sink, got }
}

test('events wait for a receiver that still starts, with the context of their moment; the rest does not', async () => {
  const started = new Deferred<boolean>()
  const ready = receiver('AnalyticsDummy')
  const slow = receiver('AnalyticsGoogle', () => started.promise)
  const start = analytics().start([ready.sink, slow.sink], true)
  // Lets the start of the ready receiver finish. Without this it would still be waiting and would
  // get the event late, but neither the screen nor the property, which go to active receivers
  // only.
  await Promise.resolve()
  await Promise.resolve()
  setCurrentFunnel('editor')
  logAnalyticsEvent('home_edit_tap', { count: 2, on: true, feat: 'own' })
  logScreenView('avatars')
  setUserPropertyEverywhere('auth', 'anon')
  setCurrentFunnel(null)
  started.complete(true)
  await start
  // The funnel was cleared before the slow receiver started, yet it stands here because the
  // context is merged when the event is logged. The boolean arrives as text, the number as it is.
  const event = ['event', 'home_edit_tap', { funnel: 'editor', count: 2, on: 'true', feat: 'own' }]
  expect(slow.got).toEqual([event])
  expect(ready.got).toEqual([
    event,
    ['event', 'screen_avatars', { funnel: 'editor' }],
    ['screen', 'avatars'],
    ['property', 'auth', 'anon'],
  ])
})

test('a receiver that fails, at its start or later, costs the others nothing', async () => {
  const broken = receiver('AnalyticsGoogle', async () => {
    throw new Error('no network')
  })
  const faulty = receiver('AnalyticsFacebook')
  faulty.sink.event = () => {
    throw new Error('full')
  }
  const sound = receiver('AnalyticsPostHog')
  analytics().slotListener = () => {
    throw new Error('a rule is broken')
  }
  await analytics().start([broken.sink, faulty.sink, sound.sink], true)
  // Read after the start, so the failed start of the first receiver is already counted. The two
  // further errors come from the faulty sink and the slot listener.
  const errors = logBook.errors.value
  logAnalyticsEvent('home_edit_tap')
  expect(sound.got).toHaveLength(1)
  expect(broken.got).toEqual([])
  expect(logBook.errors.value).toBe(errors + 2)
})

test('on a device of the house only the receiver that sends nothing starts; popup rules hear everything', async () => {
  const slots: string[] = []
  analytics().slotListener = (slot) => void slots.push(slot)
  logAnalyticsEvent('app_start_done')
  const [dummy, real] = [receiver('AnalyticsDummy'), receiver('AnalyticsAdjust')]
  await analytics().start([dummy.sink, real.sink], false)
  logScreenView('init')
  expect(slots).toEqual(['event:app_start_done', 'screen:init'])
  // The early event was kept and handed over at the start. One screen view then gives two entries:
  // an event with the prefix "screen_" and the screen itself.
  expect(dummy.got.map(([, name]) => name)).toEqual(['app_start_done', 'screen_init', 'init'])
  expect(real.got).toEqual([])
})

test('the feature of a task is in the context while it runs, also when it fails', async () => {
  const { sink, got } = receiver('AnalyticsDummy')
  await analytics().start([sink], true)
  setCurrentFeature('crop')
  await withFeature('avatar', async () => {
    logAnalyticsEvent('one_job_start')
    throw new Error('failed')
  }).catch(() => {})
  logAnalyticsEvent('one_job_done')
  // The second event shows that the earlier feature is back although the task threw.
  expect(got.map(([, , parameters]) => parameters)).toEqual([{ feat: 'avatar' }, { feat: 'crop' }])
})

test('a remote layout logs well-named events with plain parameters, and cannot pose as the app', async () => {
  const { sink, got } = receiver('AnalyticsDummy')
  await analytics().start([sink], true)
  // Only the first name passes: the second is excluded by name, the third has a capital, the
  // fourth has two parts and the last is no string. Of the parameters only the id stays, as the
  // others are reserved or boolean.
  for (const name of ['home_collage_tap', 'nd_notif_show', 'Home_collage_tap', 'home_tap', 7])
    relayAnalyticsEvent({ name, id: 4, open: true, funnel: 'x', auth: 'google' })
  expect(got).toEqual([['event', 'home_collage_tap', { id: 4 }]])
  // In order: a prefix of eight characters where six are allowed, an unlisted action, a fourth
  // part, and an empty middle.
  const refused = ['toolonga_x_tap', 'home_collage_tapped', 'home_collage_tap_more', 'home__tap']
  expect(refused.filter(isValidEventName)).toEqual([])
})
