/**
 * One frame of a moving picture, as a still picture of its own: every browser reads those, while not every one can take a
 * moving picture apart.
 */
export interface Frame {
  readonly file: Blob
  /** The part of the picture that it changes, in pixels. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly seconds: number
  /** It takes the place of what lay there, also where it is transparent. */
  readonly replaces: boolean
  /** What becomes of it when the next one comes. */
  readonly leaves: 'itself' | 'nothing' | 'what was before'
}

export interface Frames {
  readonly width: number
  readonly height: number
  readonly frames: readonly Frame[]
}

/** Whoever asks for less gets this, as in all browsers. */
const shortestSeconds = 0.011
const usualSeconds = 0.1

export const frameSeconds = (asked: number): number => (asked < shortestSeconds ? usualSeconds : asked)
