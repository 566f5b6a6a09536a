// Runs beside the page: reads the index at the start and does all that changes files.

import { lendFile } from '@/platform/browser/lentFiles'
import {
  fileHandle,
  folderHandle,
  growing,
  holdPaths,
  type MovableFile,
  storageError,
  unfinished,
} from '@/platform/browser/storage'
import { serveCalls } from '@/platform/browser/workerCalls'
import { readFile, writeFile } from '@/platform/browser/workerFiles'
import { folderOf, isWithin, nameOf } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'
import type { DiskChange } from '@/platform/indexedFiles'

// A folder is moved file by file. What was begun stands in here, so that the next start can bring it to its end.
const journal = '.moves'

/** Only an export or a recording keeps a file this long: better to say soon that its folder is in use. */
const shortWaitMs = 5000

/** Memory takes a hundredth of a millisecond, the best disks ten times that. */
const quickestDiskMs = 0.05

const added = (entry: Entry): DiskChange => ({ path: entry.path, entry })
const join = (folder: string, name: string) => (folder ? `${folder}/${name}` : name)

/** All at once, since a folder that changes while it is walked may skip some. */
async function childrenOf(
  folder: FileSystemDirectoryHandle,
): Promise<(FileSystemDirectoryHandle | FileSystemFileHandle)[]> {
  const children = []
  for await (const handle of folder.values()) children.push(handle)
  return children
}

async function fileEntry(path: string, handle: FileSystemFileHandle): Promise<Entry> {
  const { size, lastModified } = await handle.getFile()
  return { path, folder: false, size, modifiedMs: lastModified }
}

/** What lies at `path`, with everything below it. */
async function scan(path: string, folder: FileSystemDirectoryHandle): Promise<Entry[]> {
  const found: (Promise<Entry[]> | Entry[])[] = [[{ path, folder: true, size: 0, modifiedMs: 0 }]]
  for await (const handle of folder.values()) {
    const below = join(path, handle.name)
    // A file that vanishes while it is looked at belongs to somebody who tells its end himself.
    const one = handle.kind === 'directory' ? scan(below, handle) : fileEntry(below, handle).then((entry) => [entry])
    found.push(one.catch(() => []))
  }
  return (await Promise.all(found)).flat()
}

async function entriesAt(path: string): Promise<Entry[]> {
  try {
    return [await fileEntry(path, await fileHandle(path))]
  } catch (error) {
    const { name } = error as Error
    if (name === 'NotFoundError') return []
    if (name === 'TypeMismatchError') return scan(path, await folderHandle(path))
    throw storageError(error, path)
  }
}

const isLeftover = (path: string) => path.endsWith(unfinished) || path.endsWith(growing) || path.endsWith('.crswap')

/** Ends what a killed page left behind: recordings are kept, halves of other files go. */
async function clearLeftover(path: string): Promise<Entry[]> {
  const keep = path.endsWith(growing)
  const target = path.slice(0, path.lastIndexOf('.'))
  // Another tab may be at work on it right now.
  const release = await holdPaths([target], 0).catch(() => null)
  if (!release) return []
  try {
    const folder = await folderHandle(folderOf(path))
    const handle = (await folder.getFileHandle(nameOf(path))) as MovableFile
    if (keep && (await handle.getFile()).size) {
      await handle.move(folder, nameOf(target))
      return [await fileEntry(target, handle)]
    }
    await folder.removeEntry(nameOf(path))
    return []
  } catch {
    return []
  } finally {
    release()
  }
}

async function copyFile(from: FileSystemFileHandle, to: string): Promise<Entry> {
  return writeFile(to, await from.getFile())
}

async function moveFile(from: FileSystemFileHandle, to: string): Promise<Entry> {
  const folder = await folderHandle(folderOf(to), true)
  await (from as MovableFile).move(folder, nameOf(to))
  return fileEntry(to, from)
}

/** Puts every file below `from` to the same place below `to`. */
async function transfer(
  from: string,
  to: string,
  put: (file: FileSystemFileHandle, to: string) => Promise<Entry>,
): Promise<Entry[]> {
  const done: Entry[] = []
  const walk = async (source: FileSystemDirectoryHandle, target: string) => {
    await folderHandle(target, true)
    done.push({ path: target, folder: true, size: 0, modifiedMs: 0 })
    for (const handle of await childrenOf(source)) {
      const place = join(target, handle.name)
      if (handle.kind === 'directory') await walk(handle, place)
      else if (!isLeftover(handle.name)) done.push(await put(handle, place))
    }
  }
  await walk(await folderHandle(from), to)
  return done
}

async function finishMove(from: string, to: string): Promise<DiskChange[]> {
  const moved = await transfer(from, to, moveFile)
  await (await folderHandle(folderOf(from))).removeEntry(nameOf(from), { recursive: true })
  return [{ path: from, entry: null }, ...moved.map(added)]
}

async function finishBegunMoves(): Promise<void> {
  const folder = await folderHandle(journal).catch(() => null)
  if (!folder) return
  for (const { name } of await childrenOf(folder)) {
    const note = await readFile(join(journal, name)).then((file) => file.text())
    const release = await (async () => {
      const { from, to } = JSON.parse(note) as { from: string; to: string }
      const release = await holdPaths([from, to], 0)
      await finishMove(from, to).catch(() => {})
      return release
    })().catch(() => null)
    if (!release) continue
    await folder.removeEntry(name).catch(() => {})
    release()
  }
}

