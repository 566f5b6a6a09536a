import type { Engine } from '@/engine/engine'
import type { Platform } from '@/platform/platform'

/** What the running app stands on. Services belong to it: a new environment starts without any. */
export class AppEnvironment {
  readonly #services = new Map<object, unknown>()

  constructor(
    readonly platform: Platform,
    readonly engine: Engine,
  ) {}

  /** The service that `make` builds, built at its first use. */
  service<T>(make: (environment: AppEnvironment) => T): T {
    if (!this.#services.has(make)) this.#services.set(make, make(this))
    return this.#services.get(make) as T
  }
}

let current: AppEnvironment | null = null

/** The start-up calls this once; every test calls it anew. */
export function setEnvironment(environment: AppEnvironment): void {
  current = environment
}

export function environment(): AppEnvironment {
  if (!current) throw new Error('The app environment is not set yet: call setEnvironment first')
  return current
}

/**
 * Declares a long-lived service where it lives: `export const jobs = service((env) => new Jobs(env.platform))`.
 * It is made at the first call of `jobs()` and lives as long as the current environment.
 */
export function service<T>(make: (environment: AppEnvironment) => T): () => T {
  return () => environment().service(make)
}

export const platform = (): Platform => environment().platform
export const engine = (): Engine => environment().engine
