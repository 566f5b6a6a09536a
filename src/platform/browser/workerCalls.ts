import { type ErrorCode, PlatformError } from '@/platform/errors'

// biome-ignore lint/suspicious/noExplicitAny: handlers take whatever their callers pass, checked by `Calls`
type Handlers = Record<string, (...args: any[]) => unknown>

export interface Failure {
  code: ErrorCode
  message: string
}

interface Reply {
  id: number
  result?: unknown
  error?: Failure
}

/** Answers with an object that is moved to the page instead of copied. */
export class Moved<T> {
  constructor(
    readonly value: T,
    readonly transfer: Transferable[],
  ) {}
}

type Unpacked<T> = T extends Moved<infer V> ? V : T
type Answer<T> = Unpacked<Awaited<T>>
type Calls<H extends Handlers> = {
  [K in keyof H]: (...args: Parameters<H[K]>) => Promise<Answer<ReturnType<H[K]>>>
} & {
  /** Resolves when the worker's code is there. */
  load(): Promise<void>
}

/** In a worker: answers the calls of `callsTo`. */
export function serveCalls(handlers: Handlers): void {
  const all: Handlers = { load() {}, ...handlers }
  self.addEventListener('message', async ({ data }: MessageEvent<{ id: number; name: string; args: unknown[] }>) => {
    try {
      const result = await all[data.name]!(...data.args)
      if (result instanceof Moved)
        self.postMessage({ id: data.id, result: result.value }, { transfer: result.transfer })
      else self.postMessage({ id: data.id, result })
    } catch (error) {
      self.postMessage({ id: data.id, error: failureOf(error) })
    }
  })
}

/** An error as it crosses over to the page, which makes a `PlatformError` of it. */
export function failureOf(error: unknown): Failure {
  const { code, message } = error instanceof PlatformError ? error : { code: 'failed' as const, message: String(error) }
  return { code, message }
}

/**
 * Calls the functions that `worker` serves. Byte arrays among the arguments are copied once and then moved, ports and
 * canvases are moved.
 */
export function callsTo<H extends Handlers>(worker: Worker): Calls<H> {
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: unknown): void }>()
  let lastId = 0
  worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => {
    const call = waiting.get(data.id)
    waiting.delete(data.id)
    if (data.error) call?.reject(new PlatformError(data.error.code, data.error.message))
    else call?.resolve(data.result)
  })
  worker.addEventListener('error', (event) => {
    const error = new PlatformError('failed', `A worker stopped: ${event.message || 'its code could not be loaded'}`)
    for (const call of waiting.values()) call.reject(error)
    waiting.clear()
  })
  return callsThrough(
    (name, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        const own = args.map((arg) => (arg instanceof Uint8Array ? arg.slice() : arg))
        waiting.set(id, { resolve, reject })
        worker.postMessage(
          { id, name, args: own },
          own.flatMap((arg): Transferable[] => {
            if (arg instanceof Uint8Array) return [arg.buffer]
            return arg instanceof MessagePort || arg instanceof OffscreenCanvas ? [arg] : []
          }),
        )
      }),
  )
}

/**
 * The same for a worker that stays. It starts with the first call; if its code could not be loaded, that call fails and
 * the next one starts it anew.
 */
export function callsToLasting<H extends Handlers>(start: () => Worker): Calls<H> {
  let calls: Calls<H> | null = null
  const begin = () => {
    const worker = start()
    let loaded = false
    worker.addEventListener('message', () => (loaded = true), { once: true })
    worker.addEventListener('error', () => {
      // A worker that answered before lives on after an error, with all that it holds.
      if (loaded) return
      worker.terminate()
      calls = null
    })
    return callsTo<H>(worker)
  }
  return callsThrough((name, args) => {
    calls ??= begin()
    return calls[name]!(...(args as Parameters<H[string]>))
  })
}

/** An object whose methods all go to `call`. */
export const callsThrough = <T extends object>(call: (name: string, args: unknown[]) => unknown): T =>
  new Proxy({} as T, {
    // Whoever gets this object out of a promise looks for `then` first.
    get: (_, name) =>
      typeof name === 'string' && name !== 'then' ? (...args: unknown[]) => call(name, args) : undefined,
  })
