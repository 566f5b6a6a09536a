import { StillStage } from '@/engine/compositor/stillStage'
import { serveCalls } from '@/platform/browser/workerCalls'

let stage: StillStage
/** Opening a picture takes a moment: what follows waits for it. */
let last: Promise<unknown> = Promise.resolve()

const handlers = {
  start(canvas: OffscreenCanvas): void {
    stage = new StillStage(canvas)
  },
  /** Calls the stage's method of that name. */
  call(name: keyof StillStage, args: unknown[]): void {
    last = last
      .then(() => (stage[name] as (...args: unknown[]) => unknown)(...args))
      .catch((error) => console.error(`The preview could not ${name}`, error))
  },
}

export type StillWorker = typeof handlers

serveCalls(handlers)
