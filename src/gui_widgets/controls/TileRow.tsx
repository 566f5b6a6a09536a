import { type ReactNode, useEffect, useRef, useState } from 'react'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/controls/TileRow.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'

/** Tiles beside each other, to be swiped; people with a mouse get arrows. */
export function TileRow({ children, gap }: { children: ReactNode; gap?: number }) {
  const row = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ back: false, on: false })
  const measure = () => {
    // A page that has just gone is still observed for a moment.
    if (!row.current) return
    const { scrollLeft, scrollWidth, clientWidth } = row.current
    const moved = Math.abs(scrollLeft)
    const next = { back: moved > 8, on: moved + clientWidth < scrollWidth - 8 }
    setMore((old) => (old.back === next.back && old.on === next.on ? old : next))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads the element
  useEffect(() => {
    const observer = new ResizeObserver(measure)
    observer.observe(row.current!)
    return () => observer.disconnect()
  }, [])
  const turn = (by: 1 | -1) => {
    const element = row.current!
    const way = getComputedStyle(element).direction === 'rtl' ? -by : by
    element.scrollBy({ left: way * element.clientWidth * 0.8, behavior: scrollBehavior() })
  }
  const arrow = (by: 1 | -1, shown: boolean) =>
    shown && (
      // The keyboard reaches the tiles themselves.
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        className={`${styles.arrow} ${by < 0 ? styles.back : styles.on}`}
        onClick={() => turn(by)}
      >
        <AppIcon icon="back_arrow" size={22} directional label="" />
      </button>
    )
  return (
    <div className={styles.frame}>
      <div ref={row} className={styles.row} data-more={more.on || undefined} style={{ gap }} onScroll={measure}>
        {children}
      </div>
      {arrow(-1, more.back)}
      {arrow(1, more.on)}
    </div>
  )
}
