/*
 * Checks how the contributions of modules are joined, first with small invented modules and then
 * with the real ones. The first two tests pin down the rules for pages: who may build one, who
 * owns it and what counts as a conflict. The last one registers the app as the start does, so a
 * clash between real modules shows up here.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry, isOffered } from '@/app/features'
import { buildPage } from '@/app/routing/pages'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { rootSyncDelay, storageRoots } from '@/app/storage/storageRoot'
import { toolsIn } from '@/app/tools'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { appConfigDefaults } from '@/startup/appConfig'
import { appPages, corePages } from '@/startup/corePages'
import { mergePageBuilders, registerConfigDefaults, registerModules } from '@/startup/mergeModules'
import { featureModules } from '@/startup/modules'

/**
 * Each call makes a new function, and builders are compared by identity. Two calls with the same
 * text would still be a conflict.
 */
const page = (text: string) => async () => text
/**
 * A day in milliseconds. Delays are divided by it, so 604,800,000 reads as 7, and the 300,000 of a
 * project file stays a fraction.
 */
const day = 86_400_000

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

test('two ways to build one page stop the start, the same way twice does not', () => {
  const shared = page('shared')
  const modules = [
    { key: 'editor', pages: { page_editor_init: shared } },
    { key: 'collage', pages: { page_editor_init: shared } },
  ]
  const { owners } = mergePageBuilders(modules)
  // Both modules bring the same function, so nothing clashes, and the later one in the list
  // becomes the owner.
  expect(owners.get('page_editor_init')).toBe('collage')
  expect(() => mergePageBuilders(modules, { page_editor_init: page('other') })).toThrow(
    'Funnel route conflict on page_editor_init: two different factories (latest from app). Funnels must agree on shared routes.',
  )
})

test('no module can put its page in place of the app’s own, and an open page names its owner', async () => {
  const modules = [{ key: 'avatars', pages: { page_settings: page('theirs'), page_faceswap: page('swap') } }]
  registerModules(modules, { page_settings: page('ours') }, {})
  // The module's page is registered after the app's own, and the earlier one stands.
  expect(await buildPage('page_settings')).toBe('ours')
  expect(await buildPage('page_faceswap')).toBe('swap')
  expect(appRegistry().pageOwners.get('page_faceswap')).toBe('avatars')
})

test('the real modules fit together', () => {
  registerModules(featureModules, corePages, appPages)
  registerConfigDefaults(featureModules, appConfigDefaults)
  expect([isOffered('crop'), isOffered('variations'), remoteConfigInt('signup_free_credits')]).toEqual([
    true,
    false,
    50,
  ])
  // Any editor can offer a tool that another one brings, but somebody has to bring it.
  const { menus, tools } = appRegistry()
  const offered = [...menus.values()].flatMap((menu) => toolsIn(menu))
  // Compares the list itself, so a failure shows which tools nobody brings.
  expect(offered.filter(({ kind }) => !tools.get(kind)?.name)).toEqual([])
  const prefixes = storageRoots().map(({ prefix }) => prefix)
  // A prefix that two roots share would make the set smaller than the list.
  expect(new Set(prefixes).size).toBe(prefixes.length)
  // The longest prefix decides, wherever it stands in the list.
  expect(
    [
      'packages/gui_editor/assets/text_overlay/styles.json',
      'packages/gui_editor/assets/filters/1.png',
      '/assets/models/a.onnx',
      'assets/home/1.png',
      'projects/1/config.json',
    ].map((path) => rootSyncDelay(path) / day),
  ).toEqual([1, 7, 365, 7, 300_000 / day])
})
