import { cellsOf } from '@/gui_collage/layout/cells'
import { buildFreeLayout, type CollageLayout, type Point } from '@/gui_collage/layout/collageLayout'
import type { CanvasRatio, Size } from '@/gui_collage/layout/collageStyle'
import type { FaceBox } from '@/media/faces/faceBoxes'

/** The layouts for so many photos, and the free one. */
export const getMatchingCollages = (catalogue: readonly CollageLayout[], count: number): CollageLayout[] => [
  ...catalogue.filter(({ isFree, frames }) => !isFree && frames.length === count),
  buildFreeLayout(count),
]

interface Subject extends Size {
  readonly faces?: readonly FaceBox[]
}

/** The smallest box around all faces, in shares of the photo; null without any. */
function faceArea(faces: readonly FaceBox[] = []): FaceBox | null {
  if (!faces.length) return null
  const x = Math.min(...faces.map((face) => face.x))
  const y = Math.min(...faces.map((face) => face.y))
  return {
    x,
    y,
    width: Math.max(...faces.map((face) => face.x + face.width)) - x,
    height: Math.max(...faces.map((face) => face.y + face.height)) - y,
  }
}

/** What should stand in the middle of a frame; null for a photo without faces. */
export function focusOf(faces: readonly FaceBox[]): Point | null {
  const area = faceArea(faces)
  return area && { x: area.x + area.width / 2, y: area.y + area.height / 2 }
}

/** How much a frame cuts off a photo: 0 nothing, and over 1 also of faces. */
function loss(frame: Size, { width, height, faces }: Subject): number {
  const shape = frame.width / frame.height / (width / height)
  const visible = { width: Math.min(1, shape), height: Math.min(1, 1 / shape) }
  const area = faceArea(faces)
  const cut = area ? Math.max(0, area.width - visible.width) + Math.max(0, area.height - visible.height) : 0
  return 1 - visible.width * visible.height + 4 * cut
}

/** The layout that cuts off least. Those whose sides can be moved go first. */
export function bestLayout(layouts: readonly CollageLayout[], photos: readonly Subject[], ratio: CanvasRatio | null) {
  const costs = layouts.map((layout) => {
    const cells = cellsOf({ layout, ratio })
    const areas = cells.map(({ width, height }) => width * height)
    // A photo that gets hardly any room is as bad as one that is cut.
    const uneven = 1 - Math.min(...areas) / Math.max(...areas)
    const lost = photos.reduce((sum, photo, index) => sum + loss(cells[index]!, photo), 0) / photos.length
    return lost + 0.15 * uneven + (layout.isFree ? 10 : layout.isComplex ? 0.3 : 0)
  })
  return layouts[costs.indexOf(Math.min(...costs))]!
}
