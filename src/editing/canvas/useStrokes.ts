import { useEffect } from 'react'
import { useStage } from '@/editing/canvas/stage'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import type { Point } from '@/gui_widgets/images/panZoom'

/** What a tool does with one finger on the picture. Places are shares of the picture's width and height. */
export interface StrokeHandlers {
  start(at: Point, event: PointerEvent): void
  move(points: Point[], event: PointerEvent): void
  end(): void
  /** The person zooms instead: as if it had never begun. */
  cancel(): void
}

/** While the component stands, one finger draws and two zoom. `null` leaves both to the picture. */
export function useStrokes(handlers: StrokeHandlers | null): void {
  const { overlay, zoom } = useStage()
  const latest = useLatest(handlers)
  const draws = handlers !== null
  useEffect(() => {
    if (!overlay || !draws) return
    const strokes = {
      begin: (event: PointerEvent) => latest.current?.start(placeOn(overlay, event), event),
      move(event: PointerEvent) {
        // A quick finger is at several places between two frames.
        const all = event.getCoalescedEvents?.() ?? []
        latest.current?.move(
          (all.length ? all : [event]).map((one) => placeOn(overlay, one)),
          event,
        )
      },
      end: () => latest.current?.end(),
      cancel: () => latest.current?.cancel(),
    }
    zoom.strokes = strokes
    return () => {
      if (zoom.strokes === strokes) zoom.strokes = null
    }
  }, [overlay, zoom, draws, latest])
}

/** The layer's box on the screen has every zoom in it already. */
function placeOn(layer: HTMLElement, { clientX, clientY }: PointerEvent): Point {
  const { left, top, width, height } = layer.getBoundingClientRect()
  return { x: (clientX - left) / width, y: (clientY - top) / height }
}
