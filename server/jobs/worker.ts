import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'
import { readSeconds } from '@server/jobs/clipSeconds'
import { workGate } from '@server/jobs/gate'
import type { EstimateSeconds, Generate, GenerationError } from '@server/jobs/generator'
import { endOfTooLarge, type FromWorker, type ToWorker } from '@server/jobs/workerMessages'
import { bytesOfWorker } from '@server/settings'

interface Generator {
  generate: Generate
  estimateSeconds: EstimateSeconds
}

/** Nothing that is in order comes near it. Small files can be made to fill all memory once they are unpacked. */
const mostBytes = 1.5 * bytesOfWorker

/** A long computation hears nothing until it is done: a thread beside it looks for the server, and at the memory. */
const watchful = `
const { workerData: { server, mostBytes, tooLarge } } = require('node:worker_threads')
const end = (signal) => process.kill(process.pid, signal)
setInterval(() => process.ppid === server || end('SIGKILL'), 1000)
setInterval(() => process.memoryUsage.rss() > mostBytes && end(tooLarge), 200)`

/** Without the server there is nobody to work for. */
function endWithServer(): void {
  process.on('disconnect', () => process.exit())
  const workerData = { server: process.ppid, mostBytes, tooLarge: endOfTooLarge }
  new Worker(watchful, { eval: true, workerData }).unref()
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

  const answer = async (message: Exclude<ToWorker, { kind: 'abort' | 'gate' }>): Promise<FromWorker> => {
    try {
      const onProgress = (share: number) => send({ kind: 'progress', share })
      if (message.kind !== 'measure') await generator
      onProgress(0) // the server counts the time from here
      if (message.kind === 'measure') return { kind: 'result', result: await readSeconds(message.file) }
      const { generate, estimateSeconds } = await generator
      if (message.kind === 'estimate') return { kind: 'result', result: await estimateSeconds(message.request) }
      return {
        kind: 'result',
        result: await generate({ ...message.request, signal: abort.signal, gate: workGate, onProgress }),
      }
    } catch (error) {
      const text = error instanceof Error ? (error.stack ?? error.message) : String(error)
      // By its fields: another generator's module has a class of its own.
      const { status, errorCode, missing } = (error ?? {}) as Partial<GenerationError>
      return { kind: 'failure', message: text, status, errorCode, missing }
    }
  }
  process.on('message', async (message: ToWorker) => {
    if (message.kind === 'gate') return message.isOpen ? workGate.open() : workGate.close()
    if (message.kind === 'abort') {
      abort.abort()
      return workGate.open()
    }
    abort = new AbortController()
    workGate.open()
    send(await answer(message))
    // It may wait long for the next job, and the last one's pictures are large.
    globalThis.gc?.()
  })
}
