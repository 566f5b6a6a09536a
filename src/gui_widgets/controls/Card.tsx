import type { ReactNode } from 'react'
import styles from '@/gui_widgets/controls/Card.module.css'

interface CardProps {
  children: ReactNode
  /** Makes the whole card a button. */
  onClick?: () => void
  /** Room between its edge and its content; off for cards that a picture fills. */
  padded?: boolean
  label?: string
  className?: string
}

export function Card({ children, onClick, padded = true, label, className = '' }: CardProps) {
  const classes = `${styles.card} ${padded ? styles.padded : ''} ${className}`
  if (!onClick) return <div className={classes}>{children}</div>
  return (
    <button type="button" className={classes} aria-label={label} onClick={onClick}>
      {children}
    </button>
  )
}
