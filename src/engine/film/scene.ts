import type { ChosenFace } from '@/engine/film/faces/covers'
import type { Crop, Keyframes, TextOverlayStyle } from '@/engine/film/film'
import type { Looks } from '@/engine/looks/looks'

/**
 * What can be played and written: a film, or anything else that tells for each moment what is seen and heard. All of it is
 * plain values and names of files, so that two scenes can be compared.
 */
export interface Scene {
  /** The shape of the picture. */
  readonly width: number
  readonly height: number
  readonly seconds: number
  readonly voices: readonly Voice[]
  at(seconds: number): Moment
}

/** What is drawn at one moment, in this order. */
export interface Moment {
  /** One thing that lies on black, or the leaving and the coming one. */
  readonly clips: readonly Shown[]
  /** There is no black behind them: whoever looks at a clip alone sees through what is cut away. */
  readonly isClear?: true
  readonly transition: Transition | null
  /** Each with the seconds since it began, where it moves. */
  readonly looks: readonly { readonly looks: Looks; readonly seconds: number }[]
  /** What lies on all that, from back to front. */
  readonly above: readonly Shown[]
  /** What shows soon, the nearest first: its decoder opens early. */
  readonly next: readonly Shown[]
}

export interface Shown {
  /** Whose decoder and textures these are. What goes on in the same file has the same one. */
  readonly id: string
  readonly medium: Medium
  readonly place: Place
  /** From 0 to 1, as all shares. */
  readonly opacity: number
  readonly cutOut?: CutOut
  readonly hidden?: HiddenFaces
  /** Each changes what the one before it drew. */
  readonly animations?: readonly Animation[]
}

export type Medium = { readonly kind: 'film'; readonly path: string; readonly second: number } | Drawn

/** What is no film: each kind has somebody who draws it. */
export type Drawn =
  | { readonly kind: 'picture'; readonly path: string; readonly second: number }
  | { readonly kind: 'sticker'; readonly path: string; readonly second: number }
  | {
      readonly kind: 'text'
      readonly text: string
      readonly style: TextOverlayStyle
      readonly second: number
      /** How long it shows. */
      readonly of: number
    }

/** Shares of the canvas; y grows downwards. */
export interface Place {
  /** The middle. */
  readonly x: number
  readonly y: number
  /** The size, or how much larger than what fits into the canvas. */
  readonly size: { readonly width: number; readonly height: number } | number
  /** In radians, clockwise. */
  readonly rotation: number
  readonly mirrored: boolean
  readonly crop: Crop
}

/** A colour with less of the screen's than `from` is none of it; with so much more, it is the screen itself. */
export const screenEnds = { from: 0.06, over: 0.84 }

/** Somebody or something stands alone. */
export interface CutOut {
  /** A grey film of the same frames: white stays. */
  readonly mattePath?: string
  /** The colour of the screen behind, as 0xRRGGBB. */
  readonly green?: number
  /** Nothing, or the clip itself: out of focus, or under a veil that shows what is cut away. */
  readonly behind: { readonly color: number } | { readonly path: string } | 'blurred' | 'veiled' | null
}

/** Faces that nobody may recognise. */
export interface HiddenFaces {
  readonly faces: readonly ChosenFace[]
  /** The file that tells who shows when, and what hides them. */
  readonly known: string
  readonly strength: number
  /** In seconds of the file. */
  readonly from: number
  readonly to: number
}

export interface Animation {
  /** The text of a shader. */
  readonly path: string
  /** So long it has been running, of the whole time that it has. */
  readonly seconds: number
  readonly of: number
  /** It fills that time with whole laps, each about as long as it would like to be. */
  readonly repeats: boolean
}

export interface Transition {
  /** The text of a shader. */
  readonly path: string
  readonly uniforms: Readonly<Record<string, number | boolean | readonly number[]>>
  readonly progress: number
}

/** A stretch of a file at one speed. Times are seconds of the film, but for `fromSec`. */
export interface Voice {
  readonly path: string
  readonly startSec: number
  readonly endSec: number
  /** Where in its file it begins. */
  readonly fromSec: number
  readonly speed: number
  /** One after the other, without a gap. */
  readonly loudness: readonly Loudness[]
}

export interface Loudness {
  readonly startSec: number
  readonly endSec: number
  /** In percent, as its keyframes; those count from its start. */
  readonly volume: number
  readonly keyframes?: Keyframes
  readonly fadeInSec: number
  readonly fadeOutSec: number
}
