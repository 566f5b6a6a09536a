import styles from '@/gui_editor/bar/ConfirmCard.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

interface ConfirmCardProps {
  title: string
  /** What keeping the result costs; empty when nothing. */
  price: string
  onCancel: () => void
  onConfirm: () => void
}

/** Lies over the tool bar while a tool has changed the picture: keep it or not. */
export function ConfirmCard({ title, price, onCancel, onConfirm }: ConfirmCardProps) {
  const texts = useTexts('common')
  return (
    <div className={styles.card}>
      <IconButton icon="cancel" label={texts.cancel} size={48} surface="filled" onClick={onCancel} />
      <span className={styles.title}>
        <KitText maxLines={1}>{title}</KitText>
        {price && (
          <span className={styles.price}>
            <AppIcon icon="lightning" size={14} label="" active />
            {price}
          </span>
        )}
      </span>
      <IconButton icon="done" label={texts.apply} size={48} className={styles.confirm} onClick={onConfirm} />
    </div>
  )
}
