/*
 * Runs the flow of the start on a fake device with a fake cloud, and checks which questions reach
 * the navigator and which events reach a receiver. `start` brings a run to the point where both
 * milestones are complete; a test then runs the flow, or leaves it out where the configuration
 * alone decides. `config` is handed to the fake cloud, so a test changes it before `start` fetches
 * it.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { answerCookies } from '@/app/logging/consent'
import { milestones } from '@/app/milestones'
import { followLink, launchContext } from '@/app/routing/links/launchContext'
import { navigator } from '@/app/routing/navigator'
import { configureAndFetchRemoteConfig } from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { followCookieAnswer } from '@/startup/analyticsStart'
import { firstQuestions, runStartupFlow } from '@/startup/startupFlow'
// Loaded here, so that no question waits for its code.
import '@/settings/cookies'
import '@/startup/updateGate'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let config: Record<string, string>
const heard: string[] = []
const names = () => navigator().routes.value.map((route) => route.name)
const dialog = (name: string) => () => navigator().push<void>({ name, kind: 'dialog', content: null })

/** One run of the app on the same device, as far as the background start goes. */
async function start(run: number): Promise<void> {
  // The platform outlives the environment: what run 1 stored on the device is still there for run
  // 2.
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await runtimeStore().writeStored('runCount', run)
  await runtimeStore().writeStored('appVersion', '1.0.0')
  navigator().replaceAll({ name: 'home', kind: 'page', content: null })
  // Stands in for the real welcome, which would load the gift and its popup.
  Object.assign(firstQuestions(), { welcome: dialog('welcome') })
  // Logged before anybody has answered, so a test can see whether it is held back, delivered or
  // dropped.
  logAnalyticsEvent('dl_link_recv')
  followCookieAnswer()
  await configureAndFetchRemoteConfig()
  milestones().walkthrough.complete()
  milestones().ioBackground.complete()
}

beforeEach(() => {
  config = { isEEA: 'true' }
  platform = fakePlatform({ cloud: fakeCloud(config) })
  heard.length = 0
  const rest = { ids: {}, screen() {}, property() {}, user() {}, consent() {} }
  platform.cloud.analytics = [
    { name: 'AnalyticsDummy', start: async () => true, event: (name: string) => void heard.push(name), ...rest },
  ]
})

it('asks one question after the other, and receivers hear nothing before the answer about cookies', async () => {
  await start(1)
  launchContext().dispatcher = async () => dialog('invitation')()
  launchContext().setIncomingLink('direct', 'https://tavimo.test/?referral=FRIEND01')
  const done = runStartupFlow()
  for (const question of ['cookies', 'invitation', 'welcome']) {
    await vi.waitFor(() => expect(names()).toEqual(['home', question]))
    // The event from `start` is still held back while the question is open.
    if (question === 'cookies') expect(heard).toEqual([])
    navigator().pop(true)
  }
  await done
  // The held event comes first, so waiting has not changed the order.
  expect(heard.slice(0, 2)).toEqual(['dl_link_recv', 'dl_link_start'])
})

it('remembers a refusal until it is taken back in the settings', async () => {
  await start(1)
  void runStartupFlow()
  await vi.waitFor(() => expect(names()).toContain('cookies'))
  navigator().pop(false)
  await vi.waitFor(() => expect(names()).toContain('welcome'))

  // Same device, run count 2: the refusal is stored, and the questions of a first run are not due.
  await start(2)
  await runStartupFlow()
  expect([names(), heard]).toEqual([['home'], []])
  await answerCookies(true)
  // The answer may take a while to reach the receiver, so an event is logged anew at each try
  // until one is heard.
  await vi.waitFor(() => {
    logAnalyticsEvent('set_init')
    expect(heard).toContain('set_init')
  })
  // What was logged while the refusal stood is not delivered afterwards.
  expect(heard).not.toContain('dl_link_recv')
})

it('asks nobody about cookies where no law wants it', async () => {
  // The flow is not run here: the held event has to pass without any question.
  config.isEEA = 'false'
  await start(1)
  await vi.waitFor(() => expect(heard).toEqual(['dl_link_recv']))
})

it.each([
  ['appMinVersion', '2.0.0', 'update_required'],
  ['appMaintenanceMode', 'true', '/page_maintenance'],
])('lets nothing past a gate that %s shuts', async (key, value, gate) => {
  // Has to come before `start`, which fetches the configuration. The installed version is 1.0.0,
  // so a minimum of 2.0.0 shuts the gate.
  config[key] = value
  await start(2)
  const { pageRegistry } = await import('@/app/routing/pages')
  pageRegistry().set('page_maintenance', async () => 'closed')
  await runStartupFlow()
  expect(navigator().top?.name).toBe(gate)
  // Four ways past the gate are tried: a link that pushes a page, going to the first route,
  // popping, and leaving.
  launchContext().dispatcher = async () => void navigator().push({ name: 'linked', kind: 'page', content: null })
  await followLink('direct', 'https://tavimo.test/?avatar_category=kids')
  navigator().popToFirst()
  navigator().pop()
  expect([await navigator().leave(), navigator().top?.name]).toEqual([false, gate])
})
