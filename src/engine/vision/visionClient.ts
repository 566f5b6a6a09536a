/*
 * Turns calls on a session into messages to one of two workers. Each session has a number and
 * stays with the worker of its pace; its method calls go there by name through `run`, and come
 * back as an answer or a failure with the paths that were written.
 */
import type { ThingWorker } from '@/engine/vision/trained/thingWorker'
import type { VisionEngine, VisionSession } from '@/engine/vision/visionEngine'
import type { VisionWorker } from '@/engine/vision/visionWorker'
import { callsThrough, callsToLasting } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'

/** The page's side of the vision engine: one worker serves what people wait for, another one what may take a while. */
export function openVision(files: Pick<Files, 'refresh'>): VisionEngine {
  const newWorker = () =>
    callsToLasting<VisionWorker>(() => new Worker(new URL('./visionWorker.ts', import.meta.url), { type: 'module' }))
  const workers = { quick: newWorker(), patient: newWorker() }
  const things = callsToLasting<ThingWorker>(
    () => new Worker(new URL('./trained/thingWorker.ts', import.meta.url), { type: 'module' }),
  )
  // Counted across both workers, so no two sessions share a number.
  let lastSession = 0
  return {
    things,
    glance: (image) => workers.quick.glance(image),
    cuts: (image) => workers.quick.cuts(image),
    openSession(pace = 'quick') {
      const id = ++lastSession
      const worker = workers[pace]
      return callsThrough<VisionSession>(async (name, args) => {
        // These two go to the worker directly, with only the session's number, and not through
        // `run`.
        if (name === 'cancel' || name === 'close') return worker[name](id)
        const { answer, failure, written } = await worker.run(id, name, args)
        // Comes before the failure is thrown, so that files written by a call that failed later
        // are in the index too.
        if (written.length) await files.refresh(written)
        if (failure) throw new PlatformError(failure.code, failure.message)
        return answer
      })
    },
  }
}
