import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { PlatformError } from '@/platform/errors'

/** 32 MiB and a tenth of a second for each try. */
const cost: ScryptOptions = { N: 32_768, r: 8, p: 3, maxmem: 67_108_864 }
const shortest = 8
const longest = 1024
const mostNames = 10_000
/** Files are read by the same few threads: with all of them at passwords, no page would open. */
const mostAtOnce = 2
const mostWaiting = 500

let running = 0
const waiting: (() => void)[] = []

async function derive(password: string, salt: Buffer): Promise<Buffer> {
  if (waiting.length >= mostWaiting)
    throw new PlatformError('too-many-requests', 'Too many people sign in right now: try again in a minute')
  if (running >= mostAtOnce) await new Promise<void>((resolve) => waiting.push(resolve))
  else running++
  try {
    return await new Promise((resolve, reject) =>
      scrypt(password, salt, 32, cost, (error, key) => (error ? reject(error) : resolve(key))),
    )
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}

export async function hashPassword(password: unknown): Promise<string> {
  if (typeof password !== 'string' || password.length < shortest || password.length > longest)
    throw new PlatformError('weak-password', `A password has at least ${shortest} characters`)
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await derive(password, salt)).toString('hex')}`
}

export async function isPassword(password: unknown, stored: string | null): Promise<boolean> {
  if (typeof password !== 'string' || password.length > longest || !stored) return false
  const [salt, key] = stored.split(':').map((part) => Buffer.from(part, 'hex'))
  return timingSafeEqual(await derive(password, salt!), key!)
}

/** Slows down guessing: so many tries within a time, for each name. */
export class Attempts {
  readonly #most: number
  readonly #withinMs: number
  readonly #tries = new Map<string, number[]>()

  constructor(most: number, withinMs: number) {
    this.#most = most
    this.#withinMs = withinMs
  }

  /** Counted before the password is looked at, so that tries sent all at once count too. */
  take(name: string): void {
    const recent = (this.#tries.get(name) ?? []).filter((ms) => ms > Date.now() - this.#withinMs)
    if (recent.length >= this.#most) throw new PlatformError('too-many-requests', 'Too many tries: wait a few minutes')
    this.#tries.delete(name)
    this.#tries.set(name, [...recent, Date.now()])
    // The map keeps its order: the first entries are the ones that nobody tried for the longest time.
    if (this.#tries.size > mostNames) this.#tries.delete(this.#tries.keys().next().value!)
  }

  forget(name: string): void {
    this.#tries.delete(name)
  }
}
