/*
 * Checks how versions are compared and which status follows from the remote configuration. The
 * fake cloud is given `config`, which each case fills before it calls `checkAppUpdate`.
 */
import { beforeEach, expect, it, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { milestones } from '@/app/milestones'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { checkAppUpdate, compareVersions } from '@/startup/updateGate'

const config: Record<string, string> = {}
let cloud: ReturnType<typeof fakeCloud>

beforeEach(async () => {
  // Emptied in place, since the constant object is shared by the tests and values would leak from
  // one to the next.
  for (const key of Object.keys(config)) delete config[key]
  cloud = fakeCloud(config)
  setEnvironment(new AppEnvironment(fakePlatform({ cloud }), {} as Engine))
  // `checkAppUpdate` waits for this milestone and would never answer without it.
  milestones().ioBackground.complete()
  // Lies below 1.10 only when parts are compared as numbers; as text, "1.9.9" would come after
  // "1.10".
  await runtimeStore().writeStored('appVersion', '1.9.9')
})

test.each([
  ['1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['', '1.0.0', -1],
  ['1.3b', '1.0', 0],
  ['2.0.1', '2.0.0.9', 1],
])('version "%s" against "%s"', (one, other, expected) => {
  expect(compareVersions(one, other)).toBe(expected)
  // Subtracting from 0 avoids -0, which `toBe` tells apart from 0.
  expect(compareVersions(other, one)).toBe(0 - expected)
})

it.each([
  [{}, 'updated'],
  [{ appMinVersion: '2.0', appCurrentVersion: '2.1' }, 'forceUpdate'],
  [{ appCurrentVersion: '1.10' }, 'newVersionAvailable'],
  [{ appMaintenanceMode: 'true', appMinVersion: '2.0' }, 'maintenanceMode'],
])('finds with %o: %s', async (values, status) => {
  Object.assign(config, values)
  expect(await checkAppUpdate()).toBe(status)
})

it('asks once more before it closes the app for maintenance', async () => {
  config.appMaintenanceMode = 'true'
  const { fetchConfig } = cloud
  cloud.fetchConfig = async () => {
    const answer = await fetchConfig()
    // The first fetch reports maintenance and leaves a mark; the next one sees the mark and
    // reports its end.
    cloud.config.value.appMaintenanceMode = cloud.config.value.asked ? 'false' : 'true'
    cloud.config.value.asked = 'yes'
    return answer
  }
  expect(await checkAppUpdate()).toBe('updated')
})

it('judges no version without a configuration', async () => {
  cloud.server.offline = true
  expect(await checkAppUpdate()).toBe('noInternetConnection')
})
