/*
 * Joins what the feature modules bring into the app's registries: pages, their owners, storage
 * roots and default settings. Pages are first merged into plain maps, where conflicts come to
 * light, and are entered only afterwards.
 */
import { appRegistry, type FeatureModule } from '@/app/features'
import type { PageId } from '@/app/routing/pageId'
import type { PageBuilder } from '@/app/routing/pages'
import { registerPageBuilder } from '@/app/routing/pages'
import { type ConfigValues, remoteConfig } from '@/app/storage/remoteConfig'
import { addStorageRoots } from '@/app/storage/storageRoot'

/**
 * `owners` knows only pages that a module brings. A page that comes from the app alone has a
 * builder but no owner.
 */
export interface PageTable {
  builders: Map<PageId, PageBuilder>
  owners: Map<PageId, string>
}

/** One builder per page. Two modules that build the same page differently are a mistake that stops the start. */
export function mergePageBuilders(
  modules: readonly Pick<FeatureModule, 'key' | 'pages'>[],
  appPages: FeatureModule['pages'] = {},
): PageTable {
  const builders = new Map<PageId, PageBuilder>()
  const owners = new Map<PageId, string>()
  const add = (source: string, pages: FeatureModule['pages'] = {}) => {
    for (const [id, builder] of Object.entries(pages) as [PageId, PageBuilder][]) {
      const old = builders.get(id)
      // Compares the functions themselves, so modules can share a page only by handing over the
      // very same builder.
      if (old && old !== builder)
        throw new TypeError(
          `Funnel route conflict on ${id}: two different factories (latest from ${source}). Funnels must agree on shared routes.`,
        )
      builders.set(id, builder)
      if (source !== 'app') owners.set(id, source)
    }
  }
  for (const module of modules) add(module.key, module.pages)
  // Comes last, so a conflict with a module names `app` as the latest source. The module keeps the
  // ownership of a shared page.
  add('app', appPages)
  return { builders, owners }
}

/** Enters everything that the modules contribute. */
export function registerModules(
  modules: readonly FeatureModule[],
  corePages: NonNullable<FeatureModule['pages']>,
  appPages: FeatureModule['pages'],
): void {
  const registry = appRegistry()
  // Throws on a conflict before anything is entered, so the registry is not left half filled.
  const { builders, owners } = mergePageBuilders(modules, appPages)
  for (const module of modules) registry.add(module)
  for (const [id, owner] of owners) registry.pageOwners.set(id, owner)
  // Core pages go first because the first builder registered for a page stays. The other way
  // round, a module could replace one of them.
  for (const [id, builder] of Object.entries(corePages) as [PageId, PageBuilder][]) registerPageBuilder(id, builder)
  for (const [id, builder] of builders) registerPageBuilder(id, builder)
  addStorageRoots(modules.flatMap((module) => module.storageRoots ?? []))
}

/** The switches of all tools are on, unless the app says otherwise. */
export function registerConfigDefaults(modules: readonly Pick<FeatureModule, 'tools'>[], own: ConfigValues): void {
  // Tools without a key of their own add nothing to the list.
  const keys = modules.flatMap(({ tools = [] }) => tools.flatMap(({ featureFlagKey }) => featureFlagKey ?? []))
  // The app's values are spread last and win: a key that is true from the tools and false in `own`
  // ends up false.
  remoteConfig().addDefaults({ ...Object.fromEntries(keys.map((key) => [key, true])), ...own })
}
