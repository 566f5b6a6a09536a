import styles from '@/gui_widgets/bars/SlidingIconButton.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { textForKey } from '@/gui_widgets/images/iconLabels'
import type { IconSource } from '@/gui_widgets/images/svgAsset'

interface SlidingIconButtonProps {
  icon: IconSource
  /** Place along the strip when it is open, in pixels. */
  distance: number
  /** How far the strip is open, and how far its other buttons have gone; both 0 to 1. */
  open: number
  hidden: number
  active?: boolean
  disabled?: boolean
  onClick: () => void
}

/** A button of a strip that unfolds from one button; the chosen one stays when the strip folds up. */
export function SlidingIconButton({ icon, distance, open, hidden, active, disabled, onClick }: SlidingIconButtonProps) {
  const opacity = active ? 1 : 1 - hidden
  return (
    <button
      type="button"
      disabled={disabled}
      aria-pressed={active}
      aria-label={textForKey(icon) || undefined}
      className={`${styles.button} ${active ? styles.active : ''}`}
      style={
        {
          '--at': `${open * (1 - hidden) * distance}px`,
          opacity,
          pointerEvents: opacity < 1 ? 'none' : undefined,
        } as React.CSSProperties
      }
      onClick={onClick}
    >
      <AppIcon icon={icon} size={28} active={active} label="" />
    </button>
  )
}
