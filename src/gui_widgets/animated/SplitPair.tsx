import type { ReactNode } from 'react'
import styles from '@/gui_widgets/animated/SplitPair.module.css'

interface SplitPairProps {
  left: ReactNode
  right: ReactNode
  /** Drawn on the border between the two. */
  divider?: ReactNode
}

/**
 * Two layers of one size with a border between them. An element around it says where the border stands: `placeSplit`.
 * Each layer stands still behind a window that moves with the border: nothing is repainted, and where one layer is
 * transparent, the other doesn't show through.
 */
export const SplitPair = ({ left, right, divider }: SplitPairProps) => (
  <div className={styles.pair}>
    <div className={`${styles.window} ${styles.left}`}>
      <div className={styles.counter}>{left}</div>
    </div>
    <div className={`${styles.window} ${styles.right}`}>
      <div className={styles.counter}>{right}</div>
    </div>
    {divider && <div className={styles.divider}>{divider}</div>}
  </div>
)

export const placeSplit = (host: HTMLElement | null, share: number): void =>
  host?.style.setProperty('--split', `${share}`)

/** A border that can be dragged: a line, and a double arrow in the middle of it. */
export const SplitGrip = () => (
  <>
    <span className={styles.line} />
    <span className={styles.handle}>
      <svg
        viewBox="0 0 16 16"
        width={16}
        height={16}
        fill="none"
        stroke="currentColor"
        strokeWidth={2}
        strokeLinecap="round"
        strokeLinejoin="round"
        aria-hidden
      >
        <path d="M2 8h12M5 5 2 8l3 3M11 5l3 3-3 3" />
      </svg>
    </span>
  </>
)
