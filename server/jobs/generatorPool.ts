import { Worker } from 'node:worker_threads'
import { type EstimateSeconds, type Generate, GenerationError, type GenerationResult } from '@server/jobs/generator'
import type { FromWorker, ToWorker } from '@server/jobs/workerMessages'

/** A worker that does not stop by itself in this time is ended. */
const stopWithinMs = 5000

/**
 * The generator in worker threads: one for each running job, kept for the next one with its models loaded, and one
 * more for estimates, which must not wait behind the work.
 */
export class GeneratorPool {
  readonly #entry: URL
  readonly #generator: string | null
  readonly #idle: Worker[] = []
  readonly #all = new Set<Worker>()
  #estimator: Worker | null
  #estimates: Promise<unknown> = Promise.resolve()

  /** `entry` is the bundle whose start in a worker thread serves the generator. */
  constructor(entry: URL, generator: string | null) {
    this.#entry = entry
    this.#generator = generator
    this.#estimator = this.#start() // loads while nobody waits for it yet
  }

  readonly generate: Generate = async ({ signal, onProgress, ...request }) => {
    const worker = this.#idle.pop() ?? this.#start()
    const result = await this.#ask<GenerationResult>(worker, { kind: 'generate', request }, onProgress, signal)
    return result
  }

  readonly estimateSeconds: EstimateSeconds = (request) => {
    const estimate = this.#estimates.then(() => {
      this.#estimator ??= this.#start()
      return this.#ask<number>(this.#estimator, { kind: 'estimate', request })
    })
    this.#estimates = estimate.catch(() => {})
    return estimate
  }

  async close(): Promise<void> {
    await Promise.all([...this.#all].map((worker) => worker.terminate()))
  }

  #start(): Worker {
    const worker = new Worker(this.#entry, { workerData: { generator: this.#generator } })
    this.#all.add(worker)
    worker.on('error', (error) => console.error('A generator thread failed', error))
    worker.on('exit', () => {
      this.#all.delete(worker)
      if (this.#estimator === worker) this.#estimator = null
      const index = this.#idle.indexOf(worker)
      if (index >= 0) this.#idle.splice(index, 1)
    })
    return worker
  }

  #ask<T>(worker: Worker, message: ToWorker, onProgress?: (share: number) => void, signal?: AbortSignal): Promise<T> {
    return new Promise((resolve, reject) => {
      let ending: ReturnType<typeof setTimeout> | undefined
      const stop = () => {
        worker.postMessage({ kind: 'abort' } satisfies ToWorker)
        ending = setTimeout(() => worker.terminate(), stopWithinMs)
      }
      const settle = () => {
        clearTimeout(ending)
        signal?.removeEventListener('abort', stop)
        worker.off('message', receive)
        worker.off('error', failed)
        worker.off('exit', exited)
      }
      const receive = (reply: FromWorker) => {
        if (reply.kind === 'progress') return onProgress?.(reply.share)
        settle()
        if (worker !== this.#estimator) this.#idle.push(worker)
        if (reply.kind === 'result') resolve(reply.result as T)
        else if (reply.errorCode) reject(new GenerationError(reply.status as 500, reply.errorCode, reply.message))
        else reject(new Error(reply.message))
      }
      const failed = (error: Error) => {
        settle()
        void worker.terminate()
        reject(error)
      }
      const exited = () => failed(new Error('The generator stopped in the middle of its work'))
      worker.on('message', receive)
      worker.on('error', failed)
      worker.on('exit', exited)
      if (signal?.aborted) stop()
      signal?.addEventListener('abort', stop)
      worker.postMessage(message)
    })
  }
}
