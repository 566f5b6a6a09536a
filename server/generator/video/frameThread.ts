import { parentPort, workerData } from 'node:worker_threads'
import { setContentFolder } from '@server/generator/contentFolder'
import { type FrameInput, type FrameWork, frameMaker } from '@server/generator/video/frameWork'

/** The bundle that holds this module: started as a thread of its own, it makes frames. */
export const frameThread = import.meta.url

const { frameWork: work, content } = (workerData ?? {}) as { frameWork?: FrameWork; content?: string }
if (parentPort && work && content) {
  const port = parentPort
  setContentFolder(content)
  const make = frameMaker(work)
  port.on('message', async (input: FrameInput) => {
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
