import { type Cell, cellsOf, fitFrameImage } from '@/gui_collage/layout/cells'
import { fitted } from '@/gui_collage/layout/collage'
import { buildFreeLayout, type CollageLayout, type Point } from '@/gui_collage/layout/collageLayout'
import type { CanvasRatio, Size } from '@/gui_collage/layout/collageStyle'
import { contains, signedArea } from '@/gui_collage/layout/outlines'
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

/** What belongs to a face that must stay whole, as far as the photo has it. */
function headOf({ x, y, width, height }: FaceBox): FaceBox {
  const [left, right] = [x - head.beside * width, x + (1 + head.beside) * width].map((at) => clamp(at, 0, 1))
  const [top, bottom] = [y - head.above * height, y + (1 + head.below) * height].map((at) => clamp(at, 0, 1))
  return { x: left!, y: top!, width: right! - left!, height: bottom! - top! }
}

/** What should stand in the middle of a frame; null for a photo without faces. */
export function focusOf(faces: readonly FaceBox[]): Point | null {
  if (!faces.length) return null
  const heads = faces.map(headOf)
  const middle = (from: (one: FaceBox) => number, to: (one: FaceBox) => number) =>
    (Math.min(...heads.map(from)) + Math.max(...heads.map(to))) / 2
  return {
    x: middle(
      ({ x }) => x,
      ({ x, width }) => x + width,
    ),
    y: middle(
      ({ y }) => y,
      ({ y, height }) => y + height,
    ),
  }
}

/** Places all over a round head, in shares of its box: so close together that half a cheek counts. */
const headPlaces: readonly Point[] = Array.from({ length: 81 }, (_, at) => ({
  x: ((at % 9) + 0.5) / 9,
  y: (Math.floor(at / 9) + 0.5) / 9,
})).filter(({ x, y }) => Math.hypot(x - 0.5, y - 0.5) < 0.5)

/** How much a frame cuts off a photo: 0 nothing, and over 1 also of heads. A frame may be a triangle or round. */
function loss(cell: Cell, { width, height, faces }: Subject): number {
  const heads = faces ? faces.map(headOf) : [likelyHeads]
  const place = fitFrameImage(cell, { file: '', width, height, ...fitted }, (faces && focusOf(faces)) ?? undefined)
  const isCut = ({ x, y }: Point) =>
    !contains(cell.outline, {
      x: place.x + (x - 0.5) * width * place.scale,
      y: place.y + (y - 0.5) * height * place.scale,
    })
  const cutOf = ({ x, y, width: across, height: down }: FaceBox) =>
    headPlaces.filter((at) => isCut({ x: x + at.x * across, y: y + at.y * down })).length / headPlaces.length
  const visible = Math.abs(signedArea(cell.outline)) / (width * height * place.scale ** 2)
  return 1 - visible + 3 * Math.max(0, ...heads.map(cutOf))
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
