import { type ChildProcess, fork } from 'node:child_process'
import { mkdir, rm } from 'node:fs/promises'
import { setPriority } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { Looker, SecondsOf } from '@server/jobs/clipSeconds'
import type { Gate } from '@server/jobs/gate'
import { type EstimateSeconds, type Generate, GenerationError, type GenerationResult } from '@server/jobs/generator'
import { endOfTooLarge, type FromWorker, type ToWorker } from '@server/jobs/workerMessages'
import { Line } from '@server/line'
import type { Settings } from '@server/settings'

/** The argument that makes the backend's bundle serve the generator. */
export const generatorArgument = 'generator'

/** A worker that does not stop by itself in this time is ended. */
const stopWithinMs = 5000

/** From the moment when it has begun: a process may take long to load where others need the cores. */
const longestLookMs = 10_000

/**
 * How far each kind of work stands back where cores are short, as the system counts it. The server comes first, and a
 * picture is made beside films, which would take all cores for minutes, as if it were alone.
 */
const patience = { picture: 5, film: 15 }
type Work = keyof typeof patience

/** Tells the C library to give large pieces of memory back as soon as they are free: frames are nothing else. */
const freesAtOnce = { MALLOC_MMAP_THRESHOLD_: String(2 ** 20) }

class GeneratorCrash extends Error {}

/**
 * The generator in processes of its own: one for each running job, kept for the next one with its models loaded, and
 * two more for estimates, which must not wait behind the work. The native code that reads and writes videos can end its
 * process; this way it never ends the server's.
 */
export class GeneratorPool {
  readonly #entry: URL
  readonly #generator: string | null
  /** More of them are only kept as long as they work. */
  readonly #mostKept: number
  readonly #idle: ChildProcess[] = []
  readonly #all = new Map<ChildProcess, Work>()
  /** What each has worked on last: it may still know what that shows. */
  readonly #files = new WeakMap<ChildProcess, readonly string[]>()
  /** Those that only look: nobody's picture waits until a film has been read through. */
  readonly #estimators = new Map<Work, ChildProcess>()
  /** What each of them is asked, one after the other; accounts take turns. */
  readonly #looks = { picture: new Line(1), film: new Line(1) }
  #closed = false

  /** `entry` is the bundle that serves the generator when it is started with `generatorArgument`. */
  constructor(entry: URL, { generator, workers }: Pick<Settings, 'generator' | 'workers'>) {
    this.#entry = entry
    this.#generator = generator
    this.#mostKept = workers + 2
    this.#estimator('picture') // loads while nobody waits for it yet
  }

  readonly generate: Generate = async ({ signal, onProgress, gate, ...request }) => {
    const run = () => {
      const worker = this.#free(request.extension === 'mp4' ? 'film' : 'picture', Object.values(request.inputs))
      return this.#ask<GenerationResult>(worker, { kind: 'generate', request }, onProgress, signal, gate)
    }
    try {
      return await run()
    } catch (error) {
      // A crash of native code rarely comes twice.
      if (!(error instanceof GeneratorCrash) || signal.aborted || this.#closed) throw error
      console.error(`${error.message}; trying once more`, error.cause)
      await rm(request.outputFolder, { recursive: true, force: true })
      await mkdir(request.outputFolder, { recursive: true })
      return run()
    }
  }

  readonly estimateSeconds: EstimateSeconds = (request, looker) =>
    this.#look(request.inputs.video ? 'film' : 'picture', { kind: 'estimate', request }, looker)

  readonly secondsOf: SecondsOf = (file, looker) => this.#look('film', { kind: 'measure', file }, looker)

  /** Answers in a moment, or not at all: others wait for theirs. */
  #look(work: Work, message: ToWorker, { uid, signal }: Partial<Looker> = {}): Promise<number> {
    const look = async () => {
      const estimator = this.#estimator(work)
      const stop = () => void end(estimator)
      let tooLong: ReturnType<typeof setTimeout> | undefined
      const begun = () => {
        tooLong = setTimeout(stop, longestLookMs)
      }
      signal?.addEventListener('abort', stop)
      try {
        return await this.#ask<number>(estimator, message, begun)
      } finally {
        signal?.removeEventListener('abort', stop)
        clearTimeout(tooLong)
      }
    }
    return this.#looks[work].run(uid ?? '', look, signal)
  }

