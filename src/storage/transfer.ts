import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { PlatformError } from '@/platform/errors'
import type { HttpRequest } from '@/platform/platform'

/** How long to wait before each further try. */
const pausesMs = [1000, 3000, 5000]
/** Answers that may be different a moment later. */
const passing = new Set([408, 429, 440, 460, 499, 500, 502, 503, 504, 520, 521, 522, 523, 524, 525, 527, 598, 599])
/** A transfer of any size may take its time, as long as something moves. */
const silentMs = 30_000

export interface Transferred {
  status: number
  headers: Headers
  body: Uint8Array
  /** How often it had to be tried again. */
  retries: number
}

/** An exchange with a host of files. What can pass by itself is tried again; every other answer is the caller's. */
export async function transfer(url: string, request: HttpRequest = {}): Promise<Transferred> {
  for (let retries = 0; ; retries++) {
    const last = retries === pausesMs.length
    let reason: string
    try {
      const reply = await exchange(url, request)
      if (last || !passing.has(reply.status)) return { ...reply, retries }
      reason = `status ${reply.status}`
    } catch (error) {
      if (last || request.signal?.aborted) throw error
      reason = String(error)
    }
    logWarning(`${request.method ?? 'GET'} ${url.split('?')[0]}: ${reason}, try ${retries + 2}`)
    await wait(pausesMs[retries]!)
  }
}

async function exchange(url: string, request: HttpRequest) {
  const silence = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const heard = () => {
    clearTimeout(timer)
    timer = setTimeout(() => silence.abort(), silentMs)
  }
  heard()
  try {
    return await platform().http(url, {
      ...request,
      signal: request.signal ? AbortSignal.any([request.signal, silence.signal]) : silence.signal,
      onProgress(share) {
        heard()
        request.onProgress?.(share)
      },
    })
  } catch (error) {
    if (!silence.signal.aborted) throw error
    throw new PlatformError('deadline-exceeded', 'The host stopped answering', { cause: error })
  } finally {
    clearTimeout(timer)
  }
}
