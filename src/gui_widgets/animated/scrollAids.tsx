import { type ReactNode, useEffect, useRef } from 'react'
import { usePageScope } from '@/gui_widgets/animated/flowPageScope'
import styles from '@/gui_widgets/animated/scrollAids.module.css'

/** Scrolls along its axis only when its child is larger than the room; otherwise the child fills it. */
export const FitScroll = ({ axis, children }: { axis: 'horizontal' | 'vertical'; children: ReactNode }) => (
  <div className={`${styles.scroll} ${styles[axis]}`}>
    <div className={styles.content}>{children}</div>
  </div>
)

interface PinnedProps {
  /** Stays while the pager is still on an earlier page. */
  pinPrev: boolean
  /** Stays while the pager has moved on. */
  pinNext: boolean
  children: ReactNode
}

/** Inside a page of a pager, keeps its child still on the screen while the page moves under it. */
export function PinnedScrollChild({ pinPrev, pinNext, children }: PinnedProps) {
  const host = useRef<HTMLDivElement>(null)
  const { index } = usePageScope()
  useEffect(() => {
    const element = host.current
    const pager = element?.parentElement?.closest<HTMLElement>('[data-pager]')
    if (!element || !pager || index === null) return
    const place = () => {
      // In right-to-left languages a pager scrolls to negative offsets.
      const way = getComputedStyle(pager).direction === 'rtl' ? -1 : 1
      const away = index * pager.clientWidth - Math.abs(pager.scrollLeft)
      const pinned = (away > 0 && pinPrev) || (away < 0 && pinNext)
      element.style.transform = pinned ? `translateX(${-away * way}px)` : ''
    }
    place()
    pager.addEventListener('scroll', place, { passive: true })
    return () => pager.removeEventListener('scroll', place)
  }, [index, pinPrev, pinNext])
  return (
    <div ref={host} className={styles.pinned}>
      {children}
    </div>
  )
}
