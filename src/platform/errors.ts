import type { AuthCode, Credential } from '@/platform/cloud/auth'

export interface Watch {
  signal?: AbortSignal
  onProgress?: (share: number) => void
} // 0 to 1
export type ErrorCode =
  | AuthCode
  | 'cancelled'
  | 'busy'
  | 'tap-needed' // a browser opens its file chooser only right after a tap
  | 'no-space' // on this device
  | 'server-full'
  | 'unsupported'
  | 'bad-media'
  | 'failed'
  | 'not-found'
  | 'already-exists'
  | 'invalid-argument'
  | 'unauthenticated'
  | 'permission-denied'
  | 'aborted'
  | 'resource-exhausted'
  | 'internal'
  | 'unavailable'
  | 'deadline-exceeded'
  | 'network-request-failed'

/** A failure that callers can tell apart by its code. */
export class PlatformError extends Error {
  readonly code: ErrorCode
  readonly email?: string
  readonly credential?: Credential

  constructor(
    code: ErrorCode,
    message: string,
    details?: { cause?: unknown; email?: string; credential?: Credential },
  ) {
    super(message, details && 'cause' in details ? { cause: details.cause } : undefined)
    this.name = 'PlatformError'
    this.code = code
    this.email = details?.email
    this.credential = details?.credential
  }
}
