import { parentPort, workerData } from 'node:worker_threads'
import { setContentFolder } from '@server/generator/contentFolder'
import type { Pixels } from '@/platform/codec'

/** What a frame is made from. */
export interface FrameInput {
  seconds: number
}

export type FrameMaker<I extends FrameInput> = (input: I) => Promise<Pixels>

/** What threads run: a module whose `frames` these are. */
export interface FrameModule<W, I extends FrameInput> {
  /** Where the module lies once it is bundled. */
  readonly url: string
  /** The work travels to the threads, so it is plain data. Each of them prepares for itself what all its frames share. */
  readonly makerOf: (work: W) => FrameMaker<I>
}

/** What a thread is started with. */
export interface ThreadData {
  frames: string
  work: unknown
  content: string
}

/**
 * Makes a module one that threads can run. Such a module is only ever loaded by `import()`, so that it is a file of its
 * own: started as a thread, it makes frames.
 */
export function frameModule<W, I extends FrameInput>(
  url: string,
  makerOf: (work: W) => FrameMaker<I>,
): FrameModule<W, I> {
  const { frames, work, content } = (workerData ?? {}) as Partial<ThreadData>
  if (parentPort && frames === url) {
    setContentFolder(content!)
    serve(parentPort, makerOf(work as W))
  }
  return { url, makerOf }
}

function serve<I extends FrameInput>(port: NonNullable<typeof parentPort>, make: FrameMaker<I>): void {
  port.on('message', async (input: I) => {
    try {
      const frame = await make(input)
      port.postMessage({ frame }, [frame.data.buffer as ArrayBuffer])
      // What a large frame was made with is hundreds of megabytes, which a thread would keep for long.
      globalThis.gc?.()
    } catch (error) {
      port.postMessage({ failure: error instanceof Error ? (error.stack ?? error.message) : String(error) })
    }
  })
}
