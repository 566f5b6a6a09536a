import type { ReactNode } from 'react'
import styles from '@/gui_widgets/controls/EmptyState.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'

interface EmptyStateProps {
  icon?: IconSource
  title: string
  /** What to do about it. */
  text?: string
  /** A button that does it. */
  children?: ReactNode
}

/** Stands where nothing is yet, or where something failed, and says what to do. */
export const EmptyState = ({ icon, title, text, children }: EmptyStateProps) => (
  <div className={styles.empty}>
    {icon && (
      <span className={styles.mark}>
        <AppIcon icon={icon} size={40} label="" />
      </span>
    )}
    <h2 className="textStyle06">{title}</h2>
    {text && <p className={`textStyle11 ${styles.text}`}>{text}</p>}
    {children}
  </div>
)
