/*
 * Checks three parts of the console: the order and parent of file entries, the reading of the
 * credit log, and the reset of the device. The latter two first install a fresh environment around
 * a fake platform, since services and stores depend on it, and then look at the files, settings
 * and server documents that the calls leave behind.
 */
import { expect, it, vi } from 'vitest'
import { authService } from '@/accounts/authService'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { debugSettings, runtimeStore } from '@/app/storage/timedPrefsCache'
import { creditLogPath, logCreditChanges } from '@/credits/wallet'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { Entry } from '@/platform/files'
import { parseCreditLogLine, writtenAmount } from '@/settings/console/creditLog'
import { compareBrowserEntries, parentOf } from '@/settings/console/fileEntries'
import { clearAppData } from '@/settings/console/resetAppData'

it('lists folders first, numbers by their size, and never leads above the first folder', () => {
  const entry = (path: string, folder = false): Entry => ({ path, folder, size: 0, modifiedMs: 0 })
  const entries = [entry('a/10.png'), entry('a/b.txt'), entry('a/z', true), entry('a/2.png'), entry('a/A.txt')]
  const names = entries.sort(compareBrowserEntries).map((one) => one.path.slice(2))
  // Stems 2 and 10 compare as numbers, so 2 comes first; "A" precedes "b" by character code, and
  // digits precede letters the same way.
  expect(names).toEqual(['z', '2.png', '10.png', 'A.txt', 'b.txt'])
  expect([parentOf('a/b/'), parentOf('a'), parentOf('')]).toEqual(['a', '', ''])
})

it('reads back every credit change, also those of one moment', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await debugSettings().writeStored('loggingEnabled', true)
  await Promise.all([
    logCreditChanges({ gift: -6 }, 'Debug'),
    logCreditChanges({ adReward: 2, referral: 0 }, 'AdReward'),
  ])
  const lines = new TextDecoder().decode(await platform.files.read(creditLogPath)).split('\n')
  // The added line has one field too many, so the parser gives null and flatMap drops it.
  const rows = [...lines, 'a,b,c,d,e'].flatMap((line) => parseCreditLogLine(line) ?? [])
  // The change that was started last is expected first, and the zero for referral leaves no row.
  expect(rows.map(({ feature, source, amount }) => [feature, source, writtenAmount(amount)])).toEqual([
    ['AdReward', 'adReward', '+2'],
    ['Debug', 'gift', '-6'],
  ])
})

it('forgets what lies on the device, leaves the account alone, and says what stayed', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await authService().ensureSignedIn()
  const { uid } = authService().currentUser!
  await runtimeStore().writeStored('runCount', 7)
  await platform.files.write('projects/a/1.png', 'x')
  await platform.files.write('debug/log.txt', 'x')
  // Held before the spy goes in, so that paths other than "debug" are really removed instead of
  // calling the mock again.
  const { remove } = platform.files
  vi.spyOn(platform.files, 'remove').mockImplementation(async (path) => {
    if (path === 'debug') throw new Error('busy')
    return remove.call(platform.files, path)
  })
  // The one failing step is named in the answer, and the other steps still take effect, as the
  // lines below check.
  expect(await clearAppData()).toEqual(['"debug"'])
  expect(runtimeStore().readCachedTyped('runCount', 'integer')).toBeUndefined()
  expect([platform.files.has('projects/a/1.png'), authService().currentUser]).toEqual([false, null])
  expect(platform.cloud.server.documents.read(`userCredit/${uid}`)).toMatchObject({ hasRedeemed: false })
})