  #estimator(work: Work): ChildProcess {
    const estimator = this.#estimators.get(work) ?? this.#start('picture')
    this.#estimators.set(work, estimator)
    return estimator
  }

  async close(): Promise<void> {
    this.#closed = true
    await Promise.all([...this.#all.keys()].map((worker) => end(worker)))
  }

  #free(work: Work, files: readonly string[]): ChildProcess {
    const fitting = this.#idle.filter((one) => this.#all.get(one) === work)
    const knowsThem = (one: ChildProcess) => this.#files.get(one)?.some((file) => files.includes(file))
    let worker = fitting.findLast(knowsThem) ?? fitting.at(-1)
    if (worker) this.#idle.splice(this.#idle.indexOf(worker), 1)
    else {
      if (this.#all.size >= this.#mostKept && this.#idle.length) void end(this.#idle.shift()!)
      worker = this.#start(work)
    }
    this.#files.set(worker, files)
    return worker
  }

  #start(work: Work): ChildProcess {
    const worker = fork(fileURLToPath(this.#entry), [generatorArgument, this.#generator ?? ''], {
      serialization: 'advanced',
      execArgv: [...process.execArgv, '--expose-gc'],
      env: { ...process.env, ...freesAtOnce },
    })
    this.#all.set(worker, work)
    if (worker.pid) setPriority(worker.pid, patience[work]) // its threads, which begin later, do the same
    worker.on('error', (error) => console.error('A generator process failed', error))
    worker.on('exit', () => {
      this.#all.delete(worker)
      for (const [work, one] of this.#estimators) if (one === worker) this.#estimators.delete(work)
      const index = this.#idle.indexOf(worker)
      if (index >= 0) this.#idle.splice(index, 1)
    })
    return worker
  }

  #ask<T>(
    worker: ChildProcess,
    message: ToWorker,
    onProgress?: (share: number) => void,
    signal?: AbortSignal,
    gate?: Gate,
  ): Promise<T> {
    return new Promise((resolve, reject) => {
      let ending: ReturnType<typeof setTimeout> | undefined
      const stop = () => {
        if (worker.connected) worker.send({ kind: 'abort' } satisfies ToWorker)
        ending = setTimeout(() => end(worker), stopWithinMs)
      }
      const turn = (isOpen: boolean) => worker.connected && worker.send({ kind: 'gate', isOpen } satisfies ToWorker)
      const settle = () => {
        clearTimeout(ending)
        if (gate) gate.onChange = undefined
        signal?.removeEventListener('abort', stop)
        worker.off('message', receive)
        worker.off('error', failed)
        worker.off('exit', ended)
      }
      const receive = (reply: FromWorker) => {
        if (reply.kind === 'progress') return onProgress?.(reply.share)
        settle()
        if (![...this.#estimators.values()].includes(worker)) this.#idle.push(worker)
        if (reply.kind === 'result') resolve(reply.result as T)
        else if (reply.errorCode) {
          const error = new GenerationError(reply.status as 500, reply.errorCode, reply.message)
          error.missing = reply.missing ?? []
          reject(error)
        } else reject(new Error(reply.message))
      }
      const failed = (cause: unknown) => {
        settle()
        void end(worker)
        reject(new GeneratorCrash('The generator stopped in the middle of its work', { cause }))
      }
      const ended = (code: number | null, signal: string | null) => {
        if (signal !== endOfTooLarge) return failed(code ?? signal)
        settle()
        reject(new GenerationError(415, 'bad_media', 'This takes more memory than a job may have'))
      }
      worker.on('message', receive)
      worker.on('error', failed)
      worker.on('exit', ended)
      if (signal?.aborted) stop()
      signal?.addEventListener('abort', stop)
      worker.send(message, (error) => error && failed(error))
      if (!gate) return
      gate.onChange = turn
      if (!gate.isOpen) turn(false)
    })
  }
}

function end(worker: ChildProcess): Promise<void> {
  if (worker.exitCode !== null || worker.signalCode !== null) return Promise.resolve()
  return new Promise((resolve) => {
    worker.once('exit', () => resolve())
    worker.kill('SIGKILL')
  })
}
