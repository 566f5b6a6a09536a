import type { Thumb } from '@/engine/compositor/types'
import type { MediaWorker } from '@/engine/media/mediaWorker'
import { watchedFrom } from '@/engine/media/watchPort'
import { callsTo } from '@/platform/browser/workerCalls'
import type { Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'

const startWorker = () => new Worker(new URL('./mediaWorker.ts', import.meta.url), { type: 'module' })

type Calls = ReturnType<typeof callsTo<MediaWorker>>
let shared: Calls | null = null

/** The worker for short questions; jobs that take long get their own. */
export function mediaQuestions(): Calls {
  shared ??= callsTo<MediaWorker>(startWorker())
  return shared
}

/** Runs one job beside all others; what it wrote to `outPath` is in the index when this resolves. */
export async function runMediaJob<T>(
  files: Files,
  outPath: string | null,
  watch: Watch,
  start: (calls: Calls, port: MessagePort) => Promise<T>,
): Promise<T> {
  const worker = startWorker()
  const { port, close } = watchedFrom(watch)
  try {
    const result = await start(callsTo<MediaWorker>(worker), port)
    if (outPath) await files.refresh([outPath])
    return result
  } finally {
    close()
    worker.terminate()
  }
}

export async function openThumb(path: string): Promise<Thumb | null> {
  const calls = mediaQuestions()
  const video = await calls.openVideo(path)
  if (!video) return null
  return {
    request: (seconds, size = 150) => calls.frame(video, seconds, size),
    requestEncoded: (seconds) => calls.encodedFrame(video, seconds),
    close: () => void calls.closeVideo(video),
  }
}
