import type { ReactNode } from 'react'
import { usePortraitLayout } from '@/app/screen'
import styles from '@/gui_widgets/bars/HeaderBackground.module.css'

interface HeaderBackgroundProps {
  children: ReactNode
  /** Portrait form: fades out over the page below. Landscape form: two faint lights. */
  gradient?: boolean
  color?: string
  /** The low portrait form or the landscape one, whatever the screen. */
  compact?: boolean
}

/** What a page's top bar stands on. */
export function HeaderBackground({ children, gradient, color, compact }: HeaderBackgroundProps) {
  const portrait = usePortraitLayout()
  if (compact ?? portrait)
    return (
      <header className={`${styles.compact} ${gradient ? styles.fading : ''}`} style={{ background: color }}>
        {children}
      </header>
    )
  return (
    <header className={styles.decorated} style={{ background: color }}>
      {gradient && <span className={styles.lights} />}
      {children}
    </header>
  )
}
