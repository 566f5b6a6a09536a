import { generalErrorText } from '@/gui_widgets/popups/messages'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { jobErrorText } from '@/jobs/jobErrors'
import { textNamed, textsOf } from '@/l10n/useTexts'

/** It ended with its page, and goes on once its project is opened. */
export const wasInterrupted = ({ errorCode }: Pick<JobRecord, 'errorCode'>): boolean => errorCode === 'interrupted'

/** Why a job ended without a result, for the person who started it, and what became of the credits. */
export function jobFailureText({
  errorStatus,
  errorCode,
  onDevice,
  missing = [],
}: Pick<JobRecord, 'errorStatus' | 'errorCode' | 'missing'> & Partial<Pick<JobRecord, 'onDevice'>>): string {
  const texts = textsOf('common')
  if (errorCode === 'no-space') return texts.notEnoughSpace
  if (wasInterrupted({ errorCode })) return texts.exportInterrupted
  if (onDevice) return texts.exportFailed
  if (errorStatus === undefined) return texts.resultNotFetched
  if (errorCode === 'not_found') return generalErrorText()
  if (errorCode === 'unknown_wish' && missing.length) return texts.unknownThings({ things: missing.join(', ') })
  return textNamed(jobErrorText(errorCode))
}

/** What the backend says of the photo, the clip or the words themselves: the same once more would come to the same. */
const refusals = [413, 415, 422]

/** Whether it makes sense to ask for the same again. */
export const isWorthAnotherTry = ({ errorStatus }: Pick<JobRecord, 'errorStatus'>): boolean =>
  errorStatus === undefined || !refusals.includes(errorStatus)
