import { generalErrorText } from '@/gui_widgets/popups/messages'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'

/** Why a job ended without a result, for the person who started it, and what became of the credits. */
export function jobFailureText({
  errorStatus,
  errorCode,
  onDevice,
}: Pick<JobRecord, 'errorStatus' | 'errorCode'> & Partial<Pick<JobRecord, 'onDevice'>>): string {
  const texts = textsOf('common')
  if (errorCode === 'no-space') return texts.notEnoughSpace
  if (onDevice) return texts.exportFailed
  if (errorStatus === undefined) return texts.resultNotFetched
  if (errorCode === 'not_found') return generalErrorText()
  if (errorCode === 'insufficient_credits') return texts.needCredits
  if (errorCode === 'price_changed') return texts.priceHasChanged
  if (errorCode === 'unknown_wish') return texts.unknownWish
  if (errorCode === 'no_face') return texts.noFaceSeen
  if (errorCode === 'no_hair') return texts.noHairSeen
  if (errorCode === 'no_clothes') return texts.noClothesSeen
  if (errorCode === 'no_beard') return texts.noBeardSeen
  if (errorCode === 'long_beard') return texts.beardIsTooLong
  if (errorCode === 'eyes_closed') return texts.eyesAreClosed
  if (errorCode === 'eyes_hidden') return texts.eyesAreHidden
  if (errorCode === 'bad_media' || errorCode === 'missing_input') return texts.fileCannotBeUsed
  if (errorCode === 'too_long') return texts.videoIsTooLong
  if (errorCode === 'no_sky') return texts.noSkyInPhoto
  if (errorCode === 'has_colours') return texts.clipHasColors
  if (errorCode === 'no_people') return texts.noPeopleInClip
  if (errorCode === 'no_room') return texts.noRoomInClip
  if (errorCode === 'several_people') return texts.severalPeopleInClip
  if (errorCode === 'several_scenes') return texts.severalScenesInClip
  if (errorCode === 'moving_camera') return texts.cameraMovesInClip
  if (errorCode === 'short_clip') return texts.clipIsTooShort
  if (errorCode === 'long_clip') return texts.clipIsTooLong
  return texts.couldNotFinishCreditsReturned
}

/** What the backend says of the photo, the clip or the words themselves: the same once more would come to the same. */
const refusals = [413, 415, 422]

/** Whether it makes sense to ask for the same again. */
export const isWorthAnotherTry = ({ errorStatus }: Pick<JobRecord, 'errorStatus'>): boolean =>
  errorStatus === undefined || !refusals.includes(errorStatus)
