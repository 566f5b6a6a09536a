import { clamp } from '@/platform/numbers'

/** In pixels a second, as all zooms. */
export const usualZoom = 50
const [smallest, largest, step] = [9, 399, 3]

/** While fingers zoom, the timeline follows them exactly. */
export const zoomWithin = (zoom: number): number => clamp(zoom, smallest, largest)

/** Where the zoom rests. */
export const restingZoom = (zoom: number): number => clamp(Math.round(zoom / step) * step, smallest, largest)

const rulerSteps = [
  { zoom: 150, labelEvery: 1, step: 0.25 },
  { zoom: 60, labelEvery: 1, step: 0.5 },
  { zoom: 20, labelEvery: 5, step: 1 },
  { zoom: 7, labelEvery: 30, step: 5 },
  { zoom: 0, labelEvery: 60, step: 10 },
]

/** Seconds between two ticks of the ruler, and between two labelled ones. */
export function rulerStepsAt(zoom: number): { step: number; labelEvery: number } {
  const { step, labelEvery } = rulerSteps.find((steps) => zoom >= steps.zoom)!
  return { step, labelEvery }
}
