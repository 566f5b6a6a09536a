/*
 * Paints what shows only while a person edits, namely lines around frames and the photo under the
 * finger, and finds the place of a button within a frame. The functions share no state and work
 * only from what their caller hands them.
 */
import type { Lifted } from '@/gui_collage/canvas/gestures'
import type { Cell } from '@/gui_collage/layout/cells'
import type { Collage } from '@/gui_collage/layout/collage'
import type { Point } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { boundsOf, contains } from '@/gui_collage/layout/outlines'
import { inCell, type PaintContext, trace } from '@/gui_collage/paint/painter'

const swapTargetColor = 'rgb(255 136 51 / 40%)'

/** Paints which frame is chosen, or to which ones a photo can go. No saved picture has these lines. */
export function paintMarks(
  context: PaintContext,
  collage: Collage,
  cells: readonly Cell[],
  { selected, swapSource, accent }: { selected: number | null; swapSource: number | null; accent: string },
): void {
  for (const [index, cell] of cells.entries()) {
    // The accent goes before the swap colour; without a `swapSource`, the other frames get no
    // line.
    const color = index === selected ? accent : swapSource === null ? null : swapTargetColor
    if (!color) continue
    inCell(context, collage, cell, () => {
      trace(context, cell.outline)
      context.clip()
      // The clip hides the outer half of the line: a border of 0 gives 5, of which 2.5 are seen.
      context.lineWidth = Math.max(collage.style.borderWidth, 3) + 2
      context.strokeStyle = color
      context.stroke()
    })
  }
}

/** The carried photo under the finger, half as long as the canvas is wide. */
export function paintDragPreview(
  context: PaintContext,
  { ratio, style }: Collage,
  { point }: Lifted,
  picture: ImageBitmap,
  scale: number,
): void {
  const length = (canvasSizeFor(ratio).width / 2) * style.canvasZoom * scale
  const share = length / Math.max(picture.width, picture.height)
  const [width, height] = [picture.width * share, picture.height * share]
  context.save()
  context.globalAlpha = 0.7
  context.translate(point.x - width / 2, point.y - height / 2)
  context.beginPath()
  context.roundRect(0, 0, width, height, 8)
  // The shadow falls outside the photo, so it is painted before the clip. The inner save keeps it
  // from the drawing of the photo itself.
  context.save()
  context.shadowColor = 'rgb(0 0 0 / 50%)'
  context.shadowBlur = 25
  context.fill()
  context.restore()
  context.clip()
  context.drawImage(picture, 0, 0, width, height)
  context.restore()
}

/** The top left corner of a button of this size within a frame, near its lower left corner. */
export function photoEditButtonPlacement({ outline }: Pick<Cell, 'outline'>, size: number): Point {
  const { left, top, right, bottom } = boundsOf(outline)
  // Stays the bounds of the whole outline when neither size of square fits. Columns are tried from
  // the left, each from the bottom up, and the first fit wins.
  let box = { left, top, right, bottom }
  search: for (const side of [1.5 * size, 1.2 * size])
    for (let x = left; x <= right - side; x += 5)
      for (let y = bottom; y >= top + side; y -= 5) {
        const corners = [
          { x: x + 0.01, y: y - side },
          { x: x + side, y: y - side },
          { x: x + 0.01, y: y - 0.01 },
          { x: x + side, y: y - 0.01 },
        ]
        if (!corners.every((corner) => contains(outline, corner))) continue
        box = { left: x, top: y - side, right: x + side, bottom: y }
        break search
      }
  // A button of 40 stands 16.16 from the left of a square of 60, but only 8 in one of 48, where
  // the right side limits it.
  return {
    x: Math.max(box.left, Math.min(box.left + 0.404 * size, box.right - size)),
    y: Math.max(box.top, box.bottom - 1.333 * size),
  }
}
