/*
 * Runs the remote config store against a fake cloud whose published values the tests edit. Before
 * each test the shared object of published values is emptied, and a new fake platform and
 * environment are put in place. The tests then change values, fetch, and read through the exported
 * functions, so a result shows which layer answered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import {
  clearRemoteConfigOverrides,
  configureAndFetchRemoteConfig,
  hasRemoteConfigOverrides,
  remoteConfig,
  remoteConfigBool,
  remoteConfigInt,
  remoteConfigString,
  remoteConfigValueFor,
  setRemoteConfigOverride,
  whenRemoteConfigReady,
} from '@/app/storage/remoteConfig'
import type { Engine } from '@/engine/engine'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const published: Record<string, string> = {}
const cloud = () => fakeCloud(published)
let platform: ReturnType<typeof fakePlatform<{ cloud: ReturnType<typeof cloud> }>>

beforeEach(() => {
  // Emptied in place, because the fake cloud is handed this very object and tests publish by
  // changing it after the cloud was built.
  for (const key of Object.keys(published)) delete published[key]
  platform = fakePlatform({ cloud: cloud() })
  setEnvironment(new AppEnvironment(platform, {} as Engine))
})

test('a read asks the overrides, what was fetched, the defaults and at last the caller', async () => {
  // The key has no compiled default yet, so the caller's 7 is what remains.
  expect(remoteConfigInt('signup_free_credits', 7)).toBe(7)
  remoteConfig().addDefaults({ signup_free_credits: 50 })
  expect(remoteConfigInt('signup_free_credits', 7)).toBe(50)
  published.signup_free_credits = '80'
  expect(await configureAndFetchRemoteConfig()).toBe(true)
  expect(remoteConfigInt('signup_free_credits', 7)).toBe(80)
  await setRemoteConfigOverride('signup_free_credits', 90)
  expect(remoteConfigInt('signup_free_credits', 7)).toBe(90)
  // Of another type it says nothing about this key.
  await setRemoteConfigOverride('signup_free_credits', 'many')
  expect(remoteConfigInt('signup_free_credits', 7)).toBe(80)
})

test('fetched texts are read as the type that is asked for', async () => {
  Object.assign(published, { isHardLogin: 'TRUE', isEEA: 'yes', strictMode: '1', number: 'eleven', negative: '-3' })
  await configureAndFetchRemoteConfig()
  expect(['isHardLogin', 'isEEA', 'strictMode'].map((key) => remoteConfigBool(key))).toEqual([true, false, true])
  // 'eleven' is not a whole number and gives 0, not the caller's 5: a fetched text wins over the
  // defaults even when it cannot be read as a number.
  expect(['number', 'negative'].map((key) => remoteConfigInt(key, 5))).toEqual([0, -3])
  expect(remoteConfigString('nowhere')).toBe('null')
  // 'isEEA' takes its type from its compiled default, so 'yes' reads as false; 'negative' was
  // fetched but has no default to give it a type.
  expect([remoteConfigValueFor('isEEA'), remoteConfigValueFor('negative')]).toEqual([false, undefined])
})

test('an empty text is an override too, and the last one to go leaves nothing behind', async () => {
  await setRemoteConfigOverride('appMinVersion', '')
  await setRemoteConfigOverride('isEEA', true)
  // Without the override this would be the default '1.0.0'; null, not an empty text, takes an
  // override away.
  expect(remoteConfigString('appMinVersion')).toBe('')
  await setRemoteConfigOverride('appMinVersion', null)
  await setRemoteConfigOverride('isEEA', null)
  expect(hasRemoteConfigOverrides()).toBe(false)
  expect(platform.preferences.keys()).toEqual([])
  await setRemoteConfigOverride('isEEA', true)
  await clearRemoteConfigOverrides()
  expect(remoteConfigBool('isEEA')).toBe(false)
})

test('who waits for values is called once, as soon as a fetch has worked', async () => {
  const early = vi.fn()
  const late = vi.fn()
  whenRemoteConfigReady(early)
  platform.cloud.server.offline = true
  expect(await configureAndFetchRemoteConfig()).toBe(false)
  expect(early).not.toHaveBeenCalled()
  platform.cloud.server.offline = false
  await configureAndFetchRemoteConfig()
  // The second successful fetch must not call `early` again; its listener removes itself before it
  // calls back.
  await configureAndFetchRemoteConfig()
  whenRemoteConfigReady(late)
  expect([early.mock.calls.length, late.mock.calls.length]).toEqual([1, 1])
})
