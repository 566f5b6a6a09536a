import compatScript from '@litertjs/core/wasm/litert_wasm_compat_internal.js?url'
import compatBinary from '@litertjs/core/wasm/litert_wasm_compat_internal.wasm?url'
import script from '@litertjs/core/wasm/litert_wasm_internal.js?url'
import binary from '@litertjs/core/wasm/litert_wasm_internal.wasm?url'
import { bitmapOf } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { commands, queries } from '@/engine/vision/commands'
import { EngineLog } from '@/engine/vision/engineLog'
import type { Reply, Request } from '@/engine/vision/messages'
import { openVisionModels } from '@/engine/vision/models'
import { VisionSession } from '@/engine/vision/session'
import { PlatformError } from '@/platform/errors'

/** Long work stops this often to read its messages. */
const pauseMs = 30

const runtimeFiles: Record<string, string> = {
  'litert_wasm_compat_internal.js': compatScript,
  'litert_wasm_compat_internal.wasm': compatBinary,
  'litert_wasm_internal.js': script,
  'litert_wasm_internal.wasm': binary,
}

async function loadFile(name: string): Promise<Uint8Array> {
  const address = runtimeFiles[name]
  if (!address) return new Uint8Array(await (await sourceFile(`assets/models/${name}`)).arrayBuffer())
  const response = await fetch(address)
  if (!response.ok) throw new PlatformError('unavailable', `"${name}" cannot be loaded (${response.status})`)
  return new Uint8Array(await response.arrayBuffer())
}

interface Job {
  request: Request
  stopped: boolean
}

const session = new VisionSession(openVisionModels(loadFile, breathe))
const log = new EngineLog((path) => answer({ id: 0, result: null, written: [path] }))
const queue: Job[] = []
let running: Job | null = null
let pausedAt = 0

const tasks = new MessageChannel()
const waiting: (() => void)[] = []
tasks.port1.onmessage = () => waiting.shift()?.()
/** Lets the messages in that have arrived meanwhile; unlike a timer, without a delay. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    waiting.push(resolve)
    tasks.port2.postMessage(null)
  })

async function breathe(): Promise<void> {
  if (performance.now() - pausedAt > pauseMs) {
    await nextTask()
    pausedAt = performance.now()
  }
  if (running?.stopped) throw new PlatformError('cancelled', 'Stopped early')
}

self.onmessage = ({ data }: MessageEvent<Request>) => {
  if (data.kind === 'query') void answerQuery(data.id, data.text)
  else if (data.kind === 'command' && data.text === '17') {
    for (const job of running ? [running, ...queue] : queue) job.stopped = true
    answer({ id: data.id, result: '' })
  } else {
    queue.push({ request: data, stopped: false })
    if (!running) void runQueue()
  }
}

async function runQueue(): Promise<void> {
  for (running = queue.shift() ?? null; running; running = queue.shift() ?? null) {
    const { request } = running
    let result: unknown = request.kind === 'command' ? '-1' : null
    try {
      result = await run(request)
    } catch (error) {
      log.add(`${'text' in request ? request.text : request.kind}: ${messageOf(error)}`)
    }
    // What was written before a failure is there all the same.
    answer({ id: request.id, result, written: session.takeWritten() })
  }
}

async function run(request: Request): Promise<unknown> {
  switch (request.kind) {
    case 'start':
      log.path = request.logPath
      return log.add('Engine started')
    case 'command': {
      const [number, ...words] = request.text.split(' ')
      const command = commands[number!]
      if (!command) throw new PlatformError('unsupported', 'No such command')
      return command(session, words)
    }
    case 'push':
      session.buffers.set(request.name, request.bytes)
      return
    case 'pullBytes': {
      const bytes = session.buffers.get(request.name)
      return bytes?.length ? bytes : null
    }
    case 'pullImage': {
      const picture = session.images.get(request.name)
      return picture ? bitmapOf(picture) : null
    }
    case 'delete':
      session.buffers.delete(request.name)
      return
    case 'list':
      return [...session.buffers.keys()]
  }
}

async function answerQuery(id: number, text: string): Promise<void> {
  const [number, ...words] = text.split(' ')
  try {
    const query = queries[number!]
    if (!query) throw new PlatformError('unsupported', 'No such question')
    answer({ id, result: await query(session, words) })
  } catch (error) {
    answer({ id, result: `ERROR_QUERY ${messageOf(error)}` })
  }
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

function answer(reply: Reply): void {
  self.postMessage(reply, { transfer: reply.result instanceof ImageBitmap ? [reply.result] : [] })
}
