/*
 * Keeps files and folders in one map from path to content and joins them with the bundled files of
 * `public/` in an `IndexedFiles`. Calls that change the disk answer with a list of changes: an
 * entry for what is there now, null for what has gone. Paths are used as keys just as they come,
 * without trimming.
 */
import { PlatformError } from '@/platform/errors'
import { folderOf, isWithin } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'
import { type BundledFiles, type Disk, type DiskChange, IndexedFiles } from '@/platform/indexedFiles'
import { mediaTypeOf } from '@/platform/mediaType'

const added = (entry: Entry): DiskChange => ({ path: entry.path, entry })

/** Files in memory, as strict about names and kinds as a real disk. */
export function memoryDisk(): Disk {
  // A folder has no content.
  const disk = new Map<string, { content: Blob | null; modifiedMs: number }>()

  const entryOf = (path: string): Entry => {
    // The path must be in the map, which callers see to first. An empty file is still a `Blob`, so
    // it does not pass for a folder.
    const { content, modifiedMs } = disk.get(path)!
    return { path, folder: !content, size: content?.size ?? 0, modifiedMs }
  }
  const makeFolder = (path: string) => {
    // Climbs from the path to the root: 'a/b/c', 'a/b', 'a', and '' ends the loop.
    for (let folder = path; folder; folder = folderOf(folder)) {
      if (disk.get(folder)?.content) throw new PlatformError('invalid-argument', `"${folder}" is a file`)
      if (!disk.has(folder)) disk.set(folder, { content: null, modifiedMs: 0 })
    }
  }
  const put = (path: string, content: Blob, modifiedMs = Date.now()) => {
    if (disk.has(path) && !disk.get(path)!.content) throw new PlatformError('invalid-argument', `"${path}" is a folder`)
    makeFolder(folderOf(path))
    disk.set(path, { content, modifiedMs })
    return added(entryOf(path))
  }
  // Copied into an array first, so callers may add or delete keys while they go through it. The
  // path itself is included: 'a' finds 'a' and 'a/b' but not 'ab'.
  const below = (path: string) => [...disk.keys()].filter((one) => isWithin(one, path))
  const copy = (from: string, to: string, keepTime: boolean) => {
    if (!disk.has(from)) throw new PlatformError('not-found', `There is no "${from}"`)
    return below(from).map((path) => {
      const { content, modifiedMs } = disk.get(path)!
      // Only the front is exchanged: from 'a' to 'z' turns 'a/b/c.txt' into 'z/b/c.txt', and 'a'
      // itself into 'z'.
      const target = to + path.slice(from.length)
      if (content) return put(target, content, keepTime ? modifiedMs : Date.now())
      makeFolder(target)
      return added(entryOf(target))
    })
  }
  const remove = (path: string): DiskChange => {
    // One change stands for everything below the path. An absent path deletes nothing and is
    // answered alike.
    for (const one of below(path)) disk.delete(one)
    return { path, entry: null }
  }
  return {
    // As far as anybody who is tested can tell.
    isLasting: async () => true,
    async file(path) {
      const content = disk.get(path)?.content
      if (!content) throw new PlatformError('not-found', `There is no file "${path}"`)
      return content
    },
    look: async (paths) =>
      paths.flatMap((path) => (disk.has(path) ? below(path).map(entryOf).map(added) : [{ path, entry: null }])),
    write: async (path, data) => [put(path, new Blob([data as BlobPart]))],
    async makeFolder(path) {
      makeFolder(path)
      return [added(entryOf(path))]
    },
    copy: async (from, to) => copy(from, to, false),
    async move(from, to) {
      // Copied before anything is removed, so a copy that throws leaves the source in place.
      const moved = copy(from, to, true)
      return [remove(from), ...moved]
    },
    remove: async (path) => [remove(path)],
  }
}

/**
 * Read once and then shared by all the platforms that a test run makes from this module.
 */
let bundle: BundledFiles | undefined

/** The content of `public/`: from the folder in Node, from the test server in a browser. */
export const projectBundle = (): BundledFiles => {
  bundle ??= readBundle()
  return bundle
}

function readBundle(): BundledFiles {
  const url = (path: string) => `/${path}`
  if (typeof document !== 'undefined') {
    // Tests make their platform in one step, so this waits in place; no page of the app does that.
    const request = new XMLHttpRequest()
    request.open('GET', '/asset-list.json', false)
    request.send()
    return { paths: JSON.parse(request.responseText).paths, url, file: async (path) => (await fetch(url(path))).blob() }
  }
  // Asked for at run time and only in Node, so that a browser has no import of `node:fs` to
  // resolve.
  const { readdirSync, readFileSync } = process.getBuiltinModule('node:fs')
  // Relative to the working directory, so tests have to start in the project's root.
  // 'public/assets/a.png' is listed as 'assets/a.png'.
  const paths = readdirSync('public', { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => `${entry.parentPath}/${entry.name}`.slice('public/'.length))
    .filter((path) => /^(assets|packages)\//.test(path))
    .sort()
  return { paths, url, file: async (path) => new Blob([readFileSync(`public/${path}`)], { type: mediaTypeOf(path) }) }
}

/** The app's files in memory. */
export const memoryFiles = (): IndexedFiles => new IndexedFiles(memoryDisk(), projectBundle())
