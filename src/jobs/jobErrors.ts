/*
 * Turns the code with which a job ended into the name of a text, not into the sentence itself;
 * jobFailureText hands that name on to textNamed. The generator's codes stand in one table, and a
 * wider one adds two ends that can come before generation. jobErrorText looks into the wider table
 * with Object.hasOwn, so a code such as 'toString' does not hit an inherited member: like a code
 * that is absent or unknown, it gets the text of 'internal'.
 */
import type { TextName } from '@/l10n/textSet'

/** Why the backend's generator ends a job without a result, each with what the person reads. */
const generationErrors = {
  bad_request: 'common.couldNotFinishCreditsReturned',
  unknown_route: 'common.couldNotFinishCreditsReturned',
  unknown_flow: 'common.couldNotFinishCreditsReturned',
  unknown_wish: 'common.unknownWish',
  missing_input: 'common.fileCannotBeUsed',
  bad_media: 'common.fileCannotBeUsed',
  too_long: 'common.videoIsTooLong',
  too_large: 'common.videoIsTooLarge',
  no_sky: 'common.noSkyInPhoto',
  no_face: 'common.noFaceSeen',
  no_grown_up: 'common.onlyGrownUps',
  face_hidden: 'common.newFaceIsHidden',
  face_small: 'common.faceIsSmall',
  head_turned: 'common.headIsTurned',
  child_face: 'common.childrenKeepTheirFaces',
  no_hair: 'common.noHairSeen',
  dark_hair: 'common.hairIsTooDark',
  short_hair: 'common.hairIsTooShort',
  tied_hair: 'common.hairIsTied',
  hidden_hair: 'common.hairIsHidden',
  hidden_shoulders: 'common.shouldersAreHidden',
  held_hair: 'common.hairIsHeld',
  same_haircut: 'common.hairIsLikeThat',
  crowded_hair: 'common.hairIsCrowded',
  curly_hair: 'common.hairIsTooCurly',
  no_clothes: 'common.noClothesSeen',
  no_nails: 'common.noNailsSeen',
  no_nail_there: 'common.noNailThere',
  no_teeth: 'common.noTeethSeen',
  no_beard: 'common.noBeardSeen',
  long_beard: 'common.beardIsTooLong',
  eyes_hidden: 'common.eyesAreHidden',
  eyes_closed: 'common.eyesAreClosed',
  looks_that_young: 'common.looksThatYoung',
  nothing_to_retake: 'common.nothingToRetake',
  turned_face: 'common.faceLooksAside',
  open_mouth: 'common.mouthIsOpen',
  covered_face: 'common.faceIsCovered',
  hard_shadow: 'common.shadowIsHard',
  has_colours: 'common.clipHasColors',
  no_people: 'common.noPeopleInClip',
  nothing_found: 'common.nothingStandsOut',
  too_much_hidden: 'common.tooMuchIsHidden',
  no_room: 'common.noRoomInClip',
  several_people: 'common.severalPeopleInClip',
  several_scenes: 'common.severalScenesInClip',
  moving_camera: 'common.cameraMovesInClip',
  short_clip: 'common.clipIsTooShort',
  long_clip: 'common.clipIsTooLong',
  no_speech: 'common.nobodySpeaks',
  unclear_speech: 'common.speechIsUnclear',
  internal: 'common.couldNotFinishCreditsReturned',
  timeout: 'common.couldNotFinishCreditsReturned',
} as const satisfies { readonly [code: string]: TextName }

/**
 * The union follows the keys of the table, so a new entry there widens it by itself. This works
 * because "satisfies" checks the values against TextName and leaves the keys literal; with the
 * index signature as an annotation, the type would fall back to string or number.
 * 'insufficient_credits' and 'price_changed' are not part of it, since they are added to jobErrors
 * alone.
 */
export type GenerationErrorCode = keyof typeof generationErrors

/** The same for all ends of a job, also those that come before its generation. */
const jobErrors: { readonly [code: string]: TextName } = {
  ...generationErrors,
  insufficient_credits: 'common.needCredits',
  price_changed: 'common.priceHasChanged',
}

/** Codes that say nothing to a person get the sentence that always holds. */
export const jobErrorText = (code = ''): TextName =>
  (Object.hasOwn(jobErrors, code) && jobErrors[code]) || generationErrors.internal
