import type { Reply, Request } from '@/engine/vision/messages'
import type { VisionEngine } from '@/engine/vision/visionEngine'
import type { Files } from '@/platform/files'

type Question = Request extends infer R ? (R extends { id: number } ? Omit<R, 'id'> : never) : never

interface Pending {
  command: boolean
  /** What the caller gets when the worker ends before it answers. */
  lost: unknown
  resolve(result: unknown): void
}

/** The page's side of the vision engine: passes everything on to one worker. */
export class VisionClient implements VisionEngine {
  readonly #files: Files
  #worker: Worker | null = null
  #logPath: string | null = null
  #lastId = 0
  readonly #pending = new Map<number, Pending>()
  #idle: (() => void)[] = []

  constructor(files: Files) {
    this.#files = files
  }

  async construct(logPath: string): Promise<void> {
    this.#end()
    this.#logPath = logPath
    this.#worker = this.#start(logPath)
  }

  set(command: string): Promise<string> {
    return this.#ask({ kind: 'command', text: command }, '-1')
  }

  async getStr(query: string): Promise<string[]> {
    return (await this.#ask({ kind: 'query', text: query }, '?')).split(' ')
  }

  getIsRunning(): boolean {
    return [...this.#pending.values()].some((pending) => pending.command)
  }

  async waitAll(): Promise<void> {
    if (this.getIsRunning()) await new Promise<void>((resolve) => this.#idle.push(resolve))
  }

  async pushBytes(name: string, bytes: Uint8Array): Promise<void> {
    // A view into a larger buffer is copied: moving it would take the rest along.
    const own = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice()
    await this.#ask({ kind: 'push', name, bytes: own }, null, [own.buffer])
  }

  pullBytes(name: string): Promise<Uint8Array | null> {
    return this.#ask<Uint8Array | null>({ kind: 'pullBytes', name }, null)
  }

  pullImage(name: string): Promise<ImageBitmap | null> {
    return this.#ask<ImageBitmap | null>({ kind: 'pullImage', name }, null)
  }

  async deleteBytes(name: string): Promise<void> {
    await this.#ask({ kind: 'delete', name }, null)
  }

  listBytes(): Promise<string[]> {
    return this.#ask<string[]>({ kind: 'list' }, [])
  }

  #ask<T>(question: Question, lost: T, transfer: Transferable[] = []): Promise<T> {
    // Before the start there is nobody to ask; after a crash the next question starts the worker anew.
    if (this.#logPath === null) return Promise.resolve(lost)
    this.#worker ??= this.#start(this.#logPath)
    const id = ++this.#lastId
    this.#worker.postMessage({ ...question, id }, transfer)
    return new Promise((resolve) => {
      this.#pending.set(id, { command: question.kind === 'command', lost, resolve: resolve as Pending['resolve'] })
    })
  }

  #start(logPath: string): Worker {
    const worker = new Worker(new URL('./visionWorker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<Reply>) => void this.#receive(data)
    worker.onerror = (event) => {
      console.error(`The vision engine stopped: ${event.message || 'its code could not be loaded'}`)
      this.#end()
    }
    worker.postMessage({ id: 0, kind: 'start', logPath })
    return worker
  }

  async #receive({ id, result, written }: Reply): Promise<void> {
    try {
      if (written?.length) await this.#files.refresh(written)
    } finally {
      this.#settle(id, result)
    }
  }

  #settle(id: number, result: unknown): void {
    const pending = this.#pending.get(id)
    if (!pending) return
    this.#pending.delete(id)
    pending.resolve(result)
    if (this.getIsRunning()) return
    for (const resolve of this.#idle) resolve()
    this.#idle = []
  }

  #end(): void {
    this.#worker?.terminate()
    this.#worker = null
    for (const [id, { lost }] of this.#pending) this.#settle(id, lost)
  }
}
