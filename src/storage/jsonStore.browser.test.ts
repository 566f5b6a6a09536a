/*
 * Opens two stores on one path, each with its own memory and update queue, so that only the
 * per-path lock and the fresh read inside `update` keep their four overlapping changes from being
 * lost.
 */
import { expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { JsonStore } from '@/storage/jsonStore'

test('two tabs that change a file at once do not write over each other', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const open = () =>
    new JsonStore<readonly string[]>('projects/gallery/names.json', {
      empty: [],
      read: (json) => json as string[],
      recover: () => [],
      print: (names) => JSON.stringify(names),
    })
  const tabs = [open(), open()]
  // Both stores now remember the empty list, so an update that relied on memory would drop the
  // other's names.
  for (const tab of tabs) await tab.load()
  await Promise.all(tabs.flatMap((tab, at) => [1, 2].map((n) => tab.update((names) => [...names, `${at}.${n}`]))))
  for (const tab of tabs) expect([...(await tab.load())].sort()).toEqual(['0.1', '0.2', '1.1', '1.2'])
})
