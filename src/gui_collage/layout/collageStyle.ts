import { clamp } from '@/platform/numbers'

/** The look that all frames of a collage share. Lengths count on a canvas of `canvasLength`. */
export interface CollageStyleSettings {
  /** How much of the canvas all frames together fill. */
  readonly canvasZoom: number
  /** How much of its outline each frame fills: below 1 there are gaps. */
  readonly cellScale: number
  readonly cornerRadius: number
  /** No line at 0. It also scales the border of a frame style. */
  readonly borderWidth: number
  /** As "#rrggbb". */
  readonly borderColor: string
  /** Either this or a picture lies behind the frames. */
  readonly backgroundColor: string | null
  readonly backgroundImagePath: string | null
  /** By name; null is a plain line. */
  readonly frameStyle: string | null
}

export const plainStyle: CollageStyleSettings = {
  canvasZoom: 1,
  cellScale: 1,
  cornerRadius: 1,
  borderWidth: 3,
  borderColor: '#ffffff',
  backgroundColor: null,
  backgroundImagePath: null,
  frameStyle: null,
}

/** Setting a colour takes the picture away, and the other way round. */
export function updateLayoutStyle(
  style: CollageStyleSettings,
  changes: Partial<CollageStyleSettings>,
): CollageStyleSettings {
  const next = { ...style, ...changes }
  return {
    ...next,
    cellScale: clamp(next.cellScale, 0.1, 1),
    ...(changes.backgroundColor && { backgroundImagePath: null }),
    ...(changes.backgroundImagePath && { backgroundColor: null }),
  }
}

/** The values of the margin sliders, each from -50 to 50. */
export interface Margins {
  readonly outside: number
  readonly inside: number
  readonly radius: number
}

const most = { radius: 50, gap: 0.3, margin: 0.4 }
const shareOf = (slider: number): number => (slider + 50) / 100
const sliderOf = (share: number): number => clamp(Math.round(share * 100 - 50), -50, 50)

export const marginsOf = ({ canvasZoom, cellScale, cornerRadius }: CollageStyleSettings): Margins => ({
  outside: sliderOf((canvasZoom - (1 - most.margin)) / most.margin),
  inside: sliderOf((1 - cellScale) / most.gap),
  radius: sliderOf(cornerRadius / most.radius),
})

export const styleOfMargins = ({ outside, inside, radius }: Margins) => ({
  canvasZoom: 1 - most.margin + shareOf(outside) * most.margin,
  cellScale: 1 - shareOf(inside) * most.gap,
  cornerRadius: shareOf(radius) * most.radius,
})

/** A frame style with wide borders needs gaps for them. */
export const cellScaleFor = (minInsideBorder: number | null, cellScale: number): number =>
  minInsideBorder === null ? cellScale : Math.min(cellScale, clamp(1 - most.gap * minInsideBorder, 1 - most.gap, 1))

export const canvasRatios = {
  ratio3to4: { width: 3, height: 4 },
  ratio4to3: { width: 4, height: 3 },
  ratio4to5: { width: 4, height: 5 },
  ratio5to4: { width: 5, height: 4 },
  ratio2to3: { width: 2, height: 3 },
  ratio3to2: { width: 3, height: 2 },
  ratio9to16: { width: 9, height: 16 },
  ratio16to9: { width: 16, height: 9 },
  ratio1to2: { width: 1, height: 2 },
  ratioHeader: { width: 4, height: 1 },
  ratioPortrait: { width: 3, height: 4 },
  ratioSquare: { width: 1, height: 1 },
} as const
export type CanvasRatio = keyof typeof canvasRatios

/** The longer side of every canvas. Screens and saved pictures only scale it, so that a collage looks the same on all. */
export const canvasLength = 360

export interface Size {
  readonly width: number
  readonly height: number
}

/** The canvas of a ratio; without one it is a square. */
export function canvasSizeFor(ratio: CanvasRatio | null): Size {
  const { width, height } = canvasRatios[ratio ?? 'ratioSquare']
  const longer = Math.max(width, height)
  return { width: (canvasLength * width) / longer, height: (canvasLength * height) / longer }
}
