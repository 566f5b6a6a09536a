import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'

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

const quarter = Math.PI / 2

/** The nearest angle at which a clip stands straight, and whether it lies on its side there. */
export function straightened(rotation: number): { readonly angle: number; readonly isOnSide: boolean } {
  const quarters = Math.round(rotation / quarter)
  return { angle: quarters * quarter, isOnSide: quarters % 2 !== 0 }
}

/** How large the picture of a clip is as it stands, in pixels of its file. */
export function shownSize({ sourceWidth, sourceHeight, transform: { crop, rotation } }: TimelineItem) {
  const width = Math.round(sourceWidth * (crop.right - crop.left))
  const height = Math.round(sourceHeight * (crop.bottom - crop.top))
  return straightened(rotation).isOnSide ? { width: height, height: width } : { width, height }
}

/** Sizes are whole pixels, so shapes are met only nearly. */
const nearly = 0.005

/** A film's size in another shape: its shorter side stays as long as it is. */
export function sizeInShape({ videoClips, canvasWidth, canvasHeight }: VideoProjectDocument, shape: CanvasShape) {
  const first = videoClips[0] && shownSize(videoClips[0])
  const ratio = canvasShapes[shape] ?? (first && first.width / first.height)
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
