import { UserFacingError } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import type { TextSet } from '@/l10n/textSet'
import { textsOf } from '@/l10n/useTexts'
import { type ErrorCode, PlatformError } from '@/platform/errors'

type Texts = TextSet<'common'>

/** Every way in which an operation on an account can fail, with what the person reads. `about` is what the failure names. */
const messages = {
  authUnavailable: (texts: Texts) => texts.firebaseNotReady,
  authFailed: (texts: Texts) => texts.authenticationErrorOccurred,
  keychainError: (texts: Texts) => texts.signInNotKept,
  providerDisabled: (texts: Texts, provider: string) => texts.providerSignInIsDisabled({ provider }),
  networkError: (texts: Texts) => texts.networkError,
  emailAlreadyInUse: (texts: Texts) => texts.addressHasAccount,
  weakPassword: (texts: Texts) => texts.passwordTooWeak,
  invalidEmail: (texts: Texts) => texts.emailOrPasswordNotValid,
  userNotFound: (texts: Texts) => texts.noAccountFoundWithThisEmail,
  wrongPassword: (texts: Texts) => texts.incorrectPassword,
  userDisabled: (texts: Texts) => texts.thisAccountHasBeenDisabled,
  tooManyRequests: (texts: Texts) => texts.tooManyFailedAttempts,
  emailNotVerified: (texts: Texts) => texts.checkSpamVerifyEmail,
  providerSignInFailed: (texts: Texts, provider: string) => texts.providerSignInFailed({ provider }).trim(),
  windowBlocked: (texts: Texts) => texts.signInWindowBlocked,
  recentLoginRequired: (texts: Texts) => texts.requiresRecentSignIn,
  userMismatch: (texts: Texts) => texts.differentAccountWhenDeleting,
  providerAlreadyLinked: (texts: Texts) => texts.accountAlreadyLinked,
  invalidActionCode: (texts: Texts) => texts.signInLinkExpired,
  accountExistsWithOtherMethod: (texts: Texts) => texts.accountExistsWithDifferentMethod,
  pendingEmailMismatch: (texts: Texts, email: string) => texts.differentAccountWhenLinking({ email }),
  pendingLinkFailed: (texts: Texts, provider: string) => texts.signedInButCouldNotLink({ provider }),
  verificationEmailFailed: (texts: Texts) => texts.couldNotSendVerificationEmail,
}

export type AccountErrorKind = keyof typeof messages

export class AccountError extends UserFacingError {
  override name = 'AccountError'

  constructor(
    readonly kind: AccountErrorKind,
    /** The provider or address that the message names. */
    readonly about = '',
  ) {
    super(kind)
  }

  get userMessage(): string {
    return messages[this.kind](textsOf('common'), this.about)
  }
}

type CodeTable = { readonly [code in ErrorCode]?: AccountErrorKind }

const usualKinds: CodeTable = {
  unavailable: 'authUnavailable',
  'network-request-failed': 'networkError',
  'keychain-error': 'keychainError',
  'operation-not-allowed': 'providerDisabled',
  'email-already-in-use': 'emailAlreadyInUse',
  'weak-password': 'weakPassword',
  'invalid-email': 'invalidEmail',
  'invalid-credential': 'invalidEmail',
  'invalid-custom-token': 'invalidEmail',
  'custom-token-mismatch': 'invalidEmail',
  'user-not-found': 'userNotFound',
  'wrong-password': 'wrongPassword',
  'user-disabled': 'userDisabled',
  'too-many-requests': 'tooManyRequests',
  'requires-recent-login': 'recentLoginRequired',
  'unverified-email': 'emailNotVerified',
  'popup-blocked': 'windowBlocked',
  'user-mismatch': 'userMismatch',
  'invalid-action-code': 'invalidActionCode',
  'expired-action-code': 'invalidActionCode',
}

export interface AccountOperation {
  /** What is being done, as it stands in the log: "signing in with email". */
  name: string
  /** The sign-in provider that messages name. */
  provider?: string
  /** What every cause without a kind of its own becomes. */
  otherwise?: AccountErrorKind
  /** Kinds that differ from the usual ones here. */
  codes?: CodeTable
  /** The event that counts lost connections. */
  event?: string
}

/** Runs an operation on an account. Whatever goes wrong in it is logged and comes out as an `AccountError`. */
export async function accountOperation<T>(operation: AccountOperation, steps: () => Promise<T>): Promise<T> {
  const { name, provider = '', otherwise = 'authFailed', codes, event } = operation
  try {
    return await steps()
  } catch (error) {
    if (error instanceof UserFacingError) throw error
    if (!(error instanceof PlatformError)) {
      logError(`Error ${name}`, error)
      throw new AccountError(otherwise, provider)
    }
    logAuthError(name, error, event)
    throw new AccountError(codes?.[error.code] ?? usualKinds[error.code] ?? otherwise, provider)
  }
}

/** A lost connection is nobody's mistake: it is counted in its event and never logged as an error. */
function logAuthError(operation: string, error: PlatformError, event = 'auth_net_fail'): void {
  const { code, message } = error
  const reason = classifyAuthNetworkError(error)
  if (!reason) {
    logError(`Firebase Auth error ${operation}: ${code} - ${message}`, error)
    return
  }
  logAnalyticsEvent(event, { op: operation, code, reason })
  logWarning(`Firebase Auth transient error ${operation}: ${code} - ${message}`, error)
}

const networkWords = {
  parse: ['json conversion failed', 'failed to parse error'],
  tls: ['certpath', 'certificat', 'trust anchor', 'ssl', 'handshake'],
  // biome-ignore format: one list
  socket: ['connect', 'network', 'i/o', 'timeout', 'unreachable', 'resolve host', 'no address', 'end of stream'],
} as const

/** Which part of the connection failed; null when it was not the connection. */
export function classifyAuthNetworkError({ code, message }: PlatformError): keyof typeof networkWords | null {
  if (code === 'network-request-failed') return 'socket'
  if (code !== 'unknown') return null
  const text = message.toLowerCase()
  const kinds = Object.keys(networkWords) as (keyof typeof networkWords)[]
  return kinds.find((kind) => networkWords[kind].some((word) => text.includes(word))) ?? null
}
