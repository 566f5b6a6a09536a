import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { contentFolder } from '@server/generator/contentFolder'
import type { Size } from '@server/generator/video/clipFile'
import type { FrameInput, FrameMaker, FrameModule, ThreadData } from '@server/generator/video/frameThread'
import type { Pixels } from '@/platform/codec'

/** One core stays free for the server itself. */
const mostThreads = Math.max(1, Math.min(7, availableParallelism() - 1))

/** Each thread holds several frames as they are drawn: of large ones fewer are in work at once. */
const largeFrame = 1_300_000
const mostOfLarge = 4
export const threadsFor = ({ width, height }: Size): number => (width * height > largeFrame ? mostOfLarge : mostThreads)

/** Loads what the threads run: `() => import('…')`. */
export type LoadFrames<W, I extends FrameInput> = () => Promise<{ frames: FrameModule<W, I> }>

export interface MadeFrame<I extends FrameInput> {
  frame: Pixels
  input: I
}

/** Threads for one kind of work. What they prepare for it, such as models, serves all that is asked until they close. */
export class FrameThreads<W, In extends FrameInput> {
  readonly #load: LoadFrames<W, In>
  readonly #work: W
  readonly #most: number
  readonly #threads: Worker[] = []
  readonly #idle: Worker[] = []
  readonly #busy = new Set<Promise<void>>()
  #maker: FrameMaker<In> | null = null

  /** `most` is for light work that feeds a heavier one: each thread takes its memory. */
  constructor(load: LoadFrames<W, In>, work: W, most = mostThreads) {
    this.#load = load
    this.#work = work
    this.#most = Math.min(most, mostThreads)
  }

  /**
   * Makes frames in several threads at once and hands them out in their order. At most a few frames are under way, so a
   * long film needs no more memory than a short one.
   */
  async *made<I extends In>(inputs: AsyncIterable<I> | Iterable<I>, signal: AbortSignal): AsyncGenerator<MadeFrame<I>> {
    const { url, makerOf } = (await this.#load()).frames
    // Unbundled code cannot start threads; it makes the same frames one after the other.
    if (url.endsWith('.ts')) {
      this.#maker ??= makerOf(this.#work)
      for await (const input of inputs) {
        signal.throwIfAborted()
        yield { frame: await this.#maker(input), input }
      }
      return
    }
    const waiting: { input: I; frame: Promise<Pixels> }[] = []
    try {
      for await (const input of inputs) {
        signal.throwIfAborted()
        while (waiting.length >= this.#most * 2) {
          const first = waiting.shift()!
          yield { frame: await first.frame, input: first.input }
        }
        waiting.push({ input, frame: this.#ask(await this.#freeThread(url), input) })
      }
      while (waiting.length) {
        signal.throwIfAborted()
        const first = waiting.shift()!
        yield { frame: await first.frame, input: first.input }
      }
    } finally {
      for (const { frame } of waiting) frame.catch(() => {})
    }
  }

  async close(): Promise<void> {
    await Promise.all(this.#threads.map((thread) => thread.terminate()))
  }

  async #freeThread(url: string): Promise<Worker> {
    while (!this.#idle.length && this.#threads.length >= this.#most) await Promise.race(this.#busy)
    const free = this.#idle.pop()
    if (free) return free
    const workerData: ThreadData = { frames: url, work: this.#work, content: contentFolder() }
    const thread = new Worker(new URL(url), { workerData })
    this.#threads.push(thread)
    return thread
  }

  #ask(thread: Worker, input: FrameInput): Promise<Pixels> {
    const frame = ask(thread, input)
    const done: Promise<void> = frame
      .then(
        () => {},
        () => {},
      )
      .then(() => {
        this.#busy.delete(done)
        this.#idle.push(thread)
      })
    this.#busy.add(done)
    return frame
  }
}

/** The frames of a work that is asked for once. */
export async function* madeFrames<W, In extends FrameInput, I extends In>(
  load: LoadFrames<W, In>,
  work: W,
  inputs: AsyncIterable<I> | Iterable<I>,
  signal: AbortSignal,
  most?: number,
): AsyncGenerator<MadeFrame<I>> {
  const threads = new FrameThreads(load, work, most)
  try {
    yield* threads.made(inputs, signal)
  } finally {
    await threads.close()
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
