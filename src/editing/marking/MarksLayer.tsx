/*
 * Turns strokes over the picture into marks. The stroke under way lives in a ref and is painted
 * straight onto the canvas, so it needs no render. Only `end` hands it on: to `marks`, whose
 * change then repaints the whole list, or to `onTouch` when the tool is touch.
 */
import { useLayoutEffect, useRef } from 'react'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { useStrokes } from '@/editing/canvas/useStrokes'
import { Loupe, type LoupeHandle } from '@/editing/marking/Loupe'
import { MarkingCross } from '@/editing/marking/MarkingCross'
import { useMarkable } from '@/editing/marking/markable'
import { type Mark, type Marks, type MarkTool, maskSize, paintMarks, takingAway } from '@/editing/marking/marks'
import styles from '@/editing/marking/mask.module.css'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useValue } from '@/platform/notifier'

const markColour = '#f44336'

interface MarksLayerProps {
  marks: Marks
  tool: MarkTool
  /** Of the brush, in pixels of the screen: one paints finely by looking closely. */
  brush: number
  onTouch: (at: Point) => void
}

/** The marks over the picture, where a finger makes new ones. */
export function MarksLayer({ marks, tool, brush, onTouch }: MarksLayerProps) {
  const { picture, overlay } = useMarkable()
  const shown = useValue(picture.shown)
  const changes = useValue(marks.changes)
  const canvas = useRef<HTMLCanvasElement>(null)
  const loupe = useRef<LoupeHandle>(null)
  const drawn = useRef<Mark | null>(null)
  // A new width or height empties a canvas element, so the effect below repaints for these too.
  // Without a picture the size is 1 by 1.
  const { width, height } = maskSize(shown ?? { width: 1, height: 1 })

  const paint = (list: readonly Mark[], fresh: boolean) => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    if (fresh) context.clearRect(0, 0, width, height)
    paintMarks(context, { width, height }, list, markColour)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: painted anew when the marks or the canvas change
  useLayoutEffect(() => paint(marks.shown, true), [changes, width, height])

  // Measured against the marks without this stroke, so it has to run before `marks.add`.
  const countingOf = (stroke: Mark) =>
    stroke.tool === 'erase' ? takingAway({ width, height }, marks.shown, stroke) : stroke
  useStrokes({
    start(at, event) {
      if (tool === 'touch') {
        drawn.current = { tool, points: [at], width: 0 }
      } else {
        const { width: across, height: down } = overlay!.getBoundingClientRect()
        // A share of the longer side, so it fits any size of mask: 50 pixels on an overlay 500 by
        // 250 give 0.1, which is 200 on a mask 2000 wide.
        drawn.current = { tool, points: [at], width: brush / Math.max(across, down) }
        paint([drawn.current], false)
      }
      loupe.current?.show(event, canvas.current)
    },
    move(points, event) {
      const mark = drawn.current
      if (!mark) return
      // The new piece starts at the last known point, or gaps would show between moves.
      const last = mark.points.at(-1)!
      drawn.current = { ...mark, points: tool === 'touch' ? points.slice(-1) : [...mark.points, ...points] }
      // Each point changes the whole area that a lasso fills, so the old shape must be cleared
      // first; a brush stroke just grows by a piece.
      if (tool === 'lasso') paint([...marks.shown, drawn.current], true)
      else if (tool !== 'touch') paint([{ ...mark, points: [last, ...points] }], false)
      loupe.current?.show(event, canvas.current)
    },
    end() {
      const stroke = drawn.current
      drawn.current = null
      loupe.current?.hide()
      if (!stroke) return
      if (tool === 'touch') return onTouch(stroke.points[0]!)
      // A stroke with every point outside the picture, or an eraser that hits nothing, is dropped;
      // the repaint then takes its traces off the canvas.
      const mark = stroke.points.some(isInside) && countingOf(stroke)
      if (mark) marks.add(mark)
      else paint(marks.shown, true)
    },
    cancel() {
      drawn.current = null
      loupe.current?.hide()
      paint(marks.shown, true)
    },
  })

  return (
    <OverPicture>
      <canvas ref={canvas} width={width} height={height} className={styles.marks} data-testid="marks" />
      {tool === 'touch' && <MarkingCross onSet={onTouch} />}
      <Loupe ref={loupe} />
    </OverPicture>
  )
}

const isInside = ({ x, y }: Point): boolean => x >= 0 && y >= 0 && x <= 1 && y <= 1
