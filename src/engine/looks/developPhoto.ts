import type { Development, DevelopWorker } from '@/engine/looks/developWorker'
import { callsToLasting } from '@/platform/browser/workerCalls'

const worker = callsToLasting<DevelopWorker>(
  () => new Worker(new URL('./developWorker.ts', import.meta.url), { type: 'module' }),
)

/** A photo with its looks as a JPEG file, in full size. */
export const developPhoto = (path: string, development: Development): Promise<Blob> => worker.develop(path, development)
