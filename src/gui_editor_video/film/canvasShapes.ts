import type { VideoProjectDocument } from '@/engine/film/film'

/** Width over height of the shapes that a film can get; `original` is that of its first clip. */
export const canvasShapes = {
  original: null,
  oneOne: 1,
  fourFive: 4 / 5,
  nineSixteen: 9 / 16,
  sixteenNine: 16 / 9,
  fourThree: 4 / 3,
  threeTwo: 3 / 2,
} as const
export type CanvasShape = keyof typeof canvasShapes

/** Sizes are whole pixels, so shapes are met only nearly. */
const nearly = 0.005

/** A film's size in another shape: its shorter side stays as long as it is. */
export function sizeInShape({ videoClips, canvasWidth, canvasHeight }: VideoProjectDocument, shape: CanvasShape) {
  const [first] = videoClips
  const ratio = canvasShapes[shape] ?? (first && first.sourceWidth / first.sourceHeight)
  if (!ratio) return { width: canvasWidth, height: canvasHeight }
  const side = Math.min(canvasWidth, canvasHeight)
  return { width: Math.round(side * Math.max(1, ratio)), height: Math.round(side / Math.min(1, ratio)) }
}

/** The shape that a film has; null for one that is not offered. */
export function shapeOf(film: VideoProjectDocument): CanvasShape | null {
  const names = Object.keys(canvasShapes) as CanvasShape[]
  const isSame = (shape: CanvasShape) => {
    const { width, height } = sizeInShape(film, shape)
    return Math.abs((width / height / film.canvasWidth) * film.canvasHeight - 1) < nearly
  }
  return names.find(isSame) ?? null
}
