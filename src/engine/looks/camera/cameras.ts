/**
 * What the lens, the body and the film of an old camera add to its colours. Lengths are shares of the picture's longer
 * side: a camera does the same at any size.
 */
export interface OldCamera {
  /** How far the lens blurs, and how much of that shows in the middle and in the corners. */
  readonly blur?: { readonly width: number; readonly middle: number; readonly corners: number }
  /** How far red and blue part in the corners. */
  readonly fringe?: number
  /** Stops of light that the corners lose. */
  readonly vignette?: number
  /** Lights who stands near and leaves the rest in the dark, by so many stops. */
  readonly flash?: number
  /** Light that spreads from bright places in the lens, in its own colour. */
  readonly glow?: { readonly amount: number; readonly width: number }
  /** Light that came back from behind the film: close around lamps, in the colour of the layer that it met. */
  readonly halo?: { readonly amount: number; readonly width: number; readonly colour: Triple }
  /** `colour` is how much of it each layer has for itself. */
  readonly grain?: { readonly amount: number; readonly size: number; readonly colour: number }
  /** Lines of a tape's picture, and how many dots and how many colours have room beside each other in one. */
  readonly tape?: { readonly lines: number; readonly dots: number; readonly colours: number }
  /** Pixels along the longer side of an early sensor, and how loud they are in the dark. */
  readonly sensor?: { readonly pixels: number; readonly noise: number }
  /** What lies on the film or on the print. Moving film has other dust at each moment. */
  readonly dust?: { readonly specks: number; readonly hairs: number; readonly dark?: boolean }
  readonly date?: DateStyle
  readonly frame?: FrameStyle
  /** How strongly light falls in at times, and how often: a new shot begins with it. */
  readonly leaks?: { readonly chance: number; readonly amount: number }
}
type Triple = readonly [red: number, green: number, blue: number]

export type DateStyle = 'film' | 'tape' | 'sensor'
export type FrameStyle = 'instant' | 'print' | 'deckle' | 'slide' | 'gate'

const red = [1, 0.3, 0.08] as const

const tape: OldCamera = {
  blur: { width: 0.0036, middle: 0.1, corners: 0.1 },
  tape: { lines: 400, dots: 560, colours: 40 },
  glow: { amount: 0.2, width: 0.012 },
  date: 'tape',
}

/** All cameras by their ids. Their names, films and pictures are made by `tools/cameras.ts`, which asks for each of them. */
const cameras = {
  'meridian-35': {
    vignette: 0.4,
    glow: { amount: 0.24, width: 0.03 },
    halo: { amount: 0.3, width: 0.006, colour: red },
    grain: { amount: 0.03, size: 1 / 1100, colour: 0.4 },
  },
  'silverline-sl': { vignette: 0.9, grain: { amount: 0.1, size: 1 / 750, colour: 0 } },
  'voyager-rf': {
    vignette: 0.7,
    grain: { amount: 0.02, size: 1 / 1300, colour: 0.2 },
    dust: { specks: 10, hairs: 1, dark: true },
    frame: 'slide',
  },
  'aperture-six': {
    glow: { amount: 0.3, width: 0.035 },
    grain: { amount: 0.018, size: 1 / 1100, colour: 0.3 },
  },
  'snapline-200': {
    blur: { width: 0.002, middle: 0.15, corners: 0.85 },
    vignette: 1.2,
    flash: 1.6,
    grain: { amount: 0.075, size: 1 / 700, colour: 0.5 },
    date: 'film',
  },
  'compact-nine': {
    blur: { width: 0.002, middle: 0.35, corners: 0.35 },
    vignette: 0.3,
    grain: { amount: 0.03, size: 1 / 700, colour: 0 },
    dust: { specks: 26, hairs: 3 },
    frame: 'print',
  },
  'flash-square': {
    blur: { width: 0.0036, middle: 0.4, corners: 1 },
    fringe: 0.003,
    vignette: 2,
    glow: { amount: 0.12, width: 0.02 },
    grain: { amount: 0.04, size: 1 / 900, colour: 0.4 },
    leaks: { chance: 0.75, amount: 0.7 },
  },
  'polaris-mini': {
    blur: { width: 0.0022, middle: 0.45, corners: 0.7 },
    vignette: 0.6,
    glow: { amount: 0.2, width: 0.015 },
    grain: { amount: 0.018, size: 1 / 600, colour: 0 },
    frame: 'instant',
  },
  'g-series-7x': {
    blur: { width: 1 / 700, middle: 0, corners: 0 },
    sensor: { pixels: 1000, noise: 0.05 },
    flash: 0.7,
    halo: { amount: 1.2, width: 0.0035, colour: [0.4, 0.16, 1] },
    date: 'sensor',
  },
  'rx-compact-one': { vignette: 1.1, grain: { amount: 0.035, size: 1 / 1200, colour: 0.3 } },
  'fx-retro-100': {
    blur: { width: 0.002, middle: 0.15, corners: 0.3 },
    vignette: 0.4,
    glow: { amount: 0.25, width: 0.02 },
    grain: { amount: 0.03, size: 1 / 900, colour: 0.3 },
  },
  'gr-street': {
    blur: { width: 0.0022, middle: 0.45, corners: 0.45 },
    glow: { amount: 0.35, width: 0.02 },
    vignette: 0.8,
    grain: { amount: 0.018, size: 1 / 900, colour: 0 },
    frame: 'deckle',
  },
  'handycam-retro': tape,
  'cine-eight': {
    blur: { width: 0.0028, middle: 0.5, corners: 0.9 },
    vignette: 1.1,
    glow: { amount: 0.2, width: 0.02 },
    halo: { amount: 0.5, width: 0.008, colour: red },
    grain: { amount: 0.065, size: 1 / 520, colour: 0.4 },
    dust: { specks: 14, hairs: 2 },
    frame: 'gate',
    leaks: { chance: 0.5, amount: 0.55 },
  },
  'vhs-wave': { ...tape, tape: { lines: 260, dots: 400, colours: 26 } },
  'cinema-pro': {
    glow: { amount: 0.18, width: 0.03 },
    halo: { amount: 2.4, width: 0.009, colour: [1, 0.2, 0.05] },
    vignette: 0.6,
    grain: { amount: 0.05, size: 1 / 1000, colour: 0.4 },
  },
} satisfies Record<string, OldCamera>

export type CameraId = keyof typeof cameras
export const oldCameras: Readonly<Record<CameraId, OldCamera>> = cameras
export const isCameraId = (id: string | null): id is CameraId => id !== null && Object.hasOwn(oldCameras, id)
