import { type ErrorCode, PlatformError } from '@/platform/errors'

const connectionCodes: readonly ErrorCode[] = ['network-request-failed', 'unavailable', 'deadline-exceeded']

/** Whether it may work once the connection is back. */
export const isConnectionError = (error: unknown): error is PlatformError =>
  error instanceof PlatformError && connectionCodes.includes(error.code)

/** Whether the session has to be renewed first. */
export const isAuthError = (error: unknown): error is PlatformError =>
  error instanceof PlatformError && (error.code === 'permission-denied' || error.code === 'unauthenticated')

/** A failure that a service tells its callers apart by type. Logs show `toString()`. */
export class ServiceError extends Error {
  /** What the text form adds to the message. */
  protected details(): Record<string, unknown> {
    return {}
  }

  override toString(): string {
    const details = Object.entries(this.details()).filter(([, value]) => value !== undefined)
    const added = details.map(([name, value]) => `${name}: ${value}`).join(', ')
    return `${this.name}: ${this.message}${added && ` (${added})`}`
  }
}

/**
 * Ends what a person started without a word: whoever throws it has shown what there is to show, such as a question that
 * was answered with no. The message goes to the log.
 */
export class QuietStop extends ServiceError {
  override name = 'QuietStop'
}

/** A failure that tells the person who meets it what to do, in the language in force. */
export abstract class UserFacingError extends ServiceError {
  abstract readonly userMessage: string
}

export class JobFailedException extends ServiceError {
  override name = 'JobFailedException'
  constructor(
    message: string,
    readonly jobId: string,
    readonly status?: number,
    readonly errorCode?: string,
  ) {
    super(message)
  }
  protected override details() {
    return { jobId: this.jobId, status: this.status, errorCode: this.errorCode }
  }
}

export class JobCancelledException extends ServiceError {
  override name = 'JobCancelledException'
}

export class LoginRequiredException extends ServiceError {
  override name = 'LoginRequiredException'
  constructor(message = 'Login required') {
    super(message)
  }
}

export class AppleSignInNotAvailableException extends ServiceError {
  override name = 'AppleSignInNotAvailableException'
}

export class CloudFunctionException extends ServiceError {
  override name = 'CloudFunctionException'
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message)
  }
  protected override details() {
    return { code: this.code }
  }
}

export class FileOperationException extends ServiceError {
  override name = 'FileOperationException'
  constructor(
    message: string,
    readonly path?: string,
  ) {
    super(message)
  }
  protected override details() {
    return { path: this.path }
  }
}

export class FileDownloadException extends ServiceError {
  override name = 'FileDownloadException'
  constructor(
    message: string,
    readonly url: string,
  ) {
    super(message)
  }
  protected override details() {
    return { url: this.url }
  }
}

/** A step on pictures, videos or models that could not be done; `operation` names it. */
export class ProcessingException extends ServiceError {
  constructor(
    override readonly name: 'VideoProcessingException' | 'ImageProcessingException' | 'AIProcessingException',
    message: string,
    readonly operation: string,
  ) {
    super(message)
  }
  protected override details() {
    return { operation: this.operation }
  }
}

export class SourceImageMissingException extends FileOperationException {
  override name = 'SourceImageMissingException'
}

/** A generation that cannot start; `area` names the part of the app. */
export class FlowGenerationException extends ServiceError {
  override name = 'FlowGenerationException'
  constructor(
    message: string,
    readonly area: string,
  ) {
    super(message)
  }
  protected override details() {
    return { area: this.area }
  }
}

/** The balance does not cover the price of a run. */
export class InsufficientCreditsError extends ServiceError {
  override name = 'InsufficientCreditsError'
  constructor(
    /** The refused job kind. */
    readonly kind: string,
    readonly cost = 0,
  ) {
    super(`Not enough credits for ${kind}`)
  }
}
