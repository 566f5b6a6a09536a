import { platform, service } from '@/app/environment'
import { InsufficientCreditsError, LoginRequiredException } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { signIn } from '@/app/session'
import { debugSettings, runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Doc } from '@/platform/cloud/documents'
import { PlatformError } from '@/platform/errors'
import { Notifier, type Stop, type Value } from '@/platform/notifier'

/** Where credits came from, in the order in which they are spent. */
const creditSources = ['gift', 'referral', 'consumable', 'subscription', 'adReward'] as const
export type CreditSource = (typeof creditSources)[number]

const fieldOf = (source: CreditSource) => `pro_${source}`
const whole = (value: unknown): number => (typeof value === 'number' ? Math.trunc(value) : 0)

/** The sum of all sources; null when no balance is known, which is not the same as 0. */
export function balanceOf(document: Doc | null): number | null {
  return document && creditSources.reduce((sum, source) => sum + whole(document.data[fieldOf(source)]), 0)
}

const lastKey = 'lastCredits'

/** Follows the credit document of whoever is signed in, also when that changes. */
class CreditDocument implements Value<Doc | null> {
  #document: Doc | null = null
  #listeners = 0
  #stop: Stop = () => {}
  readonly #changes = new Notifier<Doc | null>()

  get value() {
    return this.#document
  }

  listen(listener: (document: Doc | null) => void): Stop {
    const stop = this.#changes.listen(listener)
    if (++this.#listeners === 1) this.#stop = this.#follow()
    let stopped = false
    return () => {
      if (stopped) return
      stopped = true
      stop()
      if (--this.#listeners === 0) this.#stop()
    }
  }

  #follow(): Stop {
    const { auth, documents } = platform().cloud
    let stopWatch: Stop = () => {}
    let uid: string | undefined
    const watch = () => {
      if (auth.user.value?.uid === uid && uid !== undefined) return
      uid = auth.user.value?.uid
      stopWatch()
      stopWatch = () => {}
      // Until the backend answers, which it cannot do offline, the last known balance stands.
      const last = runtimeStore().readCachedTyped(lastKey, 'json') as (Doc & { uid: string }) | undefined
      this.#set(last && last.uid === uid ? { id: last.id, data: last.data } : null)
      if (uid) stopWatch = documents.watch(`userCredit/${uid}`, (document) => this.#receive(uid!, document), failed)
    }
    const failed = (error: PlatformError) =>
      logWarning(`quota snapshot ${error.code} for ${uid} (likely during sign-out/delete)`, error)
    const stopUser = auth.user.listen(watch)
    watch()
    return () => {
      stopUser()
      stopWatch()
    }
  }

  #receive(uid: string, document: Doc | null): void {
    this.#set(document)
    if (!document) return
    const stored = runtimeStore().writeStored(lastKey, { uid, ...document })
    stored.catch((error) => logWarning('The balance could not be kept for a start without a connection', error))
  }

  #set(document: Doc | null): void {
    this.#document = document
    this.#changes.notify(document)
  }
}

export const creditDocument = service(() => new CreditDocument())

const derived = <T>(read: (document: Doc | null) => T): Value<T> => ({
  get value() {
    return read(creditDocument().value)
  },
  listen: (listener) => creditDocument().listen((document) => listener(read(document))),
})

const balance = derived(balanceOf)
const referralCount = derived((document) => whole(document?.data.referralCount))
const freePhotos = derived((document) => whole(document?.data.freePhotos))
const hasRedeemed = derived((document) => document?.data.hasRedeemed === true)

export const watchCreditBalance = (): Value<number | null> => balance
export const watchReferralCount = (): Value<number> => referralCount
/** Avatars that a person may still make for nothing. */
export const watchFreePhotos = (): Value<number> => freePhotos
export const watchHasRedeemed = (): Value<boolean> => hasRedeemed

/** What the backend keeps of whoever is signed in. At a first start that may still be on its way, with the first credits. */
async function ownDocument(): Promise<Doc | null> {
  await signIn().ensure()
  const uid = platform().cloud.auth.user.value?.uid
  return uid ? platform().cloud.documents.get(`userCredit/${uid}`) : null
}

/** The own code that others redeem. */
export async function loadReferralCode(): Promise<string | null> {
  const code = (await ownDocument())?.data.referralCode
  return typeof code === 'string' ? code : null
}

export const freePhotosLeft = async (): Promise<number> => whole((await ownDocument())?.data.freePhotos)

/** The stored balance, of all sources or of one. Throws when it cannot be read: that is not the same as none. */
export async function creditTotal(only?: CreditSource): Promise<number> {
  const document = await ownDocument()
  return only ? whole(document?.data[fieldOf(only)]) : (balanceOf(document) ?? 0)
}

export async function hasEnoughCredits(cost: number): Promise<boolean> {
  return cost <= 0 || (await creditTotal()) >= cost
}

/** Only testers may. */
export async function setCreditBucket(source: CreditSource, value: number): Promise<void> {
  await platform().cloud.call('credits_set', { source, value })
}

/** Takes the backend's price of the kind from the sources in their order. Asked again for the same step, it takes nothing. */
export async function spendCredits(kind: JobKind, step: string): Promise<void> {
  const { auth, documents, call } = platform().cloud
  const uid = auth.user.value?.uid
  if (!uid) throw new LoginRequiredException()
  const amounts = async () => {
    const document = await documents.get(`userCredit/${uid}`)
    return creditSources.map((source) => whole(document?.data[fieldOf(source)]))
  }
  const before = await amounts()
  try {
    await call('credits_spend', { kind, step })
  } catch (error) {
    if (error instanceof PlatformError && error.code === 'resource-exhausted') throw new InsufficientCreditsError(kind)
    throw error
  }
  const after = await amounts()
  const changes = creditSources.map((source, index) => [source, after[index]! - before[index]!])
  await logCreditChanges(Object.fromEntries(changes), kind)
}

export const creditLogPath = 'debug/credit_log.txt'
const keptLogLines = 2000

/** Each write takes over what the one before has written. */
const logWrites = service(() => new FutureStreamer())

/** Writes the changes to the credit log while the debug console's logging is on. Newest lines first. */
export const logCreditChanges = (changes: Partial<Record<CreditSource, number>>, reason: string): Promise<void> =>
  logWrites().enqueue(() => writeCreditLog(changes, reason))

async function writeCreditLog(changes: Partial<Record<CreditSource, number>>, reason: string): Promise<void> {
  if (!(await debugSettings().readStoredValue('loggingEnabled', 'flag', false))) return
  const now = new Date()
  const two = (value: number) => String(value).padStart(2, '0')
  const time = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())} ${two(now.getHours())}:${two(now.getMinutes())}:${two(now.getSeconds())}`
  const lines = Object.entries(changes).filter(([, change]) => change !== 0)
  if (!lines.length) return
  const { files } = platform()
  const old = files.has(creditLogPath) ? new TextDecoder().decode(await files.read(creditLogPath)) : ''
  const text = lines.map(([source, change]) => `${time},${reason},${source},${change}\n`).join('')
  await files.write(creditLogPath, text + old.split('\n').slice(0, keptLogLines).join('\n'))
}
