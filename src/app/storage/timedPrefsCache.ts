/*
 * Stores small typed values under a namespace, either in the device's preferences or as fields of
 * a document that belongs to the signed-in account, with a memory map in front. An awaited read
 * takes a fresh copy from memory or else asks the backend, checks the value against the requested
 * kind and remembers it. A write goes to the backend first, then to memory, and then tells
 * listeners which key changed. The exported stores differ in namespace, backend and lifetime.
 */
import { platform, service } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import type { DataValue, FieldChange } from '@/platform/cloud/documents'
import { Notifier, type Value } from '@/platform/notifier'
import type { Preference } from '@/platform/preferences'

/**
 * Ties each kind's name to its type. The compiler cannot check stored data, so `as` tests it at
 * run time and needs an entry for every kind added here.
 */
interface Kinds {
  text: string
  flag: boolean
  integer: number
  real: number
  time: Date
  texts: string[]
  json: Record<string, unknown>
}
export type StoredKind = keyof Kinds
export type Stored = Kinds[StoredKind]

/** Where a store keeps its values: on this device, or in a document of the signed-in person. */
export type StorageBackendType = 'sharedPreferences' | 'firestore'

const writtenValueLivesMs = 5000

/**
 * A named store of small values. What was read or written is answered from memory for a while. A read never fails: it
 * answers the default and leaves a warning.
 */
export class TimedPrefsCache {
  readonly #memory = new Map<string, { value: unknown; expires: number }>()
  /**
   * Carries the key that changed, or null when the whole store was cleared.
   */
  readonly #changes = new Notifier<string | null>()

  constructor(
    readonly namespace: string,
    readonly backendType: StorageBackendType = 'sharedPreferences',
    readonly timeToLiveMs = 3_600_000,
  ) {}

  isFreshInMemory(key: string): boolean {
    const kept = this.#memory.get(key)
    return kept !== undefined && Date.now() < kept.expires
  }

  /** Drops the copy in memory; what is stored stays. */
  forgetCached(key: string): void {
    this.#memory.delete(key)
  }

  /** Drops every copy in memory. */
  forgetAll(): void {
    this.#memory.clear()
  }

  /** The value in memory, or, for values of this device, the stored one: those answer at once. */
  readCachedTyped<K extends StoredKind>(key: string, kind: K): Kinds[K] | undefined {
    const kept = this.#memory.get(key)
    const value = kept ? as(kind, kept.value) : undefined
    // Age does not matter here: a stale copy is still answered. A document cannot be asked without
    // waiting, so its store has nothing beyond memory.
    if (value !== undefined || this.backendType === 'firestore') return value
    return this.#fromDevice(key, kind)
  }

  /** The same for what another tab may have changed meanwhile: whoever adds to it must not write over that. */
  readShared<K extends StoredKind>(key: string, kind: K): Kinds[K] | undefined {
    // For a document store nothing is left to answer after this, so the result is undefined.
    this.forgetCached(key)
    return this.readCachedTyped(key, kind)
  }

