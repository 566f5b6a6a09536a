import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/gui_widgets/animated/onScreen'

/** A finger that moved this far sideways drags; less is a tap. */
const slopPx = 8
/** The speed at the end counts only the last movements. */
const velocityWindowMs = 100

export interface DragHandlers {
  /** Where the finger went down, in the element's own pixels. */
  start?: (x: number) => void
  /** The way since the last call. */
  move: (dx: number) => void
  /** In pixels a second, positive to the right. */
  end: (velocity: number) => void
}

/** Sideways drags over an element. Up and down still scrolls the page, and a drag does not end in a click. */
export function useHorizontalDrag(host: RefObject<HTMLElement | null>, handlers: DragHandlers | null): void {
  const latest = useLatest(handlers)
  const active = handlers !== null
  useEffect(() => {
    const element = host.current
    if (!element || !active) return
    let pointer: number | null = null
    let dragging = false
    let [downX, downY, lastX] = [0, 0, 0]
    let trail: { x: number; at: number }[] = []

    const down = (event: PointerEvent) => {
      if (pointer !== null || event.button !== 0) return
      pointer = event.pointerId
      dragging = false
      downX = lastX = event.clientX
      downY = event.clientY
      trail = []
    }
    const move = (event: PointerEvent) => {
      if (event.pointerId !== pointer) return
      const [dx, dy] = [event.clientX - downX, event.clientY - downY]
      if (!dragging) {
        if (Math.abs(dx) < slopPx || Math.abs(dx) < Math.abs(dy)) return
        dragging = true
        element.setPointerCapture(event.pointerId)
        latest.current?.start?.(downX - element.getBoundingClientRect().left)
      }
      trail = [
        ...trail.filter(({ at }) => event.timeStamp - at < velocityWindowMs),
        { x: event.clientX, at: event.timeStamp },
      ]
      latest.current?.move(event.clientX - lastX)
      lastX = event.clientX
    }
    const up = (event: PointerEvent) => {
      if (event.pointerId !== pointer) return
      pointer = null
      if (!dragging) return
      const first = trail.find(({ at }) => event.timeStamp - at < velocityWindowMs)
      const time = first ? event.timeStamp - first.at : 0
      latest.current?.end(first && time > 0 ? ((lastX - first.x) / time) * 1000 : 0)
      // The click of this very press comes right after it, or never.
      setTimeout(() => {
        dragging = false
      })
    }
    const click = (event: MouseEvent) => {
      if (!dragging) return
      event.preventDefault()
      event.stopPropagation()
    }
    const noGhost = (event: Event) => event.preventDefault()

    element.style.touchAction = 'pan-y pinch-zoom'
    element.addEventListener('pointerdown', down)
    element.addEventListener('pointermove', move)
    element.addEventListener('pointerup', up)
    element.addEventListener('pointercancel', up)
    element.addEventListener('click', click, true)
    element.addEventListener('dragstart', noGhost)
    return () => {
      element.style.touchAction = ''
      element.removeEventListener('pointerdown', down)
      element.removeEventListener('pointermove', move)
      element.removeEventListener('pointerup', up)
      element.removeEventListener('pointercancel', up)
      element.removeEventListener('click', click, true)
      element.removeEventListener('dragstart', noGhost)
    }
  }, [host, active, latest])
}
