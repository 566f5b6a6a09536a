import type { ReactNode } from 'react'
import { navigator } from '@/app/routing/navigator'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useClose } from '@/gui_widgets/routeContext'
import styles from '@/settings/console/ConsolePage.module.css'

// The pages of the debug console are for those who build the app. They are dark and speak English only.

interface ConsolePageProps {
  title: string
  /** Stands beside the title. */
  badges?: ReactNode
  actions?: ReactNode
  children: ReactNode
}

/** Frame of every page of the debug console. */
export function ConsolePage({ title, badges, actions, children }: ConsolePageProps) {
  const close = useClose()
  return (
    <div data-theme="dark" className={styles.page}>
      <header className={styles.bar}>
        <IconButton icon="back_arrow" directional label="Back" onClick={() => close()} />
        <h1>{title}</h1>
        {badges}
        <span className={styles.actions}>{actions}</span>
      </header>
      <div className={styles.content}>{children}</div>
    </div>
  )
}

export const openConsolePage = (name: string, content: ReactNode): Promise<unknown> =>
  navigator().push({ name: `debug/${name}`, kind: 'page', content })
