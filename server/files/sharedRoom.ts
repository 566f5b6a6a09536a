import type { Database } from '@server/database'

/** Even a file of one byte takes this much of a disk. */
const leastBytes = 4096
/** A count holds for so many times as long as it took: there can be thousands of accounts. */
const holdsTimes = 100

const sumOf = `
SELECT total(max(size, ${leastBytes})) AS bytes
FROM account_networks JOIN accounts USING (uid)
JOIN (SELECT 'blobs/' AS root UNION ALL SELECT 'objects/users/')
JOIN files ON path >= root || uid || '/' AND path < root || uid || '0'
WHERE network = ? AND mailbox_shown = 0`

/**
 * Anybody can make accounts without end. Until their mailboxes are shown, those that were made in one network have the
 * room of one together.
 */
export class SharedRoom {
  readonly #database: Database
  readonly #largest: number
  readonly #held = new Map<string, { bytes: number; untilMs: number }>()

  constructor(database: Database, largest: number) {
    this.#database = database
    this.#largest = largest
  }

  /** Whether so much more fits in. It counts from then on. */
  takes(uid: string, bytes: number): boolean {
    const network = this.#database.get<{ network: string }>(
      'SELECT network FROM account_networks JOIN accounts USING (uid) WHERE uid = ? AND mailbox_shown = 0',
      uid,
    )?.network
    if (!network) return true
    let held = this.#held.get(network)
    if (!held || held.untilMs < performance.now() || held.bytes + bytes > this.#largest) held = this.#count(network)
    if (held.bytes + bytes > this.#largest) return false
    held.bytes += bytes
    return true
  }

  #count(network: string) {
    const startedMs = performance.now()
    const { bytes } = this.#database.get<{ bytes: number }>(sumOf, network)!
    const endedMs = performance.now()
    for (const [name, { untilMs }] of this.#held) if (untilMs < endedMs) this.#held.delete(name)
    const held = { bytes, untilMs: endedMs + (endedMs - startedMs) * holdsTimes }
    this.#held.set(network, held)
    return held
  }
}
