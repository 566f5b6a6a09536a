/** What was measured on the photo of a person. Plain data: the backend writes it, the pages read it. */

export const faceShapes = ['oval', 'round', 'square', 'heart', 'diamond', 'long'] as const
export type FaceShape = (typeof faceShapes)[number]
export const seasons = ['spring', 'summer', 'autumn', 'winter'] as const
export type Season = (typeof seasons)[number]

/** Measures of a face, and of the colours of a person. */
export type FormMeasure = 'length' | 'forehead' | 'jaw' | 'chin' | 'cheeksBelow'
export type ToneMeasure = 'golden' | 'rich' | 'hairWarmth' | 'hairLight' | 'irisBlue' | 'irisLight'

/** Why a photo cannot carry an answer. */
export type ProfileRefusal =
  | 'noFace'
  | 'sideView'
  | 'tooSmall'
  | 'nodding'
  | 'foreheadCovered'
  | 'foreheadCutOff'
  | 'faceCovered'
  | 'blackAndWhite'
  | 'colouredLight'

/** A measure that speaks for an answer, and by how many usual differences between people it is above the middle. */
export interface Reason<Measure extends string> {
  readonly measure: Measure
  readonly value: number
  readonly above: number
}

export interface Answer<Name extends string, Measure extends string> {
  readonly first: Name
  /** Where two are near. */
  readonly second?: Name
  readonly reasons: readonly Reason<Measure>[]
}

export interface SeasonAnswer extends Answer<Season, ToneMeasure> {
  readonly undertone: 'warm' | 'neutral' | 'cool'
}

export interface Measured {
  readonly shape: Answer<FaceShape, FormMeasure> | ProfileRefusal
  readonly season: SeasonAnswer | ProfileRefusal
}
