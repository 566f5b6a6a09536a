import { textsOf } from '@/l10n/useTexts'

/** Why a job ended without a result, for the person who started it. */
export function jobFailureText(errorCode?: string): string {
  const texts = textsOf('common')
  if (errorCode === 'insufficient_credits') return texts.needCredits
  if (errorCode === 'bad_media' || errorCode === 'missing_input') return texts.fileCannotBeUsed
  return texts.couldNotFinishCreditsReturned
}
