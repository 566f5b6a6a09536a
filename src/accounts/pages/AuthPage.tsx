import { type ReactNode, useEffect } from 'react'
import styles from '@/accounts/pages/AuthPage.module.css'
import { logScreenView } from '@/app/logging/analytics'
import { usePortraitLayout } from '@/app/screen'
import { PageBackdrop } from '@/gui_widgets/bars/scaffolds'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppLogo } from '@/gui_widgets/images/AppLogo'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

interface AuthPageProps {
  title: string
  /** What the page is for, in a sentence. */
  text?: string
  /** The name that analytics record. */
  screen: string
  children: ReactNode
}

/** The frame of all e-mail pages: the whole screen on a phone, a card on a wide one. */
export function AuthPage({ title, text, screen, children }: AuthPageProps) {
  const texts = useTexts('common')
  const close = useClose()
  const portrait = usePortraitLayout()
  useEffect(() => logScreenView(screen), [screen])
  return (
    <div className={`${styles.page} ${portrait ? '' : styles.wide}`}>
      <PageBackdrop />
      <div className={styles.card}>
        <div className={styles.content}>
          <AppLogo width={200} height={38} />
          <h1 className={styles.title}>{title}</h1>
          {text && <p className={styles.text}>{text}</p>}
          {children}
        </div>
        <IconButton icon="cancel" label={texts.dismiss} className={styles.close} onClick={() => close()} />
      </div>
    </div>
  )
}
