import type { CameraId, FrameStyle } from '@/engine/looks/camera/cameras'

/**
 * How a picture is made to look: values and names of files and nothing else, so that it can be stored, compared and sent
 * to a worker. What is absent changes nothing. Everything is drawn in the order in which it stands here.
 *
 * Lengths are shares of the picture's longer side and places shares of its width and height: a record means the same for
 * a small preview, a photo and a frame of a film. A file never changes under its name; a new mask gets a new one.
 */
export interface Looks {
  /** It was taken with an old camera. */
  readonly taken?: Taken
  readonly table?: ColorTable
  readonly effect?: Effect
  readonly tune?: Tune
  /** Light that fell into the camera. */
  readonly leak?: Leak
  readonly bokeh?: Bokeh
  /** How the picture is bent, one move after the other. */
  readonly moves?: readonly Move[]
  /** With it only people move, and what is behind them stays straight. */
  readonly apart?: Apart
  /** What the old camera puts around its pictures covers the edges of this one. */
  readonly frame?: FrameStyle
}

/** A picture of an old camera: the same record is the same picture at any size, down to its grain. */
export interface Taken {
  readonly camera: CameraId
  /** The ".cube" file of its film. */
  readonly table: string
  readonly strength: number
  /** Decides about all that is left to chance. */
  readonly seed: number
  /** The local time that its date shows, such as "1998-07-12T21:47:05". In moving pictures it is that of the start. */
  readonly on: string
  /** People keep their own colours. */
  readonly faces?: readonly FaceBox[]
}

export interface Leak {
  readonly tone: LeakTone
  readonly strength: number
  readonly seed: number
  /** It keeps away from them, as far as there is room. */
  readonly faces?: readonly FaceBox[]
}

export type LeakTone = 'warm' | 'cool' | 'neutral'

/** Upper left corner and size in shares of the picture. */
export interface FaceBox {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface ColorTable {
  /** A ".cube" file. */
  readonly path: string
  /** From 0 to 1, as all strengths. */
  readonly strength: number
}

/** Draws something into the picture, such as grain or light. */
export interface Effect {
  /** The text of a kernel. */
  readonly path: string
  /** The text of what the kernel does otherwise where people stand. */
  readonly hook?: string
  readonly strength: number
}

/** Adjustments of the whole picture; 0 changes nothing. */
export interface Tune {
  // From -50 to 50
  readonly brightness?: number
  readonly contrast?: number
  readonly hue?: number
  readonly saturation?: number
  readonly warmth?: number
  readonly vignette?: number
  readonly colorRed?: number
  readonly colorGreen?: number
  readonly colorBlue?: number
  // From 0 to 100
  readonly blur?: number
  readonly sharpness?: number
}

/** Puts the background out of focus and gives its lights a shape. */
export interface Bokeh {
  readonly shape: BokehShape
  /** From 0 to 100. */
  readonly radius: number
  /** A picture of what stays sharp, white on black; people where there is none. */
  readonly mask?: string
}

export const bokehShapes = ['circle', 'triangle', 'rectangle', 'hexagon', 'heart'] as const
export type BokehShape = (typeof bokehShapes)[number]

export type Place = readonly [x: number, y: number]

export type Move = Bulge | Push

/** A part that swells or shrinks. */
export interface Bulge {
  /** A ball swells most in its middle, a disc all over. */
  readonly form: 'ball' | 'disc'
  /** Its middle. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** In radians, clockwise. */
  readonly angle: number
  /** From -50 to 50; below 0 it shrinks. */
  readonly amount: number
}

/** One stroke of a round brush that pushes along what lies under it. */
export interface Push {
  readonly form: 'push'
  readonly way: readonly Place[]
  readonly radius: number
  readonly strength: number
}

/** Pictures of the people, white on black, and of what is there without them; both may be smaller than the picture. */
export interface Apart {
  readonly people: string
  readonly behind: string
}

/** Whether the looks ask where people stand. */
export const needsPeople = ({ effect, bokeh }: Looks): boolean =>
  effect?.hook !== undefined || (bokeh !== undefined && bokeh.radius > 0 && bokeh.mask === undefined)
