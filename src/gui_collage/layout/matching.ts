import { cellsOf } from '@/gui_collage/layout/cells'
import { buildFreeLayout, type CollageLayout, type Point } from '@/gui_collage/layout/collageLayout'
import type { CanvasRatio, Size } from '@/gui_collage/layout/collageStyle'
import type { FaceBox } from '@/media/faces/faceBoxes'
import { clamp } from '@/platform/numbers'

/** The layouts for so many photos, and the free one. */
export const getMatchingCollages = (catalogue: readonly CollageLayout[], count: number): CollageLayout[] => [
  ...catalogue.filter(({ isFree, frames }) => !isFree && frames.length === count),
  buildFreeLayout(count),
]

interface Subject extends Size {
  /** Absent while nobody has looked for them. */
  readonly faces?: readonly FaceBox[]
}

/** How far hair, ears and chin reach beyond a face, in shares of its size. */
const head = { above: 0.45, below: 0.2, beside: 0.25 }

/** Where people mostly stand. */
const likelyHeads: FaceBox = { x: 0.15, y: 0.15, width: 0.7, height: 0.7 }

/** The smallest box around all heads, in shares of the photo; null without any. */
function headArea(faces: readonly FaceBox[]): FaceBox | null {
  if (!faces.length) return null
  const edge = (one: (...values: number[]) => number, of: (face: FaceBox) => number) =>
    clamp(one(...faces.map(of)), 0, 1)
  const x = edge(Math.min, (face) => face.x - head.beside * face.width)
  const y = edge(Math.min, (face) => face.y - head.above * face.height)
  return {
    x,
    y,
    width: edge(Math.max, (face) => face.x + (1 + head.beside) * face.width) - x,
    height: edge(Math.max, (face) => face.y + (1 + head.below) * face.height) - y,
  }
}

/** What should stand in the middle of a frame; null for a photo without faces. */
export function focusOf(faces: readonly FaceBox[]): Point | null {
  const area = headArea(faces)
  return area && { x: area.x + area.width / 2, y: area.y + area.height / 2 }
}

/** How much a frame cuts off a photo: 0 nothing, and over 1 also of heads. */
function loss(frame: Size, { width, height, faces }: Subject): number {
  const shape = frame.width / frame.height / (width / height)
  const visible = { width: Math.min(1, shape), height: Math.min(1, 1 / shape) }
  const area = faces ? headArea(faces) : likelyHeads
  const cut = area ? Math.max(0, area.width - visible.width) + Math.max(0, area.height - visible.height) : 0
  return 1 - visible.width * visible.height + 4 * cut
}

const sum = (numbers: readonly number[]): number => numbers.reduce((one, other) => one + other, 0)

/** Photos leave the order in which they were picked only for a better fit than this. */
const worthIt = 0.03

/** The place among the frames for each photo: those change places that both fit better then. */
function suitedPlaces(costs: readonly (readonly number[])[]): number[] {
  const places = costs.map((_, photo) => photo)
  const gain = (one: number, other: number) => {
    const [a, b] = [places[one]!, places[other]!]
    return costs[one]![a]! + costs[other]![b]! - costs[one]![b]! - costs[other]![a]!
  }
  for (let hasChanged = true; hasChanged; ) {
    hasChanged = false
    for (let one = 0; one < places.length; one++)
      for (let other = one + 1; other < places.length; other++) {
        if (gain(one, other) <= worthIt) continue
        ;[places[one], places[other]] = [places[other]!, places[one]!]
        hasChanged = true
      }
  }
  return places
}

interface Suited {
  layout: CollageLayout
  /** How much it cuts off a photo on average. */
  lost: number
}

function suit(layout: CollageLayout, photos: readonly Subject[], ratio: CanvasRatio | null): Suited {
  const cells = cellsOf({ layout, ratio })
  const costs = photos.map((photo) => cells.map((cell) => loss(cell, photo)))
  const places = layout.isFree ? photos.map((_, index) => index) : suitedPlaces(costs)
  return {
    layout: layout.isFree ? layout : { ...layout, frames: places.map((place) => layout.frames[place]!) },
    lost: sum(places.map((place, photo) => costs[photo]![place]!)) / photos.length,
  }
}

/** The layout with its frames in the order of the photos that suit them: wide ones get the wide frames. */
export const suitedLayout = (layout: CollageLayout, photos: readonly Subject[], ratio: CanvasRatio | null) =>
  suit(layout, photos, ratio).layout

/** The layout that cuts off least, suited to the photos. Those whose sides can be moved go first. */
export function bestLayout(layouts: readonly CollageLayout[], photos: readonly Subject[], ratio: CanvasRatio | null) {
  const candidates = layouts.map((one) => {
    const { layout, lost } = suit(one, photos, ratio)
    const areas = cellsOf({ layout, ratio }).map(({ width, height }) => width * height)
    // A photo that gets hardly any room is as bad as one that is cut.
    const uneven = 1 - Math.min(...areas) / Math.max(...areas)
    return { layout, cost: lost + 0.15 * uneven + (layout.isFree ? 10 : layout.isComplex ? 0.3 : 0) }
  })
  return candidates.reduce((best, one) => (one.cost < best.cost ? one : best)).layout
}
