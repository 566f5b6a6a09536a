import { type RefObject, useRef } from 'react'
import { navigator } from '@/app/routing/navigator'
import styles from '@/gui_widgets/SheetHandle.module.css'

/** Pixels per second from which a flick down closes the sheet. */
const flickSpeed = 500

interface SheetHandleProps {
  sheet: RefObject<HTMLElement | null>
  /** Lies over the sheet's content, which has its own space at the top. */
  floating?: boolean
}

/** The grip at the top of a sheet: the sheet follows the finger down, and closes when it is flicked or far enough down. */
export const SheetHandle = ({ sheet, floating }: SheetHandleProps) => (
  <div className={`${styles.handle} ${floating ? styles.floating : ''}`} {...useSheetDrag(sheet)} />
)

function useSheetDrag(sheet: RefObject<HTMLElement | null>) {
  const start = useRef<{ y: number; lastY: number; lastTime: number; speed: number } | null>(null)
  const move = (offset: number, smooth: boolean) => {
    if (!sheet.current) return
    sheet.current.style.transition = smooth ? 'transform 200ms' : ''
    sheet.current.style.transform = offset > 0 ? `translateY(${offset}px)` : ''
  }
  return {
    onPointerDown(event: React.PointerEvent) {
      event.currentTarget.setPointerCapture(event.pointerId)
      start.current = { y: event.clientY, lastY: event.clientY, lastTime: event.timeStamp, speed: 0 }
    },
    onPointerMove(event: React.PointerEvent) {
      const drag = start.current
      if (!drag) return
      const seconds = (event.timeStamp - drag.lastTime) / 1000
      if (seconds > 0) drag.speed = (event.clientY - drag.lastY) / seconds
      drag.lastY = event.clientY
      drag.lastTime = event.timeStamp
      move(event.clientY - drag.y, false)
    },
    async onPointerUp(event: React.PointerEvent) {
      const drag = start.current
      start.current = null
      if (!drag) return
      const height = sheet.current?.offsetHeight ?? 0
      const away = drag.speed > flickSpeed || event.clientY - drag.y > height / 3
      if (!away || !(await navigator().leave())) move(0, true)
    },
    onPointerCancel() {
      start.current = null
      move(0, true)
    },
  }
}
