import type { ReactNode } from 'react'
import { navigator } from '@/app/routing/navigator'
import { Card } from '@/gui_widgets/controls/Card'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useClose } from '@/gui_widgets/routeContext'
import styles from '@/settings/console/ConsolePage.module.css'

// The pages of the debug console are for those who build the app. They are dark and speak English only.

interface ConsolePageProps {
  title: string
  /** Stands beside the title. */
  badges?: ReactNode
  actions?: ReactNode
  /** What the way back does; closing the page without it. */
  onBack?: () => void
  children: ReactNode
}

/** Frame of every page of the debug console. */
export function ConsolePage({ title, badges, actions, onBack, children }: ConsolePageProps) {
  const close = useClose()
  return (
    <div data-theme="dark" className={styles.page}>
      <header className={styles.bar}>
        <IconButton icon="back_arrow" directional label="Back" onClick={onBack ?? (() => close())} />
        <h1>{title}</h1>
        {badges}
        <span className={styles.actions}>{actions}</span>
      </header>
      <div className={styles.content}>{children}</div>
    </div>
  )
}

interface ConsoleSectionProps {
  title: string
  titleId?: string
  children: ReactNode
}

/** One matter of such a page, on a card. */
export const ConsoleSection = ({ title, titleId, children }: ConsoleSectionProps) => (
  <Card className={styles.section}>
    <h2 id={titleId}>{title}</h2>
    {children}
  </Card>
)

export const openConsolePage = (name: string, content: ReactNode): Promise<unknown> =>
  navigator().push({ name: `debug/${name}`, kind: 'page', content })
