/*
 * Sorts a thrown value into one reaction: a log line alone, a message, or a dialog that may remove
 * the cause. The branches are tried from top to bottom and the first match wins, so moving one can
 * change what a person sees. Only the branch for missing credits passes on an answer of its own;
 * the others end in false, even after a sign-in. `enterServices` installs the function as the
 * presenter of errors, and the dialogs for credits and sign-in are imported when they are needed.
 */
import { AccountError } from '@/accounts/accountError'
import { authService } from '@/accounts/authService'
import { platform, service } from '@/app/environment'
import {
  CloudFunctionException,
  InsufficientCreditsError,
  isAuthError,
  isConnectionError,
  JobCancelledException,
  JobFailedException,
  LoginRequiredException,
  ProcessingException,
  QuietStop,
  UserFacingError,
} from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { registeredUser } from '@/app/session'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { jobFailureText } from '@/jobs/jobFailure'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'

/**
 * Shared by `canRecoverLink`, which reads it, and `recoverLink`, which sets and clears it.
 */
const linkRecovery = service(() => ({ isRunning: false }))

/**
 * Ends whatever a person started that failed: says why, or opens the way that solves it. Answers true when it is solved,
 * so that the caller may try again.
 */
export async function handleJobError(error: unknown): Promise<boolean> {
  const texts = textsOf('common')
  // Nothing is shown: whoever throws a `QuietStop` has told the person already.
  if (error instanceof QuietStop) logInfo(error.message)
  else if (error instanceof InsufficientCreditsError) {
    // The dialog's answer goes straight back to the caller, so true here is what lets the failed
    // action be tried again.
    logInfo('Quota choice required')
    const { showNeedCredits } = await import('@/engagement/NeedCreditsDialog')
    return showNeedCredits(error.cost, error.kind)
  } else if (error instanceof JobCancelledException) {
    logWarning('User cancelled job')
    await showMessageBar(`${textsOf('io').processCancelled}.`)
  } else if (error instanceof LoginRequiredException) {
    logInfo('Login required, showing sign-in')
    await askForSignIn('gate')
  } else if (error instanceof AccountError && error.kind === 'accountExistsWithOtherMethod' && canRecoverLink()) {
    // When recovery is not possible, the same error fails the condition above and goes on to the
    // later branches.
    logInfo('Account exists with different credential, showing link recovery')
    await recoverLink()
  } else if (error instanceof AccountError && error.kind === 'emailNotVerified') {
    logInfo('Email not verified, showing error and sign-in')
    await showMessageBar(error.userMessage)
    await askForSignIn('reauth')
  } else if (error instanceof UserFacingError) {
    logInfo(`Prompter exception: ${error.userMessage}`)
    await showMessageBar(error.userMessage)
  } else if (error instanceof JobFailedException) {
    // Status and code choose the words together: 415 with `no_sky` tells that no sky can be seen,
    // while 500 with `internal` tells that the credits are back.
    logWarning('Job failed', error)
    // Without a status the backend still works on it.
    await showMessageBar(
      error.status === undefined
        ? texts.resultTakesLonger
        : jobFailureText({ errorStatus: error.status, errorCode: error.errorCode }),
    )
  } else if (isAuthError(error)) {
    logWarning(`Firebase auth error in handleError: ${error.code}`)
    // A token means that the session still lives, so the person is not bothered. The answer is
    // false all the same, and the action is not repeated by itself.
    if (await renewedToken()) return false
    await showMessageBar(texts.sessionExpired)
    await askForSignIn('reauth')
  } else if (isUnreachable(error)) {
    const code = error.code ?? 'unknown'
    logWarning(`Cloud connectivity error: ${error.name}`, error)
    logAnalyticsEvent('cloud_func_fail', { code })
    // `timeout` gets the general words, whereas `network-request-failed` gets those about the
    // network.
    await (code === 'timeout' ? showGenericErrorToast() : showNetworkErrorToast())
  } else if (error instanceof PlatformError && error.code === 'no-space') {
    logWarning('No space left', error)
    await showMessageBar(texts.notEnoughSpace)
  } else if (error instanceof PlatformError && (error.code === 'server-full' || error.code === 'resource-exhausted')) {
    logWarning('The server takes no more', error)
    await showMessageBar(error.code === 'server-full' ? texts.serverIsFull : texts.tooManyJobs)
  } else if (isBadMedia(error)) {
    logWarning('A file cannot be used', error)
    await showMessageBar(texts.fileCannotBeUsed)
  } else {
    // The one branch that logs as an error; the kinds above are expected and stay at info or
    // warning.
    logError('processUI ERROR', error)
    await showGenericErrorToast()
  }
  return false
}

/**
 * Joins connection errors with the two function codes that mean no answer came. A
 * `CloudFunctionException` with another code that is not a connection error is not caught here.
 */
const isUnreachable = (error: unknown): error is CloudFunctionException | PlatformError =>
  isConnectionError(error) ||
  (error instanceof CloudFunctionException && (error.code === 'network-error' || error.code === 'timeout'))

/**
 * A `ProcessingException` named `AIProcessingException` is left out, so the file is not blamed for
 * it and it gets the general message. The name is compared, not the class.
 */
const isBadMedia = (error: unknown): boolean =>
  (error instanceof ProcessingException && error.name !== 'AIProcessingException') ||
  (error instanceof PlatformError && (error.code === 'bad-media' || error.code === 'unsupported'))

const showGenericErrorToast = (): Promise<void> => showMessageBar(generalErrorText())

const showNetworkErrorToast = (): Promise<void> => showMessageBar(textsOf('common').networkError)

/**
 * A failed renewal counts as no token. If this threw, the error would leave the handler instead of
 * leading to the sign-in.
 */
const renewedToken = (): Promise<string | null> =>
  platform()
    .cloud.auth.idToken(true)
    .catch(() => null)

/**
 * `gate` is for an action that needs an account, `reauth` for a session that expired or an address
 * not yet confirmed.
 */
async function askForSignIn(source: 'gate' | 'reauth'): Promise<void> {
  const { runSignInGate } = await import('@/accounts/sheet/accountGate')
  await runSignInGate(source)
}

/** It begins from an anonymous account, once at a time, while the other method still waits. */
const canRecoverLink = (): boolean =>
  !registeredUser() && !linkRecovery().isRunning && authService().pendingCredential !== null

async function recoverLink(): Promise<void> {
  // Set before the first await. Nothing is awaited between `canRecoverLink` and this line either,
  // so two errors at the same time cannot both open the recovery.
  linkRecovery().isRunning = true
  try {
    const { startLinkRecovery } = await import('@/accounts/sheet/accountGate')
    await startLinkRecovery()
  } finally {
    // Also cleared when the import or the recovery fails; otherwise no later attempt could begin
    // until the flag is made anew.
    linkRecovery().isRunning = false
  }
}
