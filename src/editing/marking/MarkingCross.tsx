import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import styles from '@/editing/marking/mask.module.css'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

/** By a key press, as shares of the picture: quick, and with Shift exact. */
const [far, near] = [0.05, 0.01]
const ways: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Does by keys what a finger does that taps the picture. */
export function MarkingCross({ onSet }: { onSet: (at: Point) => void }) {
  const { markThing, markingCross } = useTexts('editor')
  const cross = useRef<HTMLButtonElement>(null)
  const [at, setAt] = useState<Point>({ x: 0.5, y: 0.5 })
  useEffect(() => {
    // Who has chosen this way of marking by keys goes on with it.
    if (document.activeElement?.matches(':focus-visible')) cross.current?.focus({ preventScroll: true })
  }, [])
  const press = (event: KeyboardEvent) => {
    const way = ways[event.key]
    if (!way) return
    event.preventDefault()
    const step = event.shiftKey ? near : far
    setAt(({ x, y }) => ({ x: clamp(x + way[0] * step, 0, 1), y: clamp(y + way[1] * step, 0, 1) }))
  }
  return (
    // A reader that walks by the arrow keys itself leaves them to the cross.
    <div role="application" aria-label={markThing}>
      <button
        ref={cross}
        type="button"
        aria-label={markingCross}
        className={styles.cross}
        style={{ left: `${at.x * 100}%`, top: `${at.y * 100}%` }}
        onKeyDown={press}
        onClick={() => onSet(at)}
      />
    </div>
  )
}
