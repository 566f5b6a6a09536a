import { type RefObject, useEffect, useState } from 'react'
import { navigator } from '@/app/routing/navigator'
import styles from '@/gui_widgets/SheetHandle.module.css'

/** Pixels per second from which a flick down closes the sheet. */
const flickSpeed = 500
/** A finger that moved this far drags; less is a tap. */
const slopPx = 8

interface SheetHandleProps {
  sheet: RefObject<HTMLElement | null>
  /** Lies over the sheet's content, which has its own space at the top. */
  floating?: boolean
}

/**
 * The grip at the top of a sheet. The sheet follows a finger down, on the grip or on the sheet itself, and closes when it
 * is flicked or far enough down.
 */
export function SheetHandle({ sheet, floating }: SheetHandleProps) {
  const [drag] = useState(() => sheetDrag(sheet))
  useEffect(() => (sheet.current ? followTouches(sheet.current, drag) : undefined), [sheet, drag])
  return (
    <div
      className={`${styles.handle} ${floating ? styles.floating : ''}`}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        drag.start(event.clientY, event.timeStamp)
      }}
      onPointerMove={(event) => drag.move(event.clientY, event.timeStamp)}
      onPointerUp={(event) => void drag.end(event.clientY)}
      onPointerCancel={drag.cancel}
    />
  )
}

function sheetDrag(sheet: RefObject<HTMLElement | null>) {
  let last: { startY: number; y: number; time: number; speed: number } | null = null
  const place = (offset: number, smooth: boolean) => {
    if (!sheet.current) return
    sheet.current.style.transition = smooth ? 'transform 200ms' : ''
    sheet.current.style.transform = offset > 0 ? `translateY(${offset}px)` : ''
  }
  return {
    start(y: number, time: number) {
      last = { startY: y, y, time, speed: 0 }
    },
    move(y: number, time: number) {
      if (!last) return
      const seconds = (time - last.time) / 1000
      last = { ...last, y, time, speed: seconds > 0 ? (y - last.y) / seconds : last.speed }
      place(y - last.startY, false)
    },
    async end(y: number) {
      if (!last) return
      const { speed, startY } = last
      last = null
      const away = speed > flickSpeed || y - startY > (sheet.current?.offsetHeight ?? 0) / 3
      if (!away || !(await navigator().leave())) place(0, true)
    },
    cancel() {
      last = null
      place(0, true)
    },
  }
}

/** Drags the sheet by its content, once nothing under the finger can be scrolled back any more. */
function followTouches(sheet: HTMLElement, drag: ReturnType<typeof sheetDrag>) {
  let from: Touch | null = null
  let dragging = false
  const down = ({ touches, target }: TouchEvent) => {
    from = touches.length === 1 && !isScrolled(target as Element, sheet) ? touches[0]! : null
    dragging = false
  }
  const move = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!from || !touch) return
    if (!dragging) {
      const [dx, dy] = [Math.abs(touch.clientX - from.clientX), touch.clientY - from.clientY]
      if (Math.max(dx, Math.abs(dy)) < slopPx) return
      if (dy <= dx) {
        from = null
        return
      }
      dragging = true
      drag.start(from.clientY, event.timeStamp)
    }
    if (event.cancelable) event.preventDefault()
    drag.move(touch.clientY, event.timeStamp)
  }
  const up = ({ changedTouches }: TouchEvent) => {
    if (dragging) void drag.end(changedTouches[0]!.clientY)
    dragging = false
  }
  const cancel = () => dragging && drag.cancel()
  sheet.addEventListener('touchstart', down, { passive: true })
  sheet.addEventListener('touchmove', move, { passive: false })
  sheet.addEventListener('touchend', up)
  sheet.addEventListener('touchcancel', cancel)
  return () => {
    sheet.removeEventListener('touchstart', down)
    sheet.removeEventListener('touchmove', move)
    sheet.removeEventListener('touchend', up)
    sheet.removeEventListener('touchcancel', cancel)
  }
}

function isScrolled(from: Element, sheet: HTMLElement): boolean {
  for (let one: Element | null = from; one; one = one === sheet ? null : one.parentElement)
    if (one.scrollTop > 0) return true
  return false
}
