import { platform } from '@/app/environment'
import { CloudFunctionException, ServiceError } from '@/app/errors'
import { logInfo } from '@/app/logging/log'
import { signIn } from '@/app/session'
import type { Callables } from '@/platform/cloud/cloud'
import { type ErrorCode, PlatformError } from '@/platform/errors'

/** What a failure's code becomes: the code that callers know, and what the log says. Others keep theirs. */
const failures: { readonly [code in ErrorCode]?: readonly [code: string, message: string] } = {
  'not-found': ['not-found', 'Cloud function not found'],
  'deadline-exceeded': ['timeout', 'Cloud function call timed out'],
  unavailable: ['network-error', 'Network error occurred while calling cloud function'],
  'network-request-failed': ['network-error', 'Network error occurred while calling cloud function'],
  unauthenticated: ['unauthenticated', 'Authentication required'],
  'invalid-argument': ['invalid-argument', 'Invalid arguments provided'],
}

/** Asks the backend to do something for whoever is signed in. Every failure is a `CloudFunctionException` with its code. */
export async function callCloudFunction<N extends keyof Callables>(
  name: N,
  request: Callables[N][0],
): Promise<Callables[N][1]> {
  await signIn().ensure()
  logInfo(`Calling cloud function ${name}`)
  try {
    const reply = await platform().cloud.call(name, request)
    logInfo(`Cloud function ${name} completed successfully`)
    return reply
  } catch (error) {
    if (error instanceof ServiceError) throw error
    if (!(error instanceof PlatformError))
      throw new CloudFunctionException(`Failed to call cloud function ${name}: ${error}`)
    const cause = platform().device.online.value ? error.code : 'unavailable'
    const [code, message] = failures[cause] ?? [error.code, error.message]
    throw new CloudFunctionException(cause === 'not-found' ? `${message}: ${name}` : message, code)
  }
}
