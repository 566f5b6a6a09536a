import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'
import { readSeconds } from '@server/jobs/clipSeconds'
import type { EstimateSeconds, Generate, GenerationError } from '@server/jobs/generator'
import type { FromWorker, ToWorker } from '@server/jobs/workerMessages'

interface Generator {
  generate: Generate
  estimateSeconds: EstimateSeconds
}

/** A long computation hears nothing until it is done: a thread beside it looks for the server. */
const watchServer = `
const { workerData: server } = require('node:worker_threads')
setInterval(() => process.ppid === server || process.kill(process.pid, 'SIGKILL'), 1000)`

/** Without the server there is nobody to work for. */
function endWithServer(): void {
  process.on('disconnect', () => process.exit())
  new Worker(watchServer, { eval: true, workerData: process.ppid }).unref()
}

/** The other side of the pool: one request at a time. */
export function serveGenerator(other: string): void {
  const send = (message: FromWorker) => process.connected && process.send!(message)
  endWithServer()
  // The server's own signals reach the whole group; it ends this process itself.
  process.on('SIGINT', () => {})
  const generator: Promise<Generator> = other
    ? import(pathToFileURL(resolve(other)).href)
    : import('@server/generator/generate')
  generator.catch(() => {}) // told to whoever asks for something
  let abort = new AbortController()

  const answer = async (message: Exclude<ToWorker, { kind: 'abort' }>): Promise<FromWorker> => {
    try {
      const onProgress = (share: number) => send({ kind: 'progress', share })
      if (message.kind !== 'measure') await generator
      onProgress(0) // the server counts the time from here
      if (message.kind === 'measure') return { kind: 'result', result: await readSeconds(message.file) }
      const { generate, estimateSeconds } = await generator
      if (message.kind === 'estimate') return { kind: 'result', result: await estimateSeconds(message.request) }
      return { kind: 'result', result: await generate({ ...message.request, signal: abort.signal, onProgress }) }
    } catch (error) {
      const text = error instanceof Error ? (error.stack ?? error.message) : String(error)
      // By its fields: another generator's module has a class of its own.
      const { status, errorCode, missing } = (error ?? {}) as Partial<GenerationError>
      return { kind: 'failure', message: text, status, errorCode, missing }
    }
  }
  process.on('message', async (message: ToWorker) => {
    if (message.kind === 'abort') return abort.abort()
    abort = new AbortController()
    send(await answer(message))
    // It may wait long for the next job, and the last one's pictures are large.
    globalThis.gc?.()
  })
}