  async readStoredValue<K extends StoredKind>(key: string, kind: K): Promise<Kinds[K] | undefined>
  async readStoredValue<K extends StoredKind>(key: string, kind: K, fallback: Kinds[K]): Promise<Kinds[K]>
  async readStoredValue<K extends StoredKind>(
    key: string,
    kind: K,
    fallback?: Kinds[K],
  ): Promise<Kinds[K] | undefined> {
    if (this.isFreshInMemory(key)) {
      const value = as(kind, this.#memory.get(key)?.value)
      // A fresh entry can hold undefined or a value of another kind; then storage is asked after
      // all.
      if (value !== undefined) return value
    } else {
      // Dropped before the backend is asked, so that after a failure `readCachedTyped` does not
      // find the stale copy.
      this.forgetCached(key)
    }
    try {
      const value = this.backendType === 'firestore' ? await this.#fromDocument(key, kind) : this.#fromDevice(key, kind)
      // The found value is remembered, not the fallback: the next caller may bring another one.
      this.putCached(key, value)
      return value ?? fallback
    } catch (error) {
      logWarning(`Failed to get ${kind} ${key} from storage`, error)
      logAnalyticsEvent('db_read_fail', { key, type: kind, reason: error instanceof Error ? error.name : typeof error })
      return fallback
    }
  }

  putCached(key: string, value: unknown, afterWrite = false): void {
    // With a lifetime of 0 a value that was read is stale at once, while one just written lives
    // 5000 ms; with the default hour both live 3,600,000 ms.
    const lives = afterWrite ? Math.max(this.timeToLiveMs, writtenValueLivesMs) : this.timeToLiveMs
    this.#memory.set(key, { value, expires: Date.now() + lives })
  }

  async writeStored(key: string, value: Stored): Promise<void> {
    if (this.backendType === 'firestore') {
      const document = this.#document()
      if (!document) {
        logWarning(`FirestoreStorageBackend=> Dropped write to ${this.namespace}.${key} — no authenticated user`)
        // Leaves before memory and listeners are touched, so a later read does not show the
        // dropped value.
        return
      }
      // Merges, so the other fields stay. A rejection reaches the caller before memory or
      // listeners learn of the value.
      await platform().cloud.documents.set(document, { [key]: value as DataValue }, true)
    } else {
      platform().preferences.set(this.#deviceKey(key), toPreference(value))
    }
    // Memory keeps the very object that was passed, so callers must not change an array or a
    // record after writing it.
    this.putCached(key, value, true)
    this.#changes.notify(key)
  }

  async remove(key: string): Promise<void> {
    if (this.backendType === 'firestore') {
      const document = this.#document()
      // Without an account no document is touched, yet the copy in memory goes and listeners are
      // called.
      if (document) await platform().cloud.documents.set(document, { [key]: { change: 'remove' } }, true)
    } else {
      platform().preferences.remove(this.#deviceKey(key))
    }
    this.forgetCached(key)
    this.#changes.notify(key)
  }

  async listKeys(): Promise<string[]> {
    if (this.backendType === 'firestore') return Object.keys((await this.#data()) ?? {})
    // Gives 'runtime_' for the namespace 'runtime'. No namespace may begin with another one and an
    // underscore, or the shorter would list and clear keys of the longer.
    const start = this.#deviceKey('')
    const keys = platform().preferences.keys()
    return keys.filter((key) => key.startsWith(start)).map((key) => key.slice(start.length))
  }

  async clear(): Promise<void> {
    const keys = await this.listKeys()
    if (this.backendType === 'firestore') {
      const removal: FieldChange = { change: 'remove' }
      const document = this.#document()
      if (document && keys.length)
        await platform().cloud.documents.set(document, Object.fromEntries(keys.map((key) => [key, removal])), true)
    } else {
      for (const key of keys) platform().preferences.remove(this.#deviceKey(key))
    }
    this.#memory.clear()
    this.#changes.notify(null)
  }

  async incrementStoredCounter(key: string): Promise<void> {
    await this.writeStored(key, (await this.readStoredValue(key, 'integer', 0)) + 1)
  }

  /** One value as something to listen to, for settings that the interface follows. */
  watch<K extends StoredKind>(key: string, kind: K, fallback: Kinds[K]): Value<Kinds[K]> {
    // Read anew each time, so there is no second copy to go stale. In a document store this sees
    // memory alone: the fallback answers until a read or write has filled it, and a read does not
    // call listeners.
    const read = () => this.readCachedTyped(key, kind) ?? fallback
    return {
      get value() {
        return read()
      },
      // Null means that the store was cleared, which concerns each watched key. Writing the same
      // value again is told as well.
      listen: (listener) =>
        this.#changes.listen((changed) => (changed === key || changed === null) && listener(read())),
    }
  }

  #deviceKey(key: string): string {
    return `${this.namespace}_${key}`
  }

  #fromDevice<K extends StoredKind>(key: string, kind: K): Kinds[K] | undefined {
    const stored = platform().preferences.get(this.#deviceKey(key))
    if (stored === undefined) return undefined
    if (kind === 'json') return parseJson(key, stored) as Kinds[K] | undefined
    if (kind === 'time') return toTime(stored) as Kinds[K] | undefined
    const value = as(kind, stored)
    if (value === undefined)
      logWarning(
        `SharedPrefsStorageBackend._getValue: Type casting failed for key "${this.#deviceKey(key)}" to type ${kind}: it holds a ${typeof stored}`,
      )
    return value
  }

  #document(): string | null {
    const user = platform().cloud.auth.user.value
    return user && `${this.namespace}/${user.uid}`
  }

  async #data(): Promise<{ [field: string]: DataValue } | undefined> {
    const document = this.#document()
    return document ? (await platform().cloud.documents.get(document))?.data : undefined
  }

  async #fromDocument<K extends StoredKind>(key: string, kind: K): Promise<Kinds[K] | undefined> {
    const value = (await this.#data())?.[key]
    if (value === undefined || value === null) return undefined
    // Documents may hold fractions: 3.7 becomes 3 here, while `as` would refuse it.
    if (kind === 'integer' && typeof value === 'number') return Math.trunc(value) as Kinds[K]
    if (kind === 'texts' && Array.isArray(value)) return value.map(String) as Kinds[K]
    if (kind === 'time') return toTime(value) as Kinds[K] | undefined
    return as(kind, value)
  }
}

/**
 * Checks without converting: 3 fits 'integer' and 'real', 1.5 fits 'real' but not 'integer'. For
 * 'texts' the entries themselves are not looked at.
 */
function as<K extends StoredKind>(kind: K, value: unknown): Kinds[K] | undefined {
  const fits = {
    text: typeof value === 'string',
    flag: typeof value === 'boolean',
    integer: Number.isInteger(value),
    real: typeof value === 'number',
    time: value instanceof Date,
    texts: Array.isArray(value),
    json: isJsonObject(value) && !(value instanceof Date),
  }[kind]
  return fits ? (value as Kinds[K]) : undefined
}

function toPreference(value: Stored): Preference {
  // Dates come first because they are objects too and would otherwise end up as JSON text, not as
  // milliseconds.
  if (value instanceof Date) return Math.floor(value.getTime())
  return typeof value === 'object' && !Array.isArray(value) ? JSON.stringify(value) : value
}

function toTime(value: unknown): Date | undefined {
  const time = value instanceof Date ? value : new Date(value as number | string)
  // An unreadable time, such as the text 'many', counts as unset instead of giving an invalid
  // Date.
  return Number.isNaN(time.getTime()) ? undefined : time
}

function parseJson(key: string, stored: Preference): Record<string, unknown> | undefined {
  try {
    return as('json', JSON.parse(String(stored)))
  } catch (error) {
    logError(`Failed to parse JSON from ${key}`, error)
    return undefined
  }
}

const store = (name: string, backend?: StorageBackendType, timeToLiveMs?: number) =>
  service(() => new TimedPrefsCache(name, backend, timeToLiveMs))

/** Values of the running app: run count, versions, pending jobs. */
export const runtimeStore = store('runtime')
/** The person's settings: language, appearance, onboarding. */
export const userPreferences = store('userPreferences')
export const projectStore = store('project')
/** One-time flags by name. */
export const rawFlags = store('rawFlags')
/** Which copies of remote files are fresh. */
export const syncCache = store('sync_cache')
export const notificationStore = store('notifications')
/**
 * Remote config keeps its overrides here as one json value.
 */
export const debugSettings = store('debugSettings')
export const popupRulesStore = store('popup_rules')
/** Fields of the signed-in person's documents. */
export const usersStore = store('users', 'firestore', 0)
/**
 * A lifetime of 0 makes awaited reads ask the server, except within five seconds of an own write.
 */
export const userCreditStore = store('userCredit', 'firestore', 0)
