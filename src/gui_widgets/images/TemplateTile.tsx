import type { ReactNode } from 'react'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/images/TemplateTile.module.css'

interface TemplateTileProps {
  picture: ReactNode
  title: string
  /** How many people like it; nothing while that is not known. */
  likes?: number
  /** In place of the likes. */
  footer?: ReactNode
  onClick: () => void
}

/** A template in a grid; it fills the place that it is given. */
export const TemplateTile = ({ picture, title, likes, footer, onClick }: TemplateTileProps) => (
  <button type="button" className={styles.tile} onClick={onClick}>
    <span className={styles.picture}>{picture}</span>
    <KitText className={styles.title}>{title}</KitText>
    <span className={styles.foot}>
      {footer ??
        (likes !== undefined && (
          <>
            <AppIcon icon="heart" size={14} label="" />
            {likes}
          </>
        ))}
    </span>
  </button>
)
