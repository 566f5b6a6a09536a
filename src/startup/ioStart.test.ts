/*
 * Runs `startStores` repeatedly over one fake platform, the way an app is closed and opened again.
 * `restart` makes a new environment but keeps `platform`, so stored values and folders last from
 * one start to the next while the services begin anew. The tests cover the record of runs and
 * versions, a start on a store that fails, and a link that arrives later.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { launchContext } from '@/app/routing/links/launchContext'
import { runtimeStore, syncCache, userPreferences } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { themeMode } from '@/gui_widgets/theme/theme'
import { activeLanguage, changeLanguage } from '@/l10n/languages'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { isNewVersion, startStores } from '@/startup/ioStart'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const restart = () => {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  return startStores()
}

beforeEach(() => {
  // `startStores` adds a `pagehide` listener at each start; the stub swallows it, so none pile up.
  vi.stubGlobal('addEventListener', () => {})
  platform = fakePlatform()
})
afterEach(async () => {
  vi.unstubAllGlobals()
  // The active language belongs to its module and not to the environment, so the `de` of one test
  // would reach the next.
  await changeLanguage('en')
})

test('counts the runs, keeps the first day, and asks for every copied file anew after an update', async () => {
  await restart()
  const installed = runtimeStore().readCachedTyped('appInstallTime', 'time')
  await syncCache().writeStored('sync_a', new Date())
  // Has no `sync_` prefix, so it must outlive the update that resets `sync_a`.
  await syncCache().writeStored('validator_path_a', 'x')
  expect(isNewVersion).toBe(true)

  await restart()
  expect(isNewVersion).toBe(false)
  expect(syncCache().readCachedTyped('sync_a', 'time')?.getTime()).toBeGreaterThan(0)

  // A new build number is enough to count as an update, though the version stays the same.
  platform.device.app.buildNumber = '2'
  await restart()
  expect(isNewVersion).toBe(true)
  // Time 0 is `new Date(0)`: the entry stays but looks as old as can be, so its file is due again.
  expect(syncCache().readCachedTyped('sync_a', 'time')?.getTime()).toBe(0)
  expect(syncCache().readCachedTyped('validator_path_a', 'text')).toBe('x')
  // Three starts make 3; the update does not begin the count again.
  expect(runtimeStore().readCachedTyped('runCount', 'integer')).toBe(3)
  expect(runtimeStore().readCachedTyped('appInstallTime', 'time')).toEqual(installed)
})

test('a full or damaged store keeps neither the settings nor the link from the app', async () => {
  await restart()
  await userPreferences().writeStored('selectedLocale', 'de')
  await userPreferences().writeStored('isDarkMode', false)
  // Written beneath the store, and before `set` is replaced below, as from then on each write
  // throws.
  platform.preferences.set('runtime_runCount', 'damaged')
  platform.preferences.set = () => {
    throw new PlatformError('no-space', 'full')
  }
  platform.files.makeFolder = async () => {
    throw new PlatformError('no-space', 'full')
  }
  // The first start made the folders already. With `tmp` gone, the second one has to call the
  // failing `makeFolder`.
  await platform.files.remove('tmp')
  platform.device.firstLink = 'https://tavimo.test/?avatar_category=kids'
  await restart()
  // Dark is the default, so `light` proves that the stored false was read.
  expect([activeLanguage.value, themeMode().value]).toEqual(['de', 'light'])
  expect(launchContext().link?.query).toEqual({ avatar_category: 'kids' })
})

test('a link that comes while the app runs is followed at once, with its event', async () => {
  await restart()
  const followed = vi.fn(async () => {})
  launchContext().dispatcher = followed
  const events: string[] = []
  analytics().slotListener = (slot) => void events.push(slot)
  platform.device.links.notify('https://tavimo.test/?popup=x')
  await vi.waitFor(() => expect(followed).toHaveBeenCalledOnce())
  // The first event comes from `receiveLink`, before the link is handed over; the other two belong
  // to following it.
  expect(events).toEqual(['event:dl_link_recv', 'event:dl_link_start', 'event:dl_link_done'])
})
