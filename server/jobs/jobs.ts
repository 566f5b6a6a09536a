import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { freemem } from 'node:os'
import { extname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { randomId } from '@server/ids'
import { type BookNeeds, JobBook, type JobRow } from '@server/jobs/book'
import { Gate } from '@server/jobs/gate'
import { type EstimateSeconds, type Generate, GenerationError } from '@server/jobs/generator'
import type { JobPrice, PriceOfJob } from '@server/jobs/jobPrices'
import { inputPaths, type JobRequest, readJobRequest } from '@server/jobs/requests'
import { inTurns, mayBegin, type Waiting } from '@server/jobs/turns'
import { bytesOfWorker, type Settings } from '@server/settings'
import { timeOf, type WireMap, wireTime } from '@/platform/cloud/wire'

const tickMs = 1000
/** The app waits for the estimate; a late one is replaced by this. */
const estimateWithinMs = 3000
const usualSeconds = 20
/** A film whose length is not known yet may be endless: it counts among the long ones. */
const unknownFilmSeconds = 61
/** Long films take as long as they need, but a job that gets no further in this time never will. */
const stuckMs = 900_000
/** How long a job whose end cannot be stored waits before the next try. */
const storeAgainMs = 2000
/** After so long, a film gives its turn to somebody else who waits, and goes on later. */
const longestTurnMs = 60_000
/** The app's clock can be wrong by hours; only a difference this small is the time that the request took. */
const longestWayMs = 60_000

interface Running {
  uid: string
  seconds: number
  startMs: number
  takenMs: number
  share: number
  expectedEndMs: number
  abort: AbortController
  /** Only what works on films can stand still. */
  isFilm: boolean
  /** Closed while somebody else has the turn. */
  gate: Gate
  /** When its turn began. */
  turnMs: number
  stuck?: ReturnType<typeof setTimeout>
  /** Its result is there and only has to be stored: its worker is free. */
  isMade: boolean
  price: JobPrice
}

interface Needs extends BookNeeds {
  priceOf: PriceOfJob
  generate: Generate
  estimateSeconds: EstimateSeconds
  settings: Pick<
    Settings,
    'dataFolder' | 'contentFolder' | 'workers' | 'jobDelaySeconds' | 'estimateDelaySeconds' | 'forcedEnds'
  >
}

/**
 * Runs the jobs that the app adds as documents. A job is in the table from the commit that accepts it to the commit
 * that ends it, so a killed server finds it again; charge, result and refund each belong to one of these commits.
 */
export class Jobs {
  readonly #needs: Needs
  readonly #book: JobBook
  readonly #folder: string
  /** Where results were made and others can be made now: folders cost the disk more than files. */
  readonly #emptyFolders: string[] = []
  #waiting: Waiting[] = []
  /** When a job of each account was taken last, while any job waits. */
  readonly #takenMs = new Map<string, number>()
  readonly #running = new Map<string, Running>()
  /** The last estimate of each account that waits for some. */
  readonly #estimates = new Map<string, Promise<unknown>>()
  /** The jobs that are estimated; nobody looks on for one that was cancelled. */
  readonly #estimated = new Map<string, AbortController>()
  readonly #ticker: ReturnType<typeof setInterval>
  #closed = false

  constructor(needs: Needs) {
    this.#needs = needs
    this.#book = new JobBook(needs)
    this.#folder = join(needs.settings.dataFolder, 'jobs')
    // A generator that outlived its server for a moment may still write there.
    rmSync(this.#folder, { recursive: true, force: true, maxRetries: 5 })
    this.#ticker = setInterval(() => {
      try {
        this.#tick()
      } catch (error) {
        console.error('The progress of the jobs cannot be stored', error)
      }
    }, tickMs)
  }

  /** Part of the transaction that adds the document; gives the fields to store. */
  accept(uid: string, id: string, sent: WireMap): WireMap {
    const fields = this.#book.accept(uid, id, sent)
    this.#needs.database.afterCommit(() => this.#begin(id, uid))
    return fields
  }

  /** Takes up what an earlier process left. Whoever was interrupted twice may be what ends the server. */
  resume(): void {
    const { database, documents } = this.#needs
    for (const job of database.all<JobRow>('SELECT * FROM jobs ORDER BY received_ms')) {
      const interruptions = job.interruptions + (job.state === 'running' ? 1 : 0)
      database.transact(() => {
        database.run("UPDATE jobs SET state = 'waiting', interruptions = ? WHERE id = ?", interruptions, job.id)
        documents.patch(`jobs/${job.id}`, { status: 100, updatedAt: wireTime(Date.now()) })
      })
      if (interruptions >= 2) this.#book.fail(job.id, 500, 'interrupted')
      else this.#begin(job.id, job.uid)
    }
  }

  /** Part of the transaction that merges two accounts. */
  handOver(from: string, to: string): void {
    this.#book.handOver(from, to)
    for (const one of [...this.#waiting, ...this.#running.values()]) if (one.uid === from) one.uid = to
  }

  /** Ends a job that its person no longer wants, and gives back what it cost. One that has ended stays as it is. */
  cancel(uid: string, id: string): void {
    if (this.#book.row(id)?.uid !== uid) return
    this.#waiting = this.#waiting.filter((one) => one.id !== id)
    this.#book.fail(id, 499, 'cancelled')
    this.#estimated.get(id)?.abort()
    this.#running.get(id)?.abort.abort()
  }

  /** Part of the transaction that deletes an account. */
  cancelOf(uid: string): void {
    const { database } = this.#needs
    for (const { id } of database.all<JobRow>('SELECT * FROM jobs WHERE uid = ?', uid)) {
      this.#book.forget(id)
      database.afterCommit(() => this.#running.get(id)?.abort.abort())
    }
  }

  close(): void {
    this.#closed = true
    clearInterval(this.#ticker)
    // A stop that was asked for is no interruption.
    this.#needs.database.run("UPDATE jobs SET state = 'waiting' WHERE state = 'running'")
    for (const { abort } of this.#running.values()) abort.abort()
  }

  #begin(id: string, uid: string): void {
    this.#admit(id, uid).catch((error) => this.#failStored(id, error))
  }

  async #admit(id: string, uid: string): Promise<void> {
    const { settings, documents } = this.#needs
    const seconds = await this.#estimate(id, uid)
    await delay(settings.estimateDelaySeconds * 1000)
    const job = this.#closed ? undefined : this.#book.row(id)
    if (!job) return
    const startMs = startOf(job, documents.read(`jobs/${id}`)!)
    this.#waiting.push({ id, uid: job.uid, receivedMs: job.received_ms, startMs, seconds })
    documents.patch(`jobs/${id}`, {
      status: 100,
      updatedAt: wireTime(Date.now()),
      estimated_process_time: wholeSeconds(startMs, this.#expectedEndOf(id)),
    })
    this.#takeNext()
  }

  /** One estimate of an account at a time: whoever asks for many leaves turns to the others. */
  async #estimate(id: string, uid: string): Promise<number> {
    let isLate = false
    const isFilm = this.#isOnFilm(id)
    const usual = isFilm ? unknownFilmSeconds : usualSeconds
    const abort = new AbortController()
    this.#estimated.set(id, abort)
    const estimate = (this.#estimates.get(uid) ?? Promise.resolve()).then(() => {
      if (isLate) return usual
      const { route, parameters, extension } = readJobRequest(this.#needs.documents.read(`jobs/${id}`)!)
      const looker = { uid, signal: abort.signal }
      return this.#needs.estimateSeconds({ route, parameters, extension, inputs: this.#book.inputs(id) }, looker)
    })
    const done = estimate.then(
      () => {},
      () => {},
    )
    this.#estimates.set(uid, done)
    void done.then(() => {
      this.#estimated.delete(id)
      if (this.#estimates.get(uid) === done) this.#estimates.delete(uid)
    })
    try {
      const seconds = await Promise.race([estimate, delay(estimateWithinMs, usual, { ref: false })])
      return Number.isFinite(seconds) && seconds > 0 ? seconds : usual
    } catch {
      return isFilm ? usual : 1 // the job will say itself what is wrong with it
    } finally {
      isLate = true
    }
  }

  #isOnFilm(id: string): boolean {
    try {
      return worksOnFilm(readJobRequest(this.#needs.documents.read(`jobs/${id}`)!))
    } catch {
      return false // it will end at once
    }
  }

  #takeNext(): void {
    while (!this.#closed && this.#waiting.length) {
      const next = this.#next()
      if (!next) break
      this.#waiting = this.#waiting.filter((one) => one !== next)
      this.#takenMs.set(next.uid, Date.now())
      const begun = this.#running.get(next.id)
      if (begun) {
        begun.turnMs = Date.now()
        begun.gate.open()
      } else void this.#run(next)
    }
    if (!this.#waiting.length) this.#takenMs.clear()
  }

  /** The job whose turn it is, if there is room for it or a long film can make some. */
  #next(): Waiting | undefined {
    const { workers } = this.#needs.settings
    const working = this.#working()
    const line = inTurns(this.#waiting, this.#takenMs)
    const fits = (job: Waiting, others: Running[]) => mayBegin(job, others, workers)
    const free = line.find((job) => fits(job, working))
    if (free) return free
    const long = working.filter(({ isFilm, turnMs }) => isFilm && Date.now() - turnMs >= longestTurnMs)
    if (!long.length) return undefined
    // What stands still keeps its memory.
    const resting = [...this.#running.values()].filter(({ gate }) => !gate.isOpen).length
    const hasRoom = resting < workers && availableMemory() > bytesOfWorker
    for (const job of line) {
      if (!hasRoom && !this.#running.has(job.id)) continue
      const one = long.find((one) => one.uid !== job.uid && fits(job, without(working, one)))
      if (!one) continue
      this.#rest(one)
      return job
    }
    return undefined
  }

  #rest(one: Running): void {
    const [id] = [...this.#running].find(([, running]) => running === one)!
    one.gate.close()
    this.#takenMs.set(one.uid, Date.now())
    this.#waiting.push({ id, uid: one.uid, receivedMs: one.takenMs, startMs: one.startMs, seconds: one.seconds })
  }

  /** The jobs that each keep a worker busy. */
  #working(): Running[] {
    return [...this.#running.values()].filter(({ isMade, gate }) => !isMade && gate.isOpen)
  }

  async #run({ id, uid, seconds, startMs }: Waiting): Promise<void> {
    const { database, documents, settings } = this.#needs
    const document = documents.read(`jobs/${id}`)
    if (!document) return // its account was deleted
    const takenMs = Date.now()
    const expectedEndMs = takenMs + (seconds + settings.jobDelaySeconds) * 1000
    const abort = new AbortController()
    const running: Running = {
      ...{
        uid,
        seconds,
        startMs,
        takenMs,
        share: 0,
        expectedEndMs,
        abort,
        isMade: false,
        price: { price: 0, least: 0 },
      },
      ...{ isFilm: false, gate: new Gate(), turnMs: takenMs },
    }
    const outputFolder = this.#emptyFolders.pop() ?? join(this.#folder, randomId())
    this.#running.set(id, running)
    try {
      const request = readJobRequest(document)
      const inputs = this.#book.inputs(id)
      for (const name of Object.keys(inputPaths(document)))
        if (!inputs[name]) throw new GenerationError(404, 'missing_input', `Nothing was uploaded for "${name}"`)
      const price = await this.#needs.priceOf(request, inputs, { uid, signal: abort.signal })
      if (this.#closed || !this.#book.row(id)) return
      const refusal = database.transact(() => {
        const refused = this.#book.charge(id, request, price)
        if (refused) return refused
        database.run("UPDATE jobs SET state = 'running' WHERE id = ?", id)
        documents.patch(`jobs/${id}`, {
          status: 103,
          updatedAt: wireTime(takenMs),
          estimated_process_time: wholeSeconds(startMs, expectedEndMs),
        })
        return null
      })
      if (refusal) return this.#book.fail(id, 402, refusal)
      if (settings.jobDelaySeconds) await delay(settings.jobDelaySeconds * 1000, undefined, { signal: abort.signal })
      const forced = settings.forcedEnds[request.route]
      if (forced) return this.#book.fail(id, forced.status, forced.errorCode)
      mkdirSync(outputFolder, { recursive: true })
      running.isFilm = worksOnFilm(request)
      running.price = price
      await this.#generate(id, request, inputs, running, outputFolder)
    } catch (error) {
      await this.#failStored(id, error)
    } finally {
      this.#running.delete(id)
      this.#waiting = this.#waiting.filter((one) => one.id !== id)
      this.#takeNext()
      await this.#clear(outputFolder, running).catch((error) =>
        console.error(`What job ${id} left could not be deleted`, error),
      )
    }
  }

  /** Nearly always the result has moved on, and nothing else is there. Whoever failed may still write there. */
  async #clear(folder: string, { isMade }: Running): Promise<void> {
    if (isMade && !readdirSync(folder).length) this.#emptyFolders.push(folder)
    else await rm(folder, { recursive: true, force: true })
  }

  async #generate(
    id: string,
    request: JobRequest,
    inputs: Record<string, string>,
    running: Running,
    outputFolder: string,
  ): Promise<void> {
    const { generate, settings, files } = this.#needs
    running.stuck = setTimeout(
      () => running.abort.abort(new GenerationError(504, 'timeout', 'This took too long')),
      stuckMs,
    )
    try {
      const { file, ...notes } = await generate({
        route: request.route,
        parameters: request.parameters,
        extension: request.extension,
        inputs,
        outputFolder,
        assetsFolder: settings.contentFolder,
        signal: running.abort.signal,
        gate: running.gate,
        onProgress: (share) => {
          if (share > running.share) running.stuck?.refresh()
          running.share = share
        },
      })
      running.abort.signal.throwIfAborted()
      running.isMade = true
      this.#takeNext()
      const name = `out${extname(file) || `.${request.extension}`}`
      const bytes = await files.adopt(file)
      this.#book.finish(id, request, bytes, name, notes, running.price)
    } finally {
      clearTimeout(running.stuck)
    }
  }

  /** A full disk takes no end: the job would hang with its credits taken, so it is tried until there is room. */
  async #failStored(id: string, cause: unknown): Promise<void> {
    for (;;) {
      try {
        return this.#failWith(id, cause)
      } catch (error) {
        console.error(`The end of job ${id} cannot be stored yet`, error)
        await delay(storeAgainMs, undefined, { ref: false })
      }
    }
  }

  #failWith(id: string, error: unknown): void {
    const reason = this.#running.get(id)?.abort.signal.reason ?? error
    if (this.#closed || !this.#book.row(id)) return // it waits for the next start, or nobody waits for it
    const known = reason instanceof GenerationError ? reason : null
    if (!known) console.error(`Job ${id} failed`, error)
    this.#book.fail(id, known?.status ?? 500, known?.errorCode ?? 'internal', known?.missing)
  }

  /** The app computes progress whenever the document changes, so a running job's changes every second. */
  #tick(): void {
    if (!this.#running.size) return
    const { database, documents } = this.#needs
    const nowMs = Date.now()
    for (const one of this.#running.values()) {
      // Whatever was thought of it: what takes long is long.
      one.seconds = Math.max(one.seconds, (nowMs - one.takenMs) / 1000)
      if (!one.gate.isOpen) one.stuck?.refresh()
    }
    this.#takeNext()
    database.transact(() => {
      for (const [id, running] of this.#running) {
        if (this.#book.row(id)?.state !== 'running') continue
        const fields: WireMap = { updatedAt: wireTime(nowMs) }
        if (correctEstimate(running, nowMs))
          fields.estimated_process_time = wholeSeconds(running.startMs, running.expectedEndMs)
        documents.patch(`jobs/${id}`, fields)
      }
    })
  }

  /** When a waiting job will end, if all the others take the time that was estimated for them. */
  #expectedEndOf(id: string): number {
    const nowMs = Date.now()
    const { workers } = this.#needs.settings
    const accounts = new Set([...this.#waiting, ...this.#running.values()].map(({ uid }) => uid))
    const free = Array.from({ length: accounts.size > 1 ? workers : Math.max(1, workers - 1) }, () => nowMs)
    const { uid } = this.#waiting.find((one) => one.id === id)!
    this.#working().forEach((one, index) => {
      const turnEndMs = one.isFilm && one.uid !== uid ? one.turnMs + longestTurnMs : Number.POSITIVE_INFINITY
      free[index] = Math.max(nowMs, Math.min(one.expectedEndMs, turnEndMs))
    })
    for (const one of inTurns(this.#waiting, this.#takenMs)) {
      const first = free.indexOf(Math.min(...free))
      const wholeMs = (one.seconds + this.#needs.settings.jobDelaySeconds) * 1000
      if (one.id === id) return free[first]! + wholeMs
      free[first] = free[first]! + (one.uid === uid ? wholeMs : Math.min(wholeMs, longestTurnMs))
    }
    return nowMs
  }
}

const worksOnFilm = ({ makings }: JobRequest): boolean => makings.some(({ clips }) => clips.length > 0)

const without = (all: readonly Running[], one: Running): Running[] => all.filter((other) => other !== one)

/** What this machine, or the part of it that is ours, can still give. */
const availableMemory = (): number => process.availableMemory?.() ?? freemem()

/** When the app created the job, which may have been on its way a while. */
function startOf({ received_ms: receivedMs }: JobRow, { createdAt }: WireMap): number {
  const wayMs = receivedMs - (timeOf(createdAt) ?? receivedMs)
  return receivedMs - (wayMs > 0 && wayMs < longestWayMs ? wayMs : 0)
}

/** The app counts from the start of the job. */
const wholeSeconds = (startMs: number, endMs: number): number => Math.max(1, Math.round((endMs - startMs) / 1000))

/** A job that goes clearly faster or slower than thought gets a new end. */
function correctEstimate(running: Running, nowMs: number): boolean {
  if (running.share < 0.1) return false
  const expected = running.takenMs + (nowMs - running.takenMs) / running.share
  const whole = running.expectedEndMs - running.takenMs
  if (Math.abs(expected - running.expectedEndMs) < Math.max(2000, whole * 0.25)) return false
  running.expectedEndMs = expected
  return true
}
