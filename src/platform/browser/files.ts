/*
 * Joins a worker, a channel between tabs and the files that came with the app into one
 * `IndexedFiles`. The page reads stored files itself, while the worker does all that changes them.
 * Changes made here go out over the channel, and those of other tabs come in by it.
 */
import type { FilesWorker } from '@/platform/browser/filesWorker'
import { lendFile } from '@/platform/browser/lentFiles'
import { fileHandle, storageError } from '@/platform/browser/storage'
import { callsToLasting } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'
import { type BundledFiles, type DiskChange, IndexedFiles } from '@/platform/indexedFiles'

/** Opens the browser's private file system with the index of all paths in it. */
export async function openFiles(): Promise<IndexedFiles> {
  if (!navigator.storage?.getDirectory || !navigator.locks)
    throw new PlatformError(
      'unsupported',
      'This browser keeps no files for the app. Open it over HTTPS, outside a private window, in a current browser.',
    )
  const worker = callsToLasting<FilesWorker>(
    () => new Worker(new URL('./filesWorker.ts', import.meta.url), { type: 'module' }),
  )
  const channel = new BroadcastChannel('files')
  // What other tabs do while the index is read is entered after it.
  const early: DiskChange[] = []
  // Set before the worker begins to read, so that no change can fall between the reading and the
  // listening.
  channel.onmessage = ({ data }) => early.push(...data)

  const [found, bundle] = await Promise.all([worker.open(), openBundle()])
  const files = new IndexedFiles(
    {
      file: async (path) => {
        try {
          return await (await fileHandle(path)).getFile()
        } catch (error) {
          throw storageError(error, path)
        }
      },
      look: worker.look,
      async write(path, data) {
        // Others can get the data from this page until the worker has written it. A failed write
        // ends the lending, too.
        const stop = lendFile(path, data)
        try {
          return await worker.write(path, data)
        } finally {
          stop()
        }
      },
      makeFolder: worker.makeFolder,
      copy: worker.copy,
      move: worker.move,
      remove: worker.remove,
      isLasting: worker.isLasting,
    },
    bundle,
    (changes) => channel.postMessage(changes),
  )
  // Early changes come last, as they may be newer than what was found. No await stands between
  // this and the new handler, so no message is lost in the change.
  files.takeIn([...found, ...early])
  channel.onmessage = ({ data }) => files.takeIn(data)
  return files
}

async function openBundle(): Promise<BundledFiles> {
  // Encodes each part on its own to keep the slashes: `a b/c.png` becomes `a%20b/c.png`.
  const url = (path: string) => import.meta.env.BASE_URL + path.split('/').map(encodeURIComponent).join('/')
  const load = async (path: string) => {
    const response = await fetch(url(path)).catch((error) => {
      throw new PlatformError('unavailable', `"${path}" cannot be loaded without a connection`, { cause: error })
    })
    if (!response.ok) throw new PlatformError('not-found', `"${path}" did not come with the app (${response.status})`)
    return response
  }
  const list: { paths: string[]; texts: Record<string, string> } = await (await load('asset-list.json')).json()
  const texts = new Map(Object.entries(list.texts))
  return {
    paths: list.paths,
    url,
    async file(path) {
      // Short-cuts the network for texts that came within the list. Only undefined means missing:
      // an empty text is still a file.
      const text = texts.get(path)
      return text === undefined ? (await load(path)).blob() : new Blob([text])
    },
  }
}

/** Asks the browser not to clear the app's files when space runs low. Called once there is something to lose. */
export async function keepStorage(): Promise<void> {
  // The browser may refuse, and the caller is not told.
  if (!(await navigator.storage.persisted())) await navigator.storage.persist()
}
