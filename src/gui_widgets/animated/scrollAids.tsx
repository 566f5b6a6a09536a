import type { CSSProperties, ReactNode } from 'react'
import styles from '@/gui_widgets/animated/scrollAids.module.css'

/** Scrolls along its axis only when its child is larger than the room; otherwise the child fills it. */
export const FitScroll = ({ axis, children }: { axis: 'horizontal' | 'vertical'; children: ReactNode }) => (
  <div className={`${styles.scroll} ${styles[axis]}`} data-gives-way={axis === 'vertical' || undefined}>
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

/** Inside a page of a flow, keeps its child still on the screen while the page moves under it. */
export const PinnedScrollChild = ({ pinPrev, pinNext, children }: PinnedProps) => (
  <div
    className={styles.pinned}
    // The page itself says how far it is away; what is not pinned counts nothing.
    style={{ '--before': Number(pinPrev), '--after': Number(pinNext) } as CSSProperties}
  >
    {children}
  </div>
)
