import { maskSecrets } from '@/app/logging/secrets'
import { ValueNotifier } from '@/platform/notifier'

export type LogLevel = 'debug' | 'info' | 'warning' | 'error' | 'fatal'

/** What a log file needs of the storage. */
export interface LogStorage {
  has(path: string): boolean
  read(path: string): Promise<Uint8Array>
  write(path: string, data: string): Promise<void>
}

export const logFilePath = 'debug/log.txt'
const keptLines = 9999
/** Lines are collected for this long, so that a burst rewrites the file once. */
const writeDelayMs = 1000

const tags: Record<LogLevel, string> = { debug: '<D>', info: '<I>', warning: '<W>', error: '<E>', fatal: '<E>' }

/**
 * The app's log. Lines wait in memory until the storage is open; the file then holds the newest entry first, with a
 * header where a new day or a new run begins.
 */
export class LogBook {
  readonly warnings = new ValueNotifier(0)
  readonly errors = new ValueNotifier(0)
  /** Receives the message of every entry below an error. */
  infoSink: (message: string) => void = () => {}
  errorSink: (message: string, error: unknown, fatal: boolean) => void = () => {}

  #storage: LogStorage | null = null
  /** Not yet in the file, oldest first; the file has the newest first. */
  #blocks: string[] = []
  #lastHeader = ''
  #lastLine = ''
  #timer: ReturnType<typeof setTimeout> | undefined
  #writing: Promise<void> = Promise.resolve()

  write(level: LogLevel, source: string, text: string, error?: unknown): void {
    const message = maskSecrets(text)
    const severe = level === 'error' || level === 'fatal'
    if (level === 'warning') this.warnings.value++
    if (severe) this.errors.value++
    if (severe) this.errorSink(message, error, level === 'fatal')
    else this.infoSink(message)
    if (import.meta.env?.DEV || severe) print(level, `[${source}] ${message}`, error)

    const at = new Date()
    const line = formatLine(level, at, source, message, error)
    if (line === this.#lastLine) return // an immediate repeat says nothing new
    this.#lastLine = line
    const day = dayBanner(at)
    const block = day === this.#lastHeader ? line : day + line
    this.#lastHeader = day
    this.#blocks.push(block)
    this.#schedule()
  }

  /** From now on the file is written. What came before stands in it in its order, as one block. */
  open(storage: LogStorage): void {
    this.#storage = storage
    if (this.#blocks.length) this.#blocks = [this.#blocks.join('')]
    this.#schedule()
  }

  /** Writes what waits. Also called when the page is about to go. */
  flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#writing = this.#writing.then(() => this.#append()).catch(() => {}) // the log cannot log about itself
    return this.#writing
  }

  /** Empties the file and counts anew. */
  async clear(): Promise<void> {
    const cleared = this.flush().then(() => this.#storage?.write(logFilePath, ''))
    this.#writing = cleared.catch(() => {})
    await cleared
    this.warnings.value = 0
    this.errors.value = 0
  }

  async #append(): Promise<void> {
    const storage = this.#storage
    if (!storage || !this.#blocks.length) return
    const blocks = this.#blocks
    this.#blocks = []
    const old = storage.has(logFilePath)
      ? await storage.read(logFilePath).then(
          (bytes) => new TextDecoder().decode(bytes).split('\n'),
          () => [],
        )
      : []
    const fresh = blocks.toReversed().join('')
    await storage.write(logFilePath, fresh + old.slice(0, keptLines).join('\n')).catch((error) => {
      this.#blocks = [...blocks, ...this.#blocks].slice(-keptLines)
      throw error
    })
  }

  #schedule(): void {
    if (this.#storage) this.#timer ??= setTimeout(() => this.flush(), writeDelayMs)
  }
}

export function dayBanner(date: Date): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const rule = '━'.repeat(20)
  return `${rule} ${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())} ${rule}\n`
}

export function formatLine(level: LogLevel, at: Date, source: string, message: string, error?: unknown): string {
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map((part) => String(part).padStart(2, '0')).join(':')
  let text = `${tags[level]} (${time}) [${source}] ${message}\n`
  if (error === undefined || error === null) return text
  for (const line of maskSecrets(String(error)).split('\n')) text += line ? ` <E> ${line}\n` : '\n'
  const frames = (error instanceof Error && error.stack ? error.stack.split('\n').slice(1) : []).filter((one) =>
    one.trim(),
  )
  if ((level === 'error' || level === 'fatal') && frames.length)
    text += ` <STACK_START>\n${frames.map((frame) => ` <ST> ${frame}\n`).join('')} <STACK_END>\n`
  return text
}

function print(level: LogLevel, text: string, error: unknown): void {
  const method = {
    debug: console.debug,
    info: console.info,
    warning: console.warn,
    error: console.error,
    fatal: console.error,
  }[level]
  if (error === undefined) method(text)
  else method(text, error)
}

/** One log for the whole process: it must take entries before anything else exists. */
export const logBook = new LogBook()

/** The four ways to log, under the name of a source file. The build puts this name in for every module that logs. */
export function logFor(source: string) {
  return {
    logDebug: (message: string) => logBook.write('debug', source, message),
    logInfo: (message: string) => logBook.write('info', source, message),
    logWarning: (message: string, error?: unknown) => logBook.write('warning', source, message, error),
    logError: (message: string, error?: unknown) => logBook.write('error', source, message, error),
  }
}

export const { logDebug, logInfo, logWarning, logError } = logFor('app')
