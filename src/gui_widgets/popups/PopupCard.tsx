import type { ReactNode } from 'react'
import styles from '@/gui_widgets/popups/PopupCard.module.css'

interface PopupCardProps {
  children: ReactNode
  /** Off for cards whose picture reaches their edges. */
  padded?: boolean
  className?: string
}

/** The surface of the app's popups: as wide as the screen allows, at most 525 pixels. */
export const PopupCard = ({ children, padded = true, className = '' }: PopupCardProps) => (
  <div className={`${styles.card} ${padded ? styles.padded : ''} ${className}`}>{children}</div>
)

/** The row of buttons at the end of a popup; they share its width. */
export const PopupActions = ({ children }: { children: ReactNode }) => <div className={styles.actions}>{children}</div>