const handlers = {
  async open(): Promise<DiskChange[]> {
    await finishBegunMoves()
    const entries = await scan('', await folderHandle(''))
    const leftovers = entries.filter((entry) => isLeftover(entry.path))
    const kept = await Promise.all(leftovers.map((entry) => clearLeftover(entry.path)))
    return [...entries, ...kept.flat()]
      .filter(({ path }) => path && !isLeftover(path) && path !== journal && !path.startsWith(`${journal}/`))
      .map(added)
  },

  async look(paths: string[]): Promise<DiskChange[]> {
    const found = await Promise.all(paths.map(entriesAt))
    return paths.flatMap((path, index) => {
      const entries = found[index]!.filter((entry) => !isLeftover(entry.path))
      // A folder is entered anew, or files that vanished from it would stay.
      return entries.length === 1 ? entries.map(added) : [{ path, entry: null }, ...entries.map(added)]
    })
  },

  async write(path: string, data: string | Uint8Array | Blob): Promise<DiskChange[]> {
    // The page lends it, too, but a busy one answers late.
    const stop = lendFile(path, data)
    try {
      return [added(await writeFile(path, data))]
    } finally {
      stop()
    }
  },

  async makeFolder(path: string): Promise<DiskChange[]> {
    await folderHandle(path, true)
    return [added({ path, folder: true, size: 0, modifiedMs: 0 })]
  },

  async copy(from: string, to: string): Promise<DiskChange[]> {
    const file = await fileHandle(from).catch(ifFolder)
    // Only the new place is held, and by each write itself: what is copied stays readable for others.
    return (file ? [await copyFile(file, to)] : await transfer(from, to, copyFile)).map(added)
  },

  async move(from: string, to: string): Promise<DiskChange[]> {
    const release = await holdPaths([from, to], shortWaitMs)
    try {
      const file = await fileHandle(from).catch(ifFolder)
      if (file) return [{ path: from, entry: null }, added(await moveFile(file, to))]
      await folderHandle(to, true)
      const note = join(journal, crypto.randomUUID())
      await writeFile(note, JSON.stringify({ from, to }))
      const changes = await finishMove(from, to)
      await (await folderHandle(journal)).removeEntry(nameOf(note))
      return changes
    } finally {
      release()
    }
  },

  async remove(path: string): Promise<DiskChange[]> {
    const release = await holdPaths([path], shortWaitMs)
    try {
      await (await folderHandle(folderOf(path))).removeEntry(nameOf(path), { recursive: true })
    } catch (error) {
      if ((error as Error).name !== 'NotFoundError') throw error
    } finally {
      release()
    }
    return [{ path, entry: null }]
  },

  async isLasting(): Promise<boolean> {
    // Browsers tell nobody that a window is private. But no disk takes anything down as fast as memory does.
    if (!crossOriginIsolated) return true
    const folder = await folderHandle('')
    const name = `${crypto.randomUUID()}${unfinished}`
    const handle = await ((await folder.getFileHandle(name, { create: true })) as MovableFile).createSyncAccessHandle()
    const times = Array.from({ length: 5 }, (_, at) => {
      handle.write(new Uint8Array([at]), { at: 0 })
      const before = performance.now()
      handle.flush()
      return performance.now() - before
    })
    handle.close()
    await folder.removeEntry(name)
    return Math.min(...times) > quickestDiskMs
  },
}

function ifFolder(error: unknown): null {
  if ((error as Error).name === 'TypeMismatchError') return null
  throw error
}

export type FilesWorker = typeof handlers

const running = new Set<{ paths: string[]; ended: Promise<unknown> }>()

/** What a page asks for acts in the order in which it was asked, as far as it touches the same files. */
async function inOrder<T>(paths: string[], action: () => Promise<T>): Promise<T> {
  const touches = (one: string) => paths.some((path) => isWithin(one, path) || isWithin(path, one))
  const before = [...running].filter((call) => call.paths.some(touches)).map((call) => call.ended)
  const result = Promise.all(before).then(action)
  const call = { paths, ended: result.catch(() => {}) }
  running.add(call)
  try {
    return await result
  } catch (error) {
    throw storageError(error, paths[0] ?? 'the start')
  } finally {
    running.delete(call)
  }
}

const { open, look, write, makeFolder, copy, move, remove, isLasting } = handlers
serveCalls({
  open: () => inOrder([], open),
  look: (paths: string[]) => inOrder(paths, () => look(paths)),
  write: (path: string, data: Blob) => inOrder([path], () => write(path, data)),
  makeFolder: (path: string) => inOrder([path], () => makeFolder(path)),
  copy: (from: string, to: string) => inOrder([from, to], () => copy(from, to)),
  move: (from: string, to: string) => inOrder([from, to], () => move(from, to)),
  remove: (path: string) => inOrder([path], () => remove(path)),
  isLasting,
} satisfies Record<keyof FilesWorker, unknown>)
