import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { contentFolder } from '@server/generator/contentFolder'
import { type FrameInput, type FrameWork, frameMaker } from '@server/generator/video/frameWork'
import type { Pixels } from '@/platform/codec'

/** One core stays free for the server itself. */
const mostThreads = Math.max(1, Math.min(7, availableParallelism() - 1))

/**
 * Makes frames in several threads at once and hands them out in their order. At most a few frames are under way, so a
 * long film needs no more memory than a short one.
 */
export async function* madeFrames(
  work: FrameWork,
  inputs: AsyncIterable<FrameInput> | Iterable<FrameInput>,
  signal: AbortSignal,
): AsyncGenerator<{ frame: Pixels; input: FrameInput }> {
  const { frameThread } = await import('@server/generator/video/frameThread')
  // Unbundled code cannot start threads; it makes the same frames one after the other.
  if (frameThread.endsWith('.ts')) {
    const make = frameMaker(work)
    for await (const input of inputs) {
      signal.throwIfAborted()
      yield { frame: await make(input), input }
    }
    return
  }
  const threads: Worker[] = []
  const idle: Worker[] = []
  const busy = new Set<Promise<void>>()
  const waiting: { input: FrameInput; frame: Promise<Pixels> }[] = []
  const freeThread = async (): Promise<Worker> => {
    while (!idle.length && threads.length >= mostThreads) await Promise.race(busy)
    const free = idle.pop()
    if (free) return free
    const thread = new Worker(new URL(frameThread), { workerData: { frameWork: work, content: contentFolder() } })
    threads.push(thread)
    return thread
  }
  try {
    for await (const input of inputs) {
      signal.throwIfAborted()
      while (waiting.length >= mostThreads * 2) {
        const first = waiting.shift()!
        yield { frame: await first.frame, input: first.input }
      }
      const thread = await freeThread()
      const frame = ask(thread, input)
      const done: Promise<void> = frame
        .then(
          () => {},
          () => {},
        )
        .then(() => {
          busy.delete(done)
          idle.push(thread)
        })
      busy.add(done)
      waiting.push({ input, frame })
    }
    while (waiting.length) {
      signal.throwIfAborted()
      const first = waiting.shift()!
      yield { frame: await first.frame, input: first.input }
    }
  } finally {
    for (const { frame } of waiting) frame.catch(() => {})
    await Promise.all(threads.map((thread) => thread.terminate()))
  }
}

function ask(thread: Worker, input: FrameInput): Promise<Pixels> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      thread.off('message', receive)
      thread.off('error', fail)
    }
    const receive = ({ frame, failure }: { frame?: Pixels; failure?: string }) => {
      settle()
      if (frame) resolve(frame)
      else reject(new Error(failure))
    }
    const fail = (error: Error) => {
      settle()
      reject(error)
    }
    thread.on('message', receive)
    thread.on('error', fail)
    thread.postMessage(input)
  })
}
