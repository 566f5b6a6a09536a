import { isMainThread } from 'node:worker_threads'

// The same bundle serves as the generator's worker threads, which load only what they need.
if (isMainThread) await import('@server/start').then(({ start }) => start(new URL(import.meta.url)))
else await import('@server/jobs/worker').then(({ serveGenerator }) => serveGenerator())
