/*
 * Makes painters for the lines and shades that lie over a picture: guides, snap marks, stretch
 * shapes and a dimmed surround. The outer call fixes what to draw, and the returned painter gets
 * the canvas and its size, so places are worked out anew for the size at hand. Straight lines go
 * through one helper that starts its own path.
 */
import type { Painter } from '@/gui_widgets/animated/Painting'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

function strokeLines(
  canvas: CanvasRenderingContext2D,
  lines: readonly (readonly [number, number, number, number])[],
): void {
  // Drops the path of the call before; without this, earlier lines would be stroked again in the
  // colour of the later ones.
  canvas.beginPath()
  for (const [fromX, fromY, toX, toY] of lines) {
    canvas.moveTo(fromX, fromY)
    canvas.lineTo(toX, toY)
  }
  canvas.stroke()
}

export interface GuideLine {
  direction: 'vertical' | 'horizontal'
  /** Its place as a share of the width or height. */
  at: number
  highlighted: boolean
}

export const guideLines =
  (guides: readonly GuideLine[], highlight: string): Painter =>
  (canvas, width, height) => {
    canvas.lineWidth = 1.5
    for (const { direction, at, highlighted } of guides) {
      canvas.strokeStyle = highlighted ? highlight : '#e91e63'
      // A vertical guide at 0.25 on a canvas 400 wide runs from top to bottom at x = 100.
      strokeLines(canvas, [
        direction === 'vertical' ? [at * width, 0, at * width, height] : [0, at * height, width, at * height],
      ])
    }
  }

export type SnapGuide = 'centerX' | 'centerY' | 'leftEdge' | 'rightEdge' | 'topEdge' | 'bottomEdge'
const snapMark = 32

/** Where something that is moved has snapped: short marks for the middle, a full line for an edge. */
export const snapGuides =
  (active: ReadonlySet<SnapGuide>, color: string, cap: CanvasLineCap): Painter =>
  (canvas, width, height) => {
    const [x, y] = [width / 2, height / 2]
    // Marks start at the borders and leave the middle free: at a height of 200 those for `centerX`
    // cover 0 to 32 and 168 to 200. Edge lines lie half a unit inside the border.
    const lines: Record<SnapGuide, [number, number, number, number][]> = {
      centerX: [
        [x, 0, x, snapMark],
        [x, height - snapMark, x, height],
      ],
      centerY: [
        [0, y, snapMark, y],
        [width - snapMark, y, width, y],
      ],
      leftEdge: [[0.5, 0, 0.5, height]],
      rightEdge: [[width - 0.5, 0, width - 0.5, height]],
      topEdge: [[0, 0.5, width, 0.5]],
      bottomEdge: [[0, height - 0.5, width, height - 0.5]],
    }
    Object.assign(canvas, { lineWidth: 3.5, strokeStyle: color, lineCap: cap })
    for (const guide of active) strokeLines(canvas, lines[guide])
  }

export type StretchMode =
  | 'stretchLinearHor'
  | 'stretchLinearVer'
  | 'stretchLinear'
  | 'stretchCircular'
  | 'stretchCurvyInwards'
  | 'stretchCurvyOutwards'
  | 'cropRect'
  | 'slideHor'

/** The bulge of the curvy guides, in pixels. */
const curve = 60

export const stretchGuide =
  (mode: StretchMode, { x, y, width: across, height: down }: Box, color: string): Painter =>
  (canvas, width, height) => {
    const [right, bottom] = [x + across, y + down]
    Object.assign(canvas, { strokeStyle: color, lineWidth: 2 })
    // Needed by the cases that add ellipses directly; the helpers for lines and for the cutout
    // begin a path themselves.
    canvas.beginPath()
    switch (mode) {
      case 'stretchLinearHor':
        return strokeLines(canvas, [
          [x, 0, x, height],
          [right, 0, right, height],
        ])
      case 'stretchLinearVer':
        return strokeLines(canvas, [
          [0, y, width, y],
          [0, bottom, width, bottom],
        ])
      case 'slideHor':
        return strokeLines(canvas, [[0, y + down / 2, width, y + down / 2]])
      case 'stretchCircular':
        canvas.ellipse(x + across / 2, y + down / 2, across / 2, down / 2, 0, 0, 2 * Math.PI)
        return canvas.stroke()
      case 'stretchCurvyInwards':
      case 'stretchCurvyOutwards': {
        const inwards = mode === 'stretchCurvyInwards'
        // Half an ellipse from the top to the bottom of the box's left side; the last argument
        // picks the side it bulges to. Inwards it runs clockwise through the right, so with x =
        // 100 it reaches 130. The arc on the right side takes the opposite direction to mirror it.
        canvas.ellipse(x, y + down / 2, curve / 2, down / 2, 0, -Math.PI / 2, Math.PI / 2, !inwards)
        // Lifts the pen to the top of the second arc, as otherwise a straight line would join it
        // to the end of the first.
        canvas.moveTo(right, y)
        canvas.ellipse(right, y + down / 2, curve / 2, down / 2, 0, -Math.PI / 2, Math.PI / 2, inwards)
        return canvas.stroke()
      }
      case 'cropRect':
        // Dims first, so that the frame lies over the shade and keeps its full colour.
        cutout({ x, y, width: across, height: down }, 'rgb(0 0 0 / 45%)')(canvas, width, height)
        return canvas.strokeRect(x, y, across, down)
      case 'stretchLinear':
        return canvas.strokeRect(x, y, across, down)
    }
  }

/** Dims everything but one box. */
export const cutout =
  (box: Box, shade = 'rgb(0 0 0 / 50%)'): Painter =>
  (canvas, width, height) => {
    canvas.beginPath()
    canvas.rect(0, 0, width, height)
    canvas.rect(box.x, box.y, box.width, box.height)
    canvas.fillStyle = shade
    // By the even-odd rule a point inside both rectangles is left unfilled, which keeps the box
    // clear.
    canvas.fill('evenodd')
  }
