import type { ReactNode } from 'react'
import { usePortraitLayout } from '@/app/screen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/home/blocks/HomeFrame.module.css'
import { canRun, homeActions } from '@/home/homeActions'
import { useTexts } from '@/l10n/useTexts'

const chatIcon = { path: 'assets/icons/aiChat.svg', package: '' }

/** The ground on which the blocks of the home stand: two soft lights, and the chat within reach all the way down. */
export function HomeFrame({ children }: { children: ReactNode }) {
  const { aiChat } = useTexts('aichat')
  return (
    <div className={styles.frame} data-wide={!usePortraitLayout() || undefined}>
      <span className={`${styles.light} ${styles.upper}`} />
      <span className={`${styles.light} ${styles.lower}`} />
      {children}
      <div className={styles.pinned}>
        {canRun('aiChat') && (
          <button type="button" className={styles.chat} onClick={() => void homeActions().aiChat!({})}>
            <AppIcon icon={chatIcon} size={26} label="" />
            <span>{aiChat}</span>
          </button>
        )}
      </div>
    </div>
  )
}
