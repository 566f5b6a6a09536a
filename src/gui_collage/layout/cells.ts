import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import type { Point } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor, type Size } from '@/gui_collage/layout/collageStyle'
import {
  boundsOf,
  contains,
  frameOutlinePath,
  hasArcEdge,
  roundedOutline,
  withSidesMoved,
} from '@/gui_collage/layout/outlines'

/** A frame as it stands on the canvas. Its shape counts from its middle. */
export interface Cell extends Size {
  readonly name: string
  readonly centre: Point
  /** In radians, of free frames. */
  readonly turn: number
  readonly outline: readonly Point[]
}

const rectangle = ({ width, height }: Size): Point[] => [
  { x: -width / 2, y: -height / 2 },
  { x: width / 2, y: -height / 2 },
  { x: width / 2, y: height / 2 },
  { x: -width / 2, y: height / 2 },
]

/**
 * How far each frame keeps from its outline, so that all gaps are equally wide: as much as the frames of an even grid lose
 * when they are scaled.
 */
const gapOf = ({ width, height }: Size, count: number, cellScale: number): number =>
  ((1 - cellScale) / 2) * (Math.min(width, height) / Math.ceil(Math.sqrt(count)))

/** The frames of a collage without their corners cut. Without a `cellScale` they fill their outlines. */
export function cellsOf({ layout, ratio }: Pick<Collage, 'layout' | 'ratio'>, cellScale = 1): Cell[] {
  const canvas = canvasSizeFor(ratio)
  const { width, height } = canvas
  if (layout.isFree)
    return layout.frames.map(({ name, centre, size, frameScale, rotation }) => {
      const length = Math.min(width, height) * frameScale * cellScale
      const own = { width: size.width * length, height: size.height * length }
      const place = { x: centre.x * width, y: centre.y * height }
      return { name, centre: place, turn: rotation, ...own, outline: rectangle(own) }
    })
  const gap = gapOf(canvas, layout.frames.length, cellScale)
  return layout.frames.map((frame) => {
    const whole = frameOutlinePath(frame, layout.vertices, width, height)
    const room = boundsOf(whole)
    const inset = Math.min(gap, 0.35 * Math.min(room.right - room.left, room.bottom - room.top))
    const points = inset > 0 ? withSidesMoved(whole, () => -inset) : whole
    const { left, top, right, bottom } = boundsOf(points)
    const centre = { x: (left + right) / 2, y: (top + bottom) / 2 }
    const outline = points.map(({ x, y }) => ({ x: x - centre.x, y: y - centre.y }))
    return { name: frame.name, centre, turn: 0, width: right - left, height: bottom - top, outline }
  })
}

/** The frames with round corners where the layout and the style have them. */
export function roundedCells(collage: Collage, sharp: boolean): Cell[] {
  const { layout, style } = collage
  const radius = sharp ? 0 : layout.isComplex ? 1 : style.cornerRadius
  return cellsOf(collage, style.cellScale).map((cell, index) =>
    !layout.isFree && hasArcEdge(layout.frames[index]!)
      ? cell
      : { ...cell, outline: roundedOutline(cell.outline, radius) },
  )
}

export const turned = ({ x, y }: Point, angle: number): Point => ({
  x: x * Math.cos(angle) - y * Math.sin(angle),
  y: x * Math.sin(angle) + y * Math.cos(angle),
})

/** A place on the canvas as it counts before the zoom. */
function unzoomCanvasPoint({ ratio, style }: Collage, { x, y }: Point): Point {
  const { width, height } = canvasSizeFor(ratio)
  return { x: width / 2 + (x - width / 2) / style.canvasZoom, y: height / 2 + (y - height / 2) / style.canvasZoom }
}

function zoomCanvasPoint({ ratio, style }: Collage, { x, y }: Point): Point {
  const { width, height } = canvasSizeFor(ratio)
  return { x: width / 2 + (x - width / 2) * style.canvasZoom, y: height / 2 + (y - height / 2) * style.canvasZoom }
}

/** A place on the canvas as it counts from the middle of a frame. */
export function placeInCell(collage: Collage, cell: Cell, point: Point): Point {
  const { x, y } = unzoomCanvasPoint(collage, point)
  return turned({ x: x - cell.centre.x, y: y - cell.centre.y }, -cell.turn)
}

/** The other way round. */
export function placeOnCanvas(collage: Collage, cell: Cell, point: Point): Point {
  const { x, y } = turned(point, cell.turn)
  return zoomCanvasPoint(collage, { x: cell.centre.x + x, y: cell.centre.y + y })
}

/** The topmost frame under a place on the canvas. The gaps belong to their frames. */
export function frameIndexAt(collage: Collage, point: Point): number | null {
  const cells = cellsOf(collage, collage.layout.isFree ? collage.style.cellScale : 1)
  const index = cells.findLastIndex((cell) => contains(cell.outline, placeInCell(collage, cell, point)))
  return index < 0 ? null : index
}

/** Where a photo lies in its frame: its middle from the frame's middle, and the length of one of its pixels. */
export interface PhotoPlace extends Point {
  readonly scale: number
}

/** A little more than covers the frame, so that no edge shows. */
const overscan = 1.01

/** Covers the frame, with what matters in the photo as near to the middle as it can get; then what a person has changed. */
export function fitFrameImage(cell: Size, photo: FramePhoto, focus: Point = { x: 0.5, y: 0.5 }): PhotoPlace {
  const { width, height, rotation, mirrored } = photo
  const [cosine, sine] = [Math.abs(Math.cos(rotation)), Math.abs(Math.sin(rotation))]
  // The frame as the turned photo sees it.
  const box = {
    width: cosine * cell.width + sine * cell.height,
    height: sine * cell.width + cosine * cell.height,
  }
  const scale = Math.max(box.width / width, box.height / height) * overscan
  const room = (length: number, least: number) => Math.max(0, (length * scale - least) / 2)
  const towards = (share: number, length: number, most: number) =>
    Math.min(most, Math.max(-most, (0.5 - share) * length * scale))
  const shift = turned(
    {
      x: towards(focus.x, width, room(width, box.width)) * (mirrored ? -1 : 1),
      y: towards(focus.y, height, room(height, box.height)),
    },
    rotation,
  )
  return {
    x: (shift.x + photo.offset.x * cell.width) * photo.scale,
    y: (shift.y + photo.offset.y * cell.height) * photo.scale,
    scale: scale * photo.scale,
  }
}

/** The offset that brings the photo's middle to `place`. */
export function offsetFor(cell: Size, photo: FramePhoto, place: Point, focus?: Point): Point {
  const { x, y } = fitFrameImage(cell, { ...photo, offset: { x: 0, y: 0 } }, focus)
  return { x: (place.x - x) / photo.scale / cell.width, y: (place.y - y) / photo.scale / cell.height }
}
