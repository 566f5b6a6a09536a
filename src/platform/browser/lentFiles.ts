// A large film takes seconds to copy, but everybody who wants it can read the original meanwhile. Pages and workers ask each
// other for it by the path that it will have.

import type { Stop } from '@/platform/notifier'

type Message = { readonly ask: string } | { readonly path: string; readonly file: Blob }

/** Whoever lends a file answers within a few milliseconds, but a busy page takes longer. */
const answerMs = 500

const openChannel = () => new BroadcastChannel('lent-files')

/** Held while a file is lent: whoever gets no answer sees there whether one comes. */
const lockOf = (path: string) => `lent:${path}`

/** More bytes take so long that somebody may want the file before it is there. */
const quicklyWritten = 1_000_000

/** Hands out what is being written to whoever looks for `path`, until the answer is called. */
export function lendFile(path: string, file: string | Uint8Array | Blob): Stop {
  if (!(file instanceof Blob) || file.size <= quicklyWritten) return () => {}
  const channel = openChannel()
  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if ('ask' in data && data.ask === path) channel.postMessage({ path, file } satisfies Message)
  }
  let release = () => {}
  const isOver = new Promise<void>((resolve) => {
    release = resolve
  })
  // Without the lock the file is lent all the same.
  void navigator.locks.request(lockOf(path), { mode: 'shared' }, () => isOver).catch(() => {})
  return () => {
    channel.close()
    release()
  }
}

async function isLent(path: string): Promise<boolean> {
  const { held = [], pending = [] } = await navigator.locks.query()
  return [...held, ...pending].some(({ name }) => name === lockOf(path))
}

/** The original of a file that is still on its way to `path`; null when nothing is. */
export async function lentFile(path: string): Promise<Blob | null> {
  const channel = openChannel()
  const answer = new Promise<Blob>((resolve) => {
    channel.onmessage = ({ data }: MessageEvent<Message>) => {
      if ('file' in data && data.path === path) resolve(data.file)
    }
  })
  const late = () => new Promise<null>((resolve) => setTimeout(resolve, answerMs, null))
  try {
    let file: Blob | null
    do {
      channel.postMessage({ ask: path } satisfies Message)
      file = await Promise.race([answer, late()])
    } while (!file && (await isLent(path)))
    return file
  } finally {
    channel.close()
  }
}
