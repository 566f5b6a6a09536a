import { isConnectionError } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logDebug, logWarning } from '@/app/logging/log'
import { type TimeoutRunner, withTimeout } from '@/app/logging/runner'

export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

const retryPauseMs = 1000
const longestPauseMs = 30_000

/** Tries until it was not the connection that failed, for as long as anybody wants it. */
export async function throughLostConnections<T>(step: () => Promise<T>, isWanted = () => true): Promise<T> {
  for (let pause = retryPauseMs; ; pause = Math.min(pause * 2, longestPauseMs)) {
    try {
      return await step()
    } catch (error) {
      if (!isConnectionError(error) || !isWanted()) throw error
      await wait(pause)
    }
  }
}

interface Completer {
  readonly isDone: boolean
  readonly finished: Promise<unknown>
}

/** Waits for something that others finish, at most `seconds`. A passed limit is reported and ends only the wait. */
async function waitCompleterWithin(
  completer: Completer,
  name?: string,
  seconds?: number,
  logProgress = true,
): Promise<boolean> {
  if (completer.isDone) return true
  const start = performance.now()
  if (logProgress) logDebug(`Waiting for completer ${name}`)
  if ((await withTimeout(completer.finished, seconds)).late) {
    logWarning(`Operation exceeded time limit of ${seconds} seconds for ${name}`)
    logAnalyticsEvent('wait_timeout_fail', { name: name ?? 'unnamed', seconds: seconds ?? 0 })
    return false
  }
  if (logProgress) logDebug(`Completer ${name} completed in ${writtenTime(performance.now() - start)}!`)
  return true
}

/** The runner's result, however long it takes: its time limit only reports. */
export async function awaitRunnerResult<T>(runner: TimeoutRunner<T>): Promise<T | undefined> {
  await waitCompleterWithin(runner, runner.name, runner.timeoutSeconds, runner.name !== undefined)
  return runner.finished
}

function writtenTime(ms: number): string {
  const minutes = Math.floor(ms / 60_000)
  const seconds = ((ms % 60_000) / 1000).toFixed(6).padStart(9, '0')
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}:${seconds}`
}
