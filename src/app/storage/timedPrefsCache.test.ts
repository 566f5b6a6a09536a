/*
 * Exercises the stores against a fake platform, first those on the device and then the one that
 * lives in the account's document. Each test starts with a new platform and environment. Within a
 * test, a restart swaps the environment but keeps the platform, so later reads have to come from
 * stored preferences and not from memory. Account tests also write to the fake server directly to
 * play another device.
 */
import { beforeEach, describe, expect, it, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { logBook } from '@/app/logging/log'
import { runtimeStore, syncCache, userPreferences, usersStore } from '@/app/storage/timedPrefsCache'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
/** The same device after a new start: nothing is left in memory. */
const restart = () => setEnvironment(new AppEnvironment(platform, {} as Engine))

beforeEach(() => {
  platform = fakePlatform()
  restart()
})

test('values of every kind survive a new start', async () => {
  // The first entry serves as key and as kind. `false` and 0 must not pass for unset, and the date
  // before 1970 is stored as -1234 milliseconds.
  const values = [
    ['text', 'de'],
    ['flag', false],
    ['integer', 0],
    ['real', 1.5],
    ['texts', ['a', 'b']],
    ['json', { deep: [1, { two: null }] }],
    ['time', new Date(-1234)],
  ] as const
  for (const [kind, value] of values) await userPreferences().writeStored(kind, value as string)
  restart()
  for (const [kind, value] of values) {
    // This read leaves nothing in memory, so the one below goes to the preferences too.
    expect(userPreferences().readCachedTyped(kind, kind), kind).toEqual(value)
    expect(await userPreferences().readStoredValue(kind, kind), kind).toEqual(value)
  }
})

test('each store sees and clears only its own keys', async () => {
  await runtimeStore().writeStored('runCount', 3)
  await syncCache().writeStored('sync_missing_a', new Date())
  await syncCache().clear()
  expect(await syncCache().listKeys()).toEqual([])
  expect(await runtimeStore().listKeys()).toEqual(['runCount'])
})

test('a damaged value reads as unset, is told once in the log, and can be written anew', async () => {
  // Planted straight into the preferences, under the key that the store builds from namespace,
  // underscore and name.
  platform.preferences.set('runtime_runCount', 'many')
  platform.preferences.set('runtime_map', '{"broken')
  const { warnings, errors } = logBook
  const before = [warnings.value, errors.value]
  expect(await runtimeStore().readStoredValue('runCount', 'integer', 0)).toBe(0)
  expect(await runtimeStore().readStoredValue('map', 'json')).toBeUndefined()
  expect([warnings.value, errors.value]).toEqual(before.map((count) => count + 1))
  // The damaged text counts as 0, so the counter is stored as 1.
  await runtimeStore().incrementStoredCounter('runCount')
  restart()
  expect(runtimeStore().readCachedTyped('runCount', 'integer')).toBe(1)
})

test('whoever watches a value hears of its own changes, its removal and of nothing else', async () => {
  const seen: boolean[] = []
  userPreferences()
    .watch('isDarkMode', 'flag', true)
    .listen((value) => seen.push(value))
  await userPreferences().writeStored('selectedLocale', 'de')
  await userPreferences().writeStored('isDarkMode', false)
  await userPreferences().remove('isDarkMode')
  // The removal is heard as the fallback `true`; the write to 'selectedLocale' adds nothing.
  expect(seen).toEqual([false, true])
})

describe('a store of the account', () => {
  it('keeps nothing while nobody is signed in', async () => {
    await usersStore().writeStored('name', 'Ana')
    expect(await usersStore().readStoredValue('name', 'text', 'nobody')).toBe('nobody')
    await platform.cloud.auth.signInAnonymously()
    // The dropped write was not kept for later: signing in does not bring it back.
    expect(await usersStore().listKeys()).toEqual([])
  })

  it('writes one field beside the others, and reads what other devices have written', async () => {
    const { user } = await platform.cloud.auth.signInAnonymously()
    const path = `users/${user.uid}`
    platform.cloud.server.documents.write(path, { age: 3.7, born: '2001-02-03T04:05:06Z', name: 7 })
    await usersStore().writeStored('city', 'Bern')
    expect(platform.cloud.server.documents.read(path)).toMatchObject({ age: 3.7, city: 'Bern' })
    expect(await usersStore().readStoredValue('age', 'integer')).toBe(3)
    expect(await usersStore().readStoredValue('born', 'time')).toEqual(new Date(Date.UTC(2001, 1, 3, 4, 5, 6)))
    // A number is not turned into text; the wrong kind reads as unset.
    expect(await usersStore().readStoredValue('name', 'text')).toBeUndefined()
    platform.cloud.server.documents.patch(path, { age: 4 })
    // With a lifetime of 0 the 3 read above is already stale, so the patched 4 is fetched.
    expect(await usersStore().readStoredValue('age', 'integer')).toBe(4)
  })

  it('answers its default without a connection, and tells a write that failed', async () => {
    await platform.cloud.auth.signInAnonymously()
    platform.cloud.server.offline = true
    expect(await usersStore().readStoredValue('city', 'text', 'unknown')).toBe('unknown')
    await expect(usersStore().writeStored('city', 'Bern')).rejects.toMatchObject({ code: 'unavailable' })
  })
})
