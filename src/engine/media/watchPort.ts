import { PlatformError, type Watch } from '@/platform/errors'

// A watch reaches into a worker over a port: progress comes back as numbers, and any message there means "stop".

/** The port to hand to the worker, and what closes it after the job. */
export function watchedFrom(watch: Watch): { port: MessagePort; close(): void } {
  const { port1, port2 } = new MessageChannel()
  const stop = () => port1.postMessage('stop')
  port1.onmessage = ({ data }: MessageEvent<number>) => watch.onProgress?.(data)
  watch.signal?.addEventListener('abort', stop)
  if (watch.signal?.aborted) stop()
  return {
    port: port2,
    close() {
      watch.signal?.removeEventListener('abort', stop)
      port1.close()
    },
  }
}

/** In the worker: the watch behind the port. */
export function watchOver(port: MessagePort): Required<Watch> {
  const stopper = new AbortController()
  port.onmessage = () => stopper.abort(new PlatformError('cancelled', 'Stopped before it was finished'))
  return { signal: stopper.signal, onProgress: (share) => port.postMessage(share) }
}
