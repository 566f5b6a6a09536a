import type { Development, DevelopWorker } from '@/engine/looks/developWorker'
import type { Looks } from '@/engine/looks/looks'
import { callsToLasting } from '@/platform/browser/workerCalls'

const worker = callsToLasting<DevelopWorker>(
  () => new Worker(new URL('./developWorker.ts', import.meta.url), { type: 'module' }),
)

/** Has what develops photos loaded, and these looks. */
export const loadDevelopment = (looks: readonly Looks[]): Promise<void> => worker.prepare(looks)

/** A photo with its looks as a JPEG file, in full size. */
export const developPhoto = (path: string, development: Development): Promise<Blob> => worker.develop(path, development)
