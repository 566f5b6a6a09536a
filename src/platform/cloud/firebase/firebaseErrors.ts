/*
 * Turns whatever the Firebase libraries throw into the platform's own error, so that callers
 * compare one set of codes. Promises are wrapped in the translator, while listener callbacks and
 * the popup flow convert their errors directly.
 */
import { FirebaseError } from 'firebase/app'
import { FacebookAuthProvider, GoogleAuthProvider, type OAuthCredential } from 'firebase/auth'
import type { Credential } from '@/platform/cloud/auth'
import { type ErrorCode, PlatformError } from '@/platform/errors'

/** Codes that mean the same as one of ours under another name. */
const sameCodes: Record<string, ErrorCode> = {
  'object-not-found': 'not-found',
  unauthorized: 'permission-denied',
  canceled: 'cancelled',
  'retry-limit-exceeded': 'network-request-failed',
  'quota-exceeded': 'resource-exhausted',
  'web-storage-unsupported': 'keychain-error',
  'credential-mismatch': 'custom-token-mismatch',
  'invalid-login-credentials': 'invalid-credential',
}

/** "auth/user-not-found" becomes "user-not-found", with the account that a conflict names. */
export function asPlatformError(error: unknown): PlatformError {
  // Lets an error pass that is already ours, so nested translation keeps its code and credential.
  if (error instanceof PlatformError) return error
  if (!(error instanceof FirebaseError))
    return new PlatformError('unknown', error instanceof Error ? error.message : String(error), { cause: error })
  // "storage/object-not-found" loses its prefix and then becomes "not-found" through the table. A
  // code without an entry is passed on under its own name.
  const code = error.code.replace(/^[a-z]+\//, '')
  const credential = GoogleAuthProvider.credentialFromError(error) ?? FacebookAuthProvider.credentialFromError(error)
  return new PlatformError(sameCodes[code] ?? (code as ErrorCode), error.message, {
    cause: error,
    email: error.customData?.email as string | undefined,
    credential: credential ? readCredential(credential) : undefined,
  })
}

/**
 * Any id but google.com is read as Facebook, so a third provider needs its own branch here and in
 * toSdk.
 */
export function readCredential({ providerId, idToken, accessToken }: OAuthCredential): Credential {
  return providerId === 'google.com'
    ? { provider: 'google.com', idToken: idToken ?? '', accessToken }
    : { provider: 'facebook.com', accessToken: accessToken ?? '' }
}

export async function translated<T>(work: Promise<T>): Promise<T> {
  try {
    // Without the await the rejection would pass by this catch untranslated.
    return await work
  } catch (error) {
    throw asPlatformError(error)
  }
}
