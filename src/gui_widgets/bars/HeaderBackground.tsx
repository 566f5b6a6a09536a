import type { ReactNode } from 'react'
import { navigator } from '@/app/routing/navigator'
import { usePortraitLayout } from '@/app/screen'
import styles from '@/gui_widgets/bars/HeaderBackground.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'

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

/** A title between a close button and nothing. */
export const HeaderTitleBar = ({ title }: { title: string }) => (
  <HeaderBackground gradient compact>
    <div style={{ display: 'flex', alignItems: 'center', gap: 8, height: 41, paddingInline: 12 }}>
      <IconButton icon="cancel" size={36} onClick={() => void navigator().leave()} />
      <h1 style={{ flex: 1, minWidth: 0, textAlign: 'center', color: 'var(--ink-deep)' }}>
        <KitText style="textStyle07">{title}</KitText>
      </h1>
      <span style={{ width: 36 }} />
    </div>
  </HeaderBackground>
)
