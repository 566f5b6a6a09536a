import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import type { Asker } from '@server/accounts/accounts'
import { Line } from '@server/line'
import { PlatformError } from '@/platform/errors'

/** 32 MiB and a tenth of a second for each try. */
const cost: ScryptOptions = { N: 32_768, r: 8, p: 3, maxmem: 67_108_864 }
const shortest = 8
const longest = 1024
const mostNames = 10_000
/** Files are read by the same few threads: with all of them at passwords, no page would open. */
const mostAtOnce = 2
/** Of one network address. Together they take a few seconds. */
const mostWaiting = 100

/** Network addresses take turns. */
const derivations = new Line(mostAtOnce)

function derive(password: string, salt: Buffer, address: string): Promise<Buffer> {
  if (derivations.lengthOf(address) >= mostWaiting)
    throw new PlatformError('too-many-requests', 'Too many people sign in from here right now: try again in a minute')
  return derivations.run(
    address,
    () =>
      new Promise((resolve, reject) =>
        scrypt(password, salt, 32, cost, (error, key) => (error ? reject(error) : resolve(key))),
      ),
  )
}

/** `address` is the network address that asks. */
export async function hashPassword(password: unknown, address: string): Promise<string> {
  if (typeof password !== 'string' || password.length < shortest || password.length > longest)
    throw new PlatformError('weak-password', `A password has at least ${shortest} characters`)
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${(await derive(password, salt, address)).toString('hex')}`
}

export async function isPassword(password: unknown, stored: string | null, address: string): Promise<boolean> {
  if (typeof password !== 'string' || password.length > longest || !stored) return false
  const [salt, key] = stored.split(':').map((part) => Buffer.from(part, 'hex'))
  return timingSafeEqual(await derive(password, salt!, address), key!)
}

const quarterHourMs = 900_000

/**
 * Slows down whoever tries an account often, and nobody else: tries count for the account and the network address
 * together. Those from everywhere have a far higher bound, which stops no device that was signed in to the account before.
 */
export class AccountTries {
  readonly #own: Attempts
  readonly #all: Attempts

  constructor(most: number, mostOfAll: number) {
    this.#own = new Attempts(most, quarterHourMs)
    this.#all = new Attempts(mostOfAll, quarterHourMs)
  }

  take(account: string, asker: Asker): void {
    this.#own.take(nameFor(account, asker))
    if (!asker.device.knows(account)) this.#all.take(account)
  }

  forget(account: string, asker: Asker): void {
    this.#own.forget(nameFor(account, asker))
  }
}

const nameFor = (account: string, { address, device }: Asker): string =>
  `${account} ${device.knows(account) ? device.id : address}`

/** So many within a time, for each name. */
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
