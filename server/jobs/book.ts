import type { Database } from '@server/database'
import type { Documents } from '@server/documents/documents'
import type { SignedAddresses } from '@server/files/addresses'
import { contentTypeOf } from '@server/files/contentTypes'
import type { FileStore } from '@server/files/fileStore'
import { userPath } from '@server/files/paths'
import { blobPath } from '@server/functions/storageFunctions'
import type { Payment, Wallet } from '@server/functions/wallet'
import type { GenerationResult } from '@server/jobs/generator'
import type { JobPrice } from '@server/jobs/jobPrices'
import { inputPaths, type JobRequest } from '@server/jobs/requests'
import { timeOf, type WireMap, wireTime } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'

const keptResultMs = 30 * 86_400_000
/** Of one account, waiting and running. */
const mostOpen = 50
/** What the app asks for takes a few kilobytes. */
const longestRequest = 65_536

export interface JobRow {
  id: string
  uid: string
  state: 'waiting' | 'running'
  received_ms: number
  interruptions: number
  charged: string | null
}

export interface BookNeeds {
  database: Database
  documents: Documents
  files: FileStore
  addresses: SignedAddresses
  wallet: Wallet
  notify(uid: string, notice: { title: string; body: string; jobId: string }): void
}

/** What is stored of open jobs: their inputs, what was paid for them and how they end. */
export class JobBook {
  readonly #needs: BookNeeds

  constructor(needs: BookNeeds) {
    this.#needs = needs
  }

  /** Part of the transaction that adds the document; gives the fields to store. */
  accept(uid: string, id: string, sent: WireMap): WireMap {
    const { database, files } = this.#needs
    files.requireRoom(uid, 0, 0)
    const text = JSON.stringify(sent)
    // Fields of these names end whatever takes their map for a text or a number.
    if (text.length > longestRequest || /"(toString|valueOf)":/.test(text))
      throw new PlatformError('invalid-argument', 'This request is too long or malformed')
    const { open } = database.get<{ open: number }>('SELECT count(*) AS open FROM jobs WHERE uid = ?', uid)!
    if (open >= mostOpen)
      throw new PlatformError('resource-exhausted', 'So many jobs of this account are open already: wait for some')
    const receivedMs = Date.now()
    const fields = {
      status: 0,
      createdAt: timeOf(sent.createdAt) === null ? wireTime(receivedMs) : sent.createdAt!,
      metadata_in: sent.metadata_in!,
    }
    database.run("INSERT INTO jobs (id, uid, state, received_ms) VALUES (?, ?, 'waiting', ?)", id, uid, receivedMs)
    // The bytes that lie there now are the input: the next job uploads to the same names.
    for (const [name, path] of Object.entries(inputPaths(fields))) {
      const file = files.get(safeKey(uid, path))
      if (file) database.run('INSERT INTO job_inputs (job, name, blob) VALUES (?, ?, ?)', id, name, file.blob)
    }
    return fields
  }

