import { StrokeHistory } from '@/editing/canvas/strokeHistory'
import type { Point } from '@/gui_widgets/images/panZoom'

/** How a person marks: `erase` takes marks away, `touch` takes the whole thing under the finger. */
export type MarkTool = 'brush' | 'erase' | 'lasso' | 'touch'

/** One stroke, lasso or touched thing. Places are shares of the picture's width and height. */
export interface Mark {
  readonly tool: MarkTool
  readonly points: readonly Point[]
  /** Of a stroke, as a share of the picture's longer side. */
  readonly width: number
  /** What was found under a touch; its alpha is what counts. */
  readonly thing?: Thing
  /** A second touch on the same thing means a part of it, which takes its place. */
  readonly instead?: Mark
  /** Takes away all that was marked before it. */
  readonly wipes?: boolean
}

export interface Thing {
  readonly mask: ImageBitmap
  /** How much of the picture it covers. */
  readonly share: number
}

/** What is marked on the picture, each mark to be taken back alone. */
export class Marks extends StrokeHistory<Mark> {
  override get shown(): readonly Mark[] {
    const before = super.shown
    const counting = before.slice(before.findLastIndex(({ wipes }) => wipes) + 1)
    const replaced = new Set(counting.map(({ instead }) => instead))
    return counting.filter((mark) => !replaced.has(mark))
  }

  /** Whether nothing is marked: also when all of it was taken away again. */
  get isEmpty(): boolean {
    return !this.shown.some(({ tool }) => tool !== 'erase')
  }

  /** Whether they say to the pixel what is meant: rough strokes alone don't. */
  get isExact(): boolean {
    return this.shown.some(({ tool }) => tool === 'touch' || tool === 'erase')
  }
}

interface Size {
  readonly width: number
  readonly height: number
}

type Canvas = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Draws marks, all in one colour, on a canvas in the shape of the picture. */
export function paintMarks(canvas: Canvas, { width, height }: Size, marks: readonly Mark[], colour: string): void {
  Object.assign(canvas, { fillStyle: colour, strokeStyle: colour, lineCap: 'round', lineJoin: 'round' })
  for (const mark of marks) {
    canvas.globalCompositeOperation = mark.tool === 'erase' ? 'destination-out' : 'source-over'
    if (mark.thing) canvas.drawImage(mark.thing.mask, 0, 0, width, height)
    else paintStroke(canvas, { width, height }, mark)
  }
  if (marks.some(({ thing }) => thing)) {
    canvas.globalCompositeOperation = 'source-in'
    canvas.fillRect(0, 0, width, height)
  }
  canvas.globalCompositeOperation = 'source-over'
}

function paintStroke(canvas: Canvas, { width, height }: Size, { tool, points, width: thickness }: Mark): void {
  const [first] = points
  if (!first) return
  canvas.beginPath()
  // A line that goes nowhere would not be drawn, and a tap makes a dot.
  canvas.moveTo(first.x * width - 0.01, first.y * height)
  for (const { x, y } of points) canvas.lineTo(x * width, y * height)
  canvas.lineWidth = thickness * Math.max(width, height)
  if (tool === 'lasso') canvas.fill()
  else canvas.stroke()
}

/** Masks are drawn at most so large: what they are for looks at the picture's own edges. */
const mostSide = 2048

export function maskSize({ width, height }: Size): Size {
  const scale = Math.min(1, mostSide / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** What a finger leaves at the edges when it rubs out a mark, as a share of that mark or, of a large one, of this. */
const crumbs = 0.02
const largeMark = 0.1

/** A stroke that takes marks away, as it counts; null when it lies beside all of them. */
export function takingAway(picture: Size, shown: readonly Mark[], stroke: Mark): Mark | null {
  const [before, after] = [amountOf(picture, shown), amountOf(picture, [...shown, stroke])]
  if (after === before) return null
  const { width, height } = maskSize(picture)
  const marked = amountOf(
    picture,
    shown.filter(({ tool }) => tool !== 'erase'),
  )
  return { ...stroke, wipes: after < crumbs * Math.min(marked, largeMark * width * height) }
}

/** How many places of the mask are marked. */
function amountOf(picture: Size, marks: readonly Mark[]): number {
  const { width, height } = maskSize(picture)
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  paintMarks(context, { width, height }, marks, 'white')
  const { data } = context.getImageData(0, 0, width, height)
  let amount = 0
  for (let at = 3; at < data.length; at += 4) if (data[at]! > 127) amount++
  return amount
}

/** What is marked as a picture in the shape of the edited one: white on black. */
export function maskOf(picture: Size, marks: readonly Mark[]): Promise<Blob> {
  const size = maskSize(picture)
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = canvas.getContext('2d')!
  paintMarks(context, size, marks, 'white')
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = 'black'
  context.fillRect(0, 0, size.width, size.height)
  return canvas.convertToBlob({ type: 'image/png' })
}
