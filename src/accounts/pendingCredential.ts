import { logWarning } from '@/app/logging/log'
import type { Credential } from '@/platform/cloud/auth'

export type MethodLabel = 'email' | 'Google' | 'Facebook'

/** A sign-in method that met an account of another method. It is linked once the person has signed in there. */
export interface PendingCredential {
  credential: Credential
  email: string | null
  providerLabel: MethodLabel
  stashedAt: number
}

const livesMs = 600_000

/** Keeps the first of them for ten minutes, in memory only: it lets somebody in. */
export class PendingCredentials {
  #held: PendingCredential | null = null

  get current(): PendingCredential | null {
    if (this.#held && Date.now() - this.#held.stashedAt > livesMs) this.#held = null
    return this.#held
  }

  stash(credential: Credential, email: string | undefined, providerLabel: MethodLabel): void {
    const kept = this.current
    if (kept) logWarning(`Keeping stashed ${kept.providerLabel} link; ignoring overwrite from ${providerLabel}`)
    else this.#held = { credential, email: email ?? null, providerLabel, stashedAt: Date.now() }
  }

  clear(): void {
    this.#held = null
  }
}
