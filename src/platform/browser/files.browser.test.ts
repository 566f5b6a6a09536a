/*
 * Runs the shared file contract against the browser's real private file system, then checks what
 * is particular to it: several tabs, lending, changes made past the index, recovery at the start
 * and a full disk. Two calls of `openFiles` stand for two tabs, and a second call also stands for
 * a restart. All tests work in the folder `contract`, which `open` clears first. Some write past
 * the app's own code to set up what a killed page or a worker leaves behind.
 */
import { describe, expect, it, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { openFiles } from '@/platform/browser/files'
import { lendFile, lentFile } from '@/platform/browser/lentFiles'
import { holdPaths } from '@/platform/browser/storage'
import { filesContract } from '@/platform/filesContract'

const open = async () => {
  const files = await openFiles()
  await files.remove('contract')
  return files
}
/**
 * The code has to post a message itself: the first one settles the promise with its data.
 */
const inWorker = (code: string) =>
  new Promise<string>((resolve, reject) => {
    const worker = new Worker(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })))
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = (event) => reject(new Error(event.message))
  })

describe('files in the private file system', () => {
  filesContract(open)

  it('shows a change in every open tab', async () => {
    const [mine, other] = [await open(), await openFiles()]
    await mine.write('contract/name.txt', 'old')
    // The news travels over a channel and may come after the write has settled, hence the polling.
    // The address is asked for only once the other tab knows the file.
    const url = await expect
      .poll(() => other.has('contract/name.txt'))
      .toBe(true)
      .then(() => other.url('contract/name.txt'))
    // Both tabs write the same path at once. Which content wins is left open; neither write may
    // fail.
    await Promise.all([mine.write('contract/name.txt', 'mine'), other.write('contract/name.txt', 'other one')])
    await mine.remove('contract/name.txt')
    await expect.poll(() => other.has('contract/name.txt')).toBe(false)
    // The address was given out while the file existed and must stop working with it.
    await expect(fetch(url)).rejects.toThrow()
  })

  it('lends a large file to whoever wants it before it is there', async () => {
    const files = await open()
    const film = new Blob([new Uint8Array(2_000_000).fill(7)])
    // It cannot be there before somebody has asked for it.
    const release = await holdPaths(['contract/film.mp4'])
    // Not awaited: the write cannot end while the path is held, and awaiting it here would block
    // the test for good.
    const writing = files.write('contract/film.mp4', film)
    expect((await lentFile('contract/film.mp4'))?.size).toBe(film.size)
    release()
    await writing
    expect(await lentFile('contract/film.mp4')).toBeNull()
  })

  it('waits for a lender that is too busy to answer at once', async () => {
    const film = new Blob([new Uint8Array(2_000_000)])
    // It answers the second question only, as after a long task.
    const stop = lendFile('contract/busy.mp4', film)
    // Swallows one message only; later ones go through the real method. So `lentFile` gets its
    // answer only if it asks again.
    const asks = vi.spyOn(BroadcastChannel.prototype, 'postMessage').mockImplementationOnce(() => {})
    expect((await lentFile('contract/busy.mp4'))?.size).toBe(film.size)
    asks.mockRestore()
    stop()
  })

  it('enters what a worker wrote', async () => {
    const files = await open()
    await files.write('contract/gone.txt', 'x')
    // A worker, because sync access handles exist only there. It writes past the index, which
    // knows nothing of the change until `refresh`.
    await inWorker(`(async () => {
      const root = await navigator.storage.getDirectory()
      const folder = await root.getDirectoryHandle('contract', { create: true })
      await folder.removeEntry('gone.txt')
      const access = await (await folder.getFileHandle('made.bin', { create: true })).createSyncAccessHandle()
      access.write(new Uint8Array(7)); access.close(); postMessage('done')
    })()`)
    await files.refresh(['contract/made.bin', 'contract/gone.txt'])
    expect(files.list('contract').map(({ path, size }) => [path, size])).toEqual([['contract/made.bin', 7]])
  })

  it('starts without halves of files, with cut recordings, and with a begun move at its end', async () => {
    const files = await open()
    await files.write('contract/kept.txt', 'old')
    await files.write('contract/from/left.txt', 'left')
    await files.write('contract/to/moved.txt', 'moved')
    const root = await navigator.storage.getDirectory()
    // Writes straight to the disk, so that names which the app keeps for itself can be set up.
    const put = async (folder: string, name: string, content: string) => {
      const handle = await (await root.getDirectoryHandle(folder, { create: true })).getFileHandle(name, {
        create: true,
      })
      const writable = await handle.createWritable()
      await writable.write(content)
      await writable.close()
    }
    await put('contract', 'kept.txt.part', 'ne')
    await put('contract', 'clip.mp4.live', 'fragments')
    // The note of a move that was cut off halfway: `moved.txt` has arrived, `left.txt` still lies
    // in the old folder.
    await put('.moves', 'cut', JSON.stringify({ from: 'contract/from', to: 'contract/to' }))
    const again = await openFiles()
    // The recording has lost its `.live` ending, the half file is gone, and so is the folder
    // `from`, whose last file has moved.
    expect(again.list('contract', true).map((entry) => entry.path)).toEqual([
      'contract/clip.mp4',
      'contract/kept.txt',
      'contract/to',
      'contract/to/left.txt',
      'contract/to/moved.txt',
    ])
    expect(again.has('.moves')).toBe(false)
    expect(new TextDecoder().decode(await again.read('contract/kept.txt'))).toBe('old')
  })

  it('tells a full disk and leaves the old file', async () => {
    const files = await open()
    await files.write('contract/photo', 'old')
    const { usage = 0 } = await navigator.storage.estimate()
    const override = (quotaSize?: number) =>
      cdp().send('Storage.overrideQuotaForOrigin', { origin: location.origin, quotaSize })
    // The quota includes what is stored already, so about 3 MB stay free for a write of 20 MB.
    await override(usage + 3_000_000)
    try {
      await expect(files.write('contract/photo', new Uint8Array(20_000_000))).rejects.toMatchObject({
        code: 'no-space',
      })
    } finally {
      // Without a size the override is lifted. Otherwise the small quota would stay for whatever
      // runs next.
      await override()
    }
    expect(new TextDecoder().decode(await files.read('contract/photo'))).toBe('old')
    expect(files.list('contract')).toHaveLength(1)
  })
})
