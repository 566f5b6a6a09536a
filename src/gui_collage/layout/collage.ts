import type { CollageLayout, Point } from '@/gui_collage/layout/collageLayout'
import type { CanvasRatio, CollageStyleSettings } from '@/gui_collage/layout/collageStyle'
import { clamp } from '@/platform/numbers'

/** The photo of a frame, and how it lies there. */
export interface FramePhoto {
  /** Its name in the project's folder. */
  readonly file: string
  readonly width: number
  readonly height: number
  /** 1 just covers the frame. */
  readonly scale: number
  /** How far it was moved, in shares of the frame. */
  readonly offset: Point
  /** In radians. */
  readonly rotation: number
  readonly mirrored: boolean
}

/** All that a person has arranged. Every change makes a new one. */
export interface Collage {
  readonly layout: CollageLayout
  readonly ratio: CanvasRatio | null
  readonly style: CollageStyleSettings
  /** One for each frame, in their order. */
  readonly photos: readonly FramePhoto[]
}

export const fitted = { scale: 1, offset: { x: 0, y: 0 }, rotation: 0, mirrored: false } as const

const [leastScale, mostScale] = [0.1, 10]

export const withPhoto = (collage: Collage, index: number, change: Partial<FramePhoto>): Collage => ({
  ...collage,
  photos: collage.photos.map((photo, at) => (at === index ? { ...photo, ...change } : photo)),
})

const changing =
  (change: (photo: FramePhoto) => Partial<FramePhoto>) =>
  (collage: Collage, index: number): Collage =>
    withPhoto(collage, index, change(collage.photos[index]!))

export const flipFrameImage = changing(({ mirrored }) => ({ mirrored: !mirrored }))
export const rotateFrameImage = changing(({ rotation }) => ({ rotation: rotation + Math.PI / 2 }))
export const zoomFrameImage = (factor: number) =>
  changing(({ scale }) => ({ scale: clamp(scale * factor, leastScale, mostScale) }))
/** By shares of the frame. */
export const moveFrameImage = (x: number, y: number) =>
  changing(({ offset }) => ({ offset: { x: offset.x + x, y: offset.y + y } }))

/** Two photos change places; each is fitted into its new frame. */
export function swapFrameImages(collage: Collage, one: number, other: number): Collage {
  const photos = [...collage.photos]
  photos[one] = { ...collage.photos[other]!, ...fitted }
  photos[other] = { ...collage.photos[one]!, ...fitted }
  return { ...collage, photos }
}

/** Another layout begins with fitted photos, and free frames with the shapes of their photos. */
export function switchCollageLayout(collage: Collage, layout: CollageLayout): Collage {
  const photos = collage.photos.map((photo) => ({ ...photo, ...fitted }))
  if (!layout.isFree) return { ...collage, layout, photos }
  const longer = Math.min(0.6, 1.4 / Math.sqrt(photos.length))
  const frames = layout.frames.map((frame, index) => {
    const { width, height } = photos[index]!
    const scale = longer / Math.max(width, height)
    return { ...frame, size: { width: width * scale, height: height * scale } }
  })
  return { ...collage, layout: { ...layout, frames }, photos }
}
