/*
 * Exercises `PackageLoader` from pull to choice, against bundled files, published files and the
 * files kept on the device. Most cases go through `load`, which awaits the pull so that its result
 * can take part in the choice. Passing the same `platform` to a second `appWithFiles` plays a
 * later start on the same device, with the earlier saved copy still there. Cases that need another
 * pull age the saved files first, since a fresh copy stops the loader from asking.
 */
import { expect, it } from 'vitest'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { PackageLoader } from '@/remote_ui/packages/packageLoader'
import { appWithFiles } from '@/remote_ui/testing'

const layout = (text: string) => `widget root = "${text}"`
const manifest = { screens: ['a'], pages: { main: { portrait: 'a', landscape: 'a' } } }
const bundled = {
  'assets/rfw/hub.json': JSON.stringify(manifest),
  'assets/rfw/a.rfwtxt': layout('bundled'),
  'assets/rfw/hub.content.json': '{"lists": {}}',
}
/**
 * The defaults differ from the bundled copy in the layout and in the extra key `more`, so the
 * loader does not drop them as adding nothing. Passing undefined for `screen` keeps its default.
 */
const files = (change: object = {}, screen = layout('published'), content = '{"lists": {}, "more": 1}') => ({
  'remote_ui/hub/hub.json': JSON.stringify({ ...manifest, ...change }),
  'remote_ui/hub/a.rfwtxt': screen,
  'remote_ui/hub/hub.content.json': content,
})

/** Loads the package after its published copy has been asked for, as a reload does. */
async function load() {
  const loader = new PackageLoader('hub', ['main'])
  await loader.refreshed
  const { published, bundled, kind, notes } = await loader.choose()
  return { kind, notes, text: (published ?? bundled)?.screens[0] }
}

it('shows the published copy, and keeps it for starts without a network', async () => {
  const { asked, platform } = appWithFiles(bundled, files())
  expect(await load()).toEqual({ kind: 'remote', notes: [], text: layout('published') })
  // Empties the record in place, so the last assertion concerns the second start alone: the copy
  // saved moments ago is still fresh.
  asked.length = 0
  appWithFiles(bundled, {}, platform)
  expect(await load()).toEqual({ kind: 'saved', notes: [], text: layout('published') })
  expect(asked).toEqual([])
})

// Each row holds the published files and the notes expected from them. A note may name only the
// fields that matter, as `toMatchObject` ignores the others. The last row expects none, because a
// copy equal to the bundled one is dropped silently.
it.each<[string, Record<string, string>, object[]]>([
  ['does not parse', files({}, 'widget root = ('), [{ copy: 'remote', reason: 'parse', detail: 'a' }]],
  ['lacks content', files({}, undefined, '{}'), [{ copy: 'remote', reason: 'download', detail: 'content.lists' }]],
  ['lacks a page', files({ pages: { other: manifest.pages.main } }), [{ detail: 'main' }]],
  ['needs a newer app', files({ minAppVersion: '3.2.0+42' }), [{ reason: 'version', detail: '3.2.0+42' }]],
  ['leaves its folder', files({ screens: ['a', '../../projects/1/config'] }), [{ reason: 'download', detail: '' }]],
  ['is none at all', {}, [{ reason: 'download', detail: '' }]],
  ['brings nothing new', files({}, layout('bundled'), '{"lists": {}}'), []],
])('shows the bundled copy when the published one %s', async (_, published, notes) => {
  appWithFiles(bundled, published)
  // Version 3.2.0 with build 41 lies just below the `3.2.0+42` that one row demands.
  await runtimeStore().writeStored('appVersion', '3.2.0')
  await runtimeStore().writeStored('buildNumber', '41')
  const result = await load()
  expect(result).toMatchObject({ kind: 'bundled', text: layout('bundled') })
  expect(result.notes).toHaveLength(notes.length)
  expect(result.notes).toMatchObject(notes)
})

it('never lets a broken copy replace the good one on the device', async () => {
  const { platform } = appWithFiles(bundled, files())
  await load()
  const { files: stored } = platform
  const entry = stored.entry.bind(stored)
  stored.entry = (path) => {
    // A modification time of 0 makes every saved file older than the one-hour limit, so the second
    // load really meets the broken copy. Missing files must stay null.
    const found = entry(path)
    return found && { ...found, modifiedMs: 0 }
  }
  appWithFiles(bundled, files({}, 'widget root = ('), platform)
  expect(await load()).toMatchObject({ kind: 'saved', text: layout('published') })
})

it('keeps the texts of the last time when theirs is the one file that does not arrive', async () => {
  const texts = { 'remote_ui/hub/hub.copy.json': '{"hi": "Hi"}' }
  const { platform } = appWithFiles(bundled, { ...files(), ...texts })
  await load()
  appWithFiles(bundled, files({}, layout('newer')), platform)
  const { http } = platform
  // Throws instead of answering 404: a failed request falls back to the saved texts, whereas a 404
  // means that the file is gone, and `keep` would then remove it.
  platform.http = async (url, ...rest) => {
    if (url.includes('copy')) throw new Error('cut off')
    return http(url, ...rest)
  }
  const entry = platform.files.entry.bind(platform.files)
  platform.files.entry = (path) => {
    const found = entry(path)
    return found && { ...found, modifiedMs: 0 }
  }
  const loader = new PackageLoader('hub', ['main'])
  await loader.refreshed
  expect((await loader.choose()).published).toMatchObject({ screens: [layout('newer')], copy: { hi: 'Hi' } })
  // The reused texts count as read, so the cleanup in `keep` leaves their file in place.
  expect(platform.files.has('remote_ui/hub/hub.copy.json')).toBe(true)
})

// Layout and content are the same in both copies; the `popup` comparison alone keeps the published
// one from being dropped.
it('shows a popup again that was published with another presentation', async () => {
  const popup = (style: string) => JSON.stringify({ screens: ['a'], popup: { style } })
  const shipped = { 'assets/rfw/rate.json': popup('dialog'), 'assets/rfw/a.rfwtxt': layout('bundled') }
  appWithFiles(shipped, { 'remote_ui/rate/rate.json': popup('sheet'), 'remote_ui/rate/a.rfwtxt': layout('bundled') })
  const loader = new PackageLoader('rate')
  await loader.refreshed
  expect((await loader.choose()).published?.popup?.style).toBe('sheet')
})

// A missing screen gives a `download` note and leaves the files alone, while one that does not
// parse gives a `parse` note and deletes the copy. `toContainEqual` leaves room for a note from
// the pull itself.
it('deletes a saved copy that cannot be read, and keeps one whose screens may still come', async () => {
  const { platform } = appWithFiles(bundled)
  const { files: stored } = platform
  await stored.write('remote_ui/hub/hub.json', JSON.stringify({ screens: ['missing'] }))
  expect((await load()).notes).toContainEqual({ copy: 'saved', reason: 'download', detail: '' })
  expect(stored.has('remote_ui/hub/hub.json')).toBe(true)

  await stored.write('remote_ui/hub/missing.rfwtxt', '<html>')
  expect((await load()).notes).toContainEqual({ copy: 'saved', reason: 'parse', detail: 'missing' })
  expect(stored.has('remote_ui/hub/hub.json')).toBe(false)
})
