// A large film takes seconds to copy, but everybody who wants it can read the original meanwhile. Pages and workers ask each
// other for it by the path that it will have.

import type { Stop } from '@/platform/notifier'

type Message = { readonly ask: string } | { readonly path: string; readonly file: Blob }

/** Whoever lends a file answers within a few milliseconds; without an answer nobody does. */
const answerMs = 500

const openChannel = () => new BroadcastChannel('lent-files')

/** More bytes take so long that somebody may want the file before it is there. */
const quicklyWritten = 1_000_000

/** Hands out what is being written to whoever looks for `path`, until the answer is called. */
export function lendFile(path: string, file: string | Uint8Array | Blob): Stop {
  if (!(file instanceof Blob) || file.size <= quicklyWritten) return () => {}
  const channel = openChannel()
  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if ('ask' in data && data.ask === path) channel.postMessage({ path, file } satisfies Message)
  }
  return () => channel.close()
}

/** The original of a file that is still on its way to `path`; null when nothing is. */
export function lentFile(path: string): Promise<Blob | null> {
  const channel = openChannel()
  return new Promise<Blob | null>((resolve) => {
    channel.onmessage = ({ data }: MessageEvent<Message>) => {
      if ('file' in data && data.path === path) resolve(data.file)
    }
    channel.postMessage({ ask: path } satisfies Message)
    setTimeout(() => resolve(null), answerMs)
  }).finally(() => channel.close())
}
