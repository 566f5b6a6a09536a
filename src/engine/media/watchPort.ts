import { PlatformError, type Watch } from '@/platform/errors'

// A watch reaches into a worker over a port: progress comes back as numbers, and any message there means "stop".

/** Runs a job that hands the port to its worker. */
export async function watched<T>(watch: Watch, job: (port: MessagePort) => Promise<T>): Promise<T> {
  const { port1, port2 } = new MessageChannel()
  const stop = () => port1.postMessage('stop')
  port1.onmessage = ({ data }: MessageEvent<number>) => watch.onProgress?.(data)
  watch.signal?.addEventListener('abort', stop)
  if (watch.signal?.aborted) stop()
  try {
    const result = await job(port2)
    // The worker's own last word may come later than its answer.
    watch.onProgress?.(1)
    return result
  } finally {
    watch.signal?.removeEventListener('abort', stop)
    port1.close()
  }
}

/** In the worker: the watch behind the port. */
export function watchOver(port: MessagePort): Required<Watch> {
  const stopper = new AbortController()
  port.onmessage = () => stopper.abort(new PlatformError('cancelled', 'Stopped before it was finished'))
  return { signal: stopper.signal, onProgress: (share) => port.postMessage(share) }
}
