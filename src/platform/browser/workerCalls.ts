import { type ErrorCode, PlatformError } from '@/platform/errors'

// biome-ignore lint/suspicious/noExplicitAny: handlers take whatever their callers pass, checked by `Calls`
type Handlers = Record<string, (...args: any[]) => unknown>

interface Reply {
  id: number
  result?: unknown
  error?: { code: ErrorCode; message: string }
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
type Calls<H extends Handlers> = { [K in keyof H]: (...args: Parameters<H[K]>) => Promise<Answer<ReturnType<H[K]>>> }

/** In a worker: answers the calls of `callsTo`. */
export function serveCalls(handlers: Handlers): void {
  self.addEventListener('message', async ({ data }: MessageEvent<{ id: number; name: string; args: unknown[] }>) => {
    try {
      const result = await handlers[data.name]!(...data.args)
      if (result instanceof Moved)
        self.postMessage({ id: data.id, result: result.value }, { transfer: result.transfer })
      else self.postMessage({ id: data.id, result })
    } catch (error) {
      const { code, message } = error instanceof PlatformError ? error : { code: 'failed', message: String(error) }
      self.postMessage({ id: data.id, error: { code, message } })
    }
  })
}

/**
 * Calls the functions that `worker` serves. Byte arrays among the arguments are copied once and then moved, ports are
 * moved.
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
  return new Proxy({} as Calls<H>, {
    get:
      (_, name: string) =>
      (...args: unknown[]) =>
        new Promise((resolve, reject) => {
          const id = ++lastId
          const own = args.map((arg) => (arg instanceof Uint8Array ? arg.slice() : arg))
          waiting.set(id, { resolve, reject })
          worker.postMessage(
            { id, name, args: own },
            own.flatMap((arg): Transferable[] =>
              arg instanceof Uint8Array ? [arg.buffer] : arg instanceof MessagePort ? [arg] : [],
            ),
          )
        }),
  })
}
