import styles from '@/editing/bar/ConfirmCard.module.css'
import type { ToolSession } from '@/editing/toolSession'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'

interface ConfirmCardProps {
  title: string
  /** What keeping the result costs; empty when nothing. */
  price: string
  /** What goes on while the answer takes effect. */
  working: string
  session: ToolSession
}

/** Lies over the tool bar while a tool has changed the picture: keep it or not. */
export function ConfirmCard({ title, price, working, session }: ConfirmCardProps) {
  const texts = useTexts('common')
  return (
    <div className={styles.card}>
      <IconButton
        icon="cancel"
        label={texts.cancel}
        size={48}
        surface="filled"
        onClick={() => void runWithBusyIndicator(() => session.abort(), { label: working })}
      />
      <span className={styles.title}>
        <KitText maxLines={1}>{title}</KitText>
        {price && (
          <span className={styles.price}>
            <AppIcon icon="lightning" size={14} label="" active />
            {price}
          </span>
        )}
      </span>
      <IconButton
        icon="done"
        label={texts.apply}
        size={48}
        className={styles.confirm}
        onClick={() => void runWithBusyIndicator(() => session.confirm(), { label: working })}
      />
    </div>
  )
}