  /** Stores the result, and asks for no more than is still owed. */
  finish(
    id: string,
    request: JobRequest,
    bytes: { blob: string; size: number },
    name: string,
    { standIn, missing = [], drawing, cropped }: Omit<GenerationResult, 'file'>,
    price: JobPrice,
  ): void {
    const { database, documents, files, addresses, notify, wallet } = this.#needs
    database.transact(() => {
      const job = this.row(id)
      if (!job) return files.release(bytes.blob) // the account was deleted meanwhile
      const type = contentTypeOf(name)
      const path = `results/${id}/${name}`
      files.put(blobPath(job.uid, path), bytes, { type, expiresMs: Date.now() + keptResultMs })
      for (const copy of request.copies) files.put(blobPath(job.uid, copy), bytes, { type })
      documents.patch(`jobs/${id}`, {
        status: 200,
        updatedAt: wireTime(Date.now()),
        metadata_out: {
          download_url: addresses.make('get', job.uid, path, keptResultMs / 1000),
          ...(standIn || missing.length || drawing || cropped ? { stand_in: true } : {}),
          ...(missing.length ? { missing: [...missing] } : {}),
          ...(drawing ? { drawing: true } : {}),
          ...(cropped ? { cropped: true } : {}),
        },
      })
      // Another job that ran meanwhile can have paid for the same.
      const payment = job.charged && (JSON.parse(job.charged) as Payment)
      if (payment && price.once) wallet.giveBackMore(payment, this.#stillOwed(job.uid, price).price)
      for (const { receipt, price: spent } of price.once ?? [])
        documents.write(receiptPath(job.uid, receipt), { spent })
      this.forget(id)
      if (request.notice) notify(job.uid, { ...request.notice, jobId: id })
    })
  }

  /** Ends the job without a result and gives back what it cost. */
  fail(id: string, status: number, errorCode: string, missing: readonly string[] = []): void {
    const { database, documents, wallet } = this.#needs
    database.transact(() => {
      const job = this.row(id)
      if (!job) return
      const payment = job.charged && (JSON.parse(job.charged) as Payment)
      // Jobs of an earlier version name no payer.
      if (payment) wallet.giveBack({ ...payment, payer: payment.payer ?? job.uid })
      documents.patch(`jobs/${id}`, {
        status,
        updatedAt: wireTime(Date.now()),
        error_code: errorCode,
        ...(missing.length ? { metadata_out: { missing: [...missing] } } : {}),
      })
      this.forget(id)
    })
  }

  /** Takes the price once for each job, however often it is taken. Answers why not. */
  charge(id: string, { readPrice, mayBeFree }: JobRequest, whole: JobPrice): string | null {
    const { database, wallet } = this.#needs
    const job = this.row(id)
    if (!job || job.charged !== null) return null
    const { price, least } = this.#stillOwed(job.uid, whole)
    // The button of a free photo may name its price or none.
    const isFree = mayBeFree && wallet.hasFreePhoto(job.uid)
    // Nobody pays more than they agreed to.
    if (!isFree && readPrice < least) return 'price_changed'
    const payment = wallet.take(job.uid, isFree ? price : Math.min(price, readPrice), isFree)
    if (!payment) return 'insufficient_credits'
    database.run('UPDATE jobs SET charged = ? WHERE id = ?', JSON.stringify(payment), id)
    return null
  }

  /** A price without the parts that the account has a receipt for. */
  #stillOwed(uid: string, { price, least, once = [] }: JobPrice): Pick<JobPrice, 'price' | 'least'> {
    const before = once.filter(({ receipt }) => this.#needs.documents.read(receiptPath(uid, receipt)))
    const paid = before.reduce((sum, one) => sum + one.price, 0)
    return { price: price - paid, least: least - paid }
  }

  /** Takes an ended job out of the table. */
  forget(id: string): void {
    const { database, files } = this.#needs
    const inputs = database.all<{ blob: string }>('SELECT blob FROM job_inputs WHERE job = ?', id)
    database.run('DELETE FROM job_inputs WHERE job = ?', id)
    database.run('DELETE FROM jobs WHERE id = ?', id)
    files.release(...inputs.map(({ blob }) => blob))
  }

  /** Where the files lie that the job was given. */
  inputs(id: string): Record<string, string> {
    const { database, files } = this.#needs
    const rows = database.all<{ name: string; blob: string }>('SELECT name, blob FROM job_inputs WHERE job = ?', id)
    return Object.fromEntries(rows.map(({ name, blob }) => [name, files.diskPath(blob)]))
  }

  /** One that has not ended yet. */
  row(id: string): JobRow | undefined {
    return this.#needs.database.get<JobRow>('SELECT * FROM jobs WHERE id = ?', id)
  }

  /** Part of the transaction that merges two accounts. */
  handOver(from: string, to: string): void {
    const { database, documents } = this.#needs
    database.run('UPDATE jobs SET uid = ? WHERE uid = ?', to, from)
    for (const { path } of database.all<{ path: string }>(
      "SELECT path FROM documents WHERE collection = 'jobs' AND owner = ?",
      from,
    )) {
      const { metadata_in } = documents.read(path)!
      documents.patch(path, { metadata_in: { ...(metadata_in as WireMap), user_id: to } })
    }
  }
}

const receiptPath = (uid: string, receipt: string): string => `userCredit/${uid}/receipts/${receipt}`

/** A path that is none of the user's reads as a missing file. */
function safeKey(uid: string, path: unknown): string {
  try {
    return blobPath(uid, userPath(path))
  } catch {
    return ''
  }
}
