import type { FormMeasure, ProfileRefusal, Reason, ToneMeasure } from '@/funnel_stylmo/analysis/measured'
import { activeLanguage } from '@/l10n/languages'
import type { TextSet } from '@/l10n/textSet'

type Texts = TextSet<'stylmo'>

/** A measure this near to the middle is as most people have it. */
const usualStep = 0.5

/** What was measured, in a sentence that a person can check in the mirror. */
export function sentenceFor(texts: Texts, { measure, value, above }: Reason<FormMeasure | ToneMeasure>): string {
  const usual = `${measure}Usual`
  const key = Math.abs(above) < usualStep && usual in texts ? usual : `${measure}${above > 0 ? 'Above' : 'Below'}`
  const text = texts[key as keyof Texts] as string | ((values: { share: string }) => string)
  if (typeof text === 'string') return text
  const twoPlaces = { minimumFractionDigits: 2, maximumFractionDigits: 2 }
  return text({ share: new Intl.NumberFormat(activeLanguage.value.replace('_', '-'), twoPlaces).format(value) })
}

/** Why a photo cannot tell it. */
export const refusalText = (texts: Texts, refusal: ProfileRefusal): string =>
  ({
    noFace: texts.photoNoFace,
    sideView: texts.photoSideView,
    tooSmall: texts.photoTooSmall,
    nodding: texts.photoNodding,
    foreheadCovered: texts.photoForeheadCovered,
    foreheadCutOff: texts.photoForeheadCutOff,
    faceCovered: texts.photoFaceCovered,
    blackAndWhite: texts.photoBlackAndWhite,
    colouredLight: texts.photoColouredLight,
  })[refusal]
