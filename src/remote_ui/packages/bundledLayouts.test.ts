import { readdirSync, readFileSync } from 'node:fs'
import { beforeAll, expect, it } from 'vitest'
import { builtInPopups, routeTable } from '@/app/routing/routeTable'
import { checkImportsAndWidgets, collectSlotUsage } from '@/remote_ui/format/checks'
import { parseLibrary } from '@/remote_ui/format/parse'
import { checkPackageScreensParse, loadBundledPackage } from '@/remote_ui/packages/loadPackage'
import { missingPartOfCopy } from '@/remote_ui/packages/packageLoader'
import { appWithFiles } from '@/remote_ui/testing'
import { widgetLibraries } from '@/remote_ui/widgets/libraries'

const folder = 'assets/rfw/'
const files = Object.fromEntries(
  readdirSync(`public/${folder}`).map((name) => [`${folder}${name}`, readFileSync(`public/${folder}${name}`, 'utf8')]),
)
const layouts = Object.keys(files).filter((path) => path.endsWith('.rfwtxt'))
beforeAll(() => {
  appWithFiles(files)
})

/** Widgets that only the home offers, in a library of its own. */
const libraries = { ...widgetLibraries, home: {} }

it.each(layouts)('%s can be drawn by this version', (path) => {
  const layout = parseLibrary(files[path]!)
  expect(layout.widgets.map((widget) => widget.name)).toContain('root')
  expect(collectSlotUsage(layout).error).toBeNull()
  if (!layout.imports.includes('home')) expect(checkImportsAndWidgets(layout, libraries)).toBeNull()
})

const isShipped = (key: string) => `${folder}${key}.json` in files || `${folder}${key}.rfwtxt` in files
const packages = [...routeTable, ...builtInPopups.map((key) => ({ key, pages: [] })), { key: 'push_card', pages: [] }]
packages.push(...['wt_organic', 'wt_editor', 'wt_avatar', 'wt_beauty'].map((key) => ({ key, pages: [] })))

it.each(packages.filter(({ key }) => isShipped(key)))('the package $key is whole', async ({ key, pages }) => {
  const copy = await loadBundledPackage(key)
  checkPackageScreensParse(copy)
  expect(missingPartOfCopy(pages, copy, null)).toBeNull()
})
