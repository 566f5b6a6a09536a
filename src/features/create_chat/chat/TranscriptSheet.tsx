import { type ReactNode, useEffect, useRef, useState } from 'react'
import styles from '@/features/create_chat/chat/TranscriptSheet.module.css'
import { clamp } from '@/platform/numbers'

/** Shares of the page that the sheet rests at. */
const sheetStops = [0.12, 0.34, 0.6] as const
const [lowest, , highest] = sheetStops

const nearestStop = (share: number): number =>
  sheetStops.reduce((best, stop) => (Math.abs(stop - share) < Math.abs(best - share) ? stop : best))

interface TranscriptSheetProps {
  children: ReactNode
  /** Changes when something new stands at the end, which then comes into view. */
  newest: unknown
  /** The height that the sheet takes its share of; without it the sheet fills its place and has no handle. */
  room?: number
  /** The picture above takes the whole page. */
  hidden: boolean
  onDragStart: () => void
}

/** What was said, on a sheet that is drawn up and down by its handle. */
export function TranscriptSheet({ children, newest, room, hidden, onDragStart }: TranscriptSheetProps) {
  const [share, setShare] = useState<number>(sheetStops[1])
  const [dragged, setDragged] = useState(false)
  const drag = useRef({ y: 0, share: 0 })
  const list = useRef<HTMLDivElement>(null)
  const first = useRef(true)

  // biome-ignore lint/correctness/useExhaustiveDependencies: it scrolls when something new is there
  useEffect(() => {
    const element = list.current
    // A chat opens at its end; what comes later glides into view.
    element?.scrollTo({ top: element.scrollHeight, behavior: first.current ? 'instant' : 'smooth' })
    first.current = element === null
  }, [newest])

  const end = () => {
    if (!dragged) return
    setDragged(false)
    setShare(nearestStop(share))
  }
  return (
    <div className={`${styles.sheet} ${room === undefined ? styles.filling : ''}`}>
      {room !== undefined && !hidden && (
        <div
          className={styles.handle}
          onPointerDown={(event) => {
            event.currentTarget.setPointerCapture(event.pointerId)
            drag.current = { y: event.clientY, share }
            setDragged(true)
            onDragStart()
          }}
          onPointerMove={(event) => {
            if (!dragged || room <= 0) return
            const moved = drag.current.share - (event.clientY - drag.current.y) / room
            setShare(clamp(moved, lowest, highest))
          }}
          onPointerUp={end}
          onPointerCancel={end}
        />
      )}
      <div
        ref={list}
        className={`${styles.list} ${dragged ? styles.dragged : ''}`}
        style={room === undefined ? undefined : { blockSize: hidden ? 0 : room * share }}
      >
        <div className={styles.messages} role="log">
          {children}
        </div>
      </div>
    </div>
  )
}
