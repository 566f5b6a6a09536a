import type { MediaWorker } from '@/engine/media/mediaWorker'
import { withPageSound } from '@/engine/media/pageSound'
import { watched } from '@/engine/media/watchPort'
import { callsTo, callsToLasting } from '@/platform/browser/workerCalls'
import type { Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'

const startWorker = () => withPageSound(new Worker(new URL('./mediaWorker.ts', import.meta.url), { type: 'module' }))

type Calls = ReturnType<typeof callsTo<MediaWorker>>

/** The worker for short questions; jobs that take long get their own. */
export const mediaQuestions = callsToLasting<MediaWorker>(startWorker)

/** Runs one job beside all others; what it wrote to `outPath` is in the index when this resolves. */
export async function runMediaJob<T>(
  files: Files,
  outPath: string | null,
  watch: Watch,
  start: (calls: Calls, port: MessagePort) => Promise<T>,
): Promise<T> {
  const worker = startWorker()
  try {
    return await watched(watch, async (port) => {
      const result = await start(callsTo<MediaWorker>(worker), port)
      if (outPath) await files.refresh([outPath])
      return result
    })
  } finally {
    worker.terminate()
  }
}

/** An open video that gives single frames. Every request ends. */
export interface Thumb {
  request(seconds: number, size?: number): Promise<ImageBitmap | null> // size of the shorter side, default 150
  requestEncoded(seconds: number): Promise<Uint8Array | null> // JPEG in full size
  close(): void
}

export async function openThumb(path: string): Promise<Thumb | null> {
  const video = await mediaQuestions.openVideo(path)
  if (!video) return null
  return {
    request: (seconds, size = 150) => mediaQuestions.frame(video, seconds, size),
    requestEncoded: (seconds) => mediaQuestions.encodedFrame(video, seconds),
    close: () => void mediaQuestions.closeVideo(video),
  }
}
