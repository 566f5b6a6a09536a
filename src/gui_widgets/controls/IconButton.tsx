import styles from '@/gui_widgets/controls/IconButton.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useIconLabel } from '@/gui_widgets/images/iconLabels'
import type { IconSource } from '@/gui_widgets/images/svgAsset'

interface IconButtonProps extends Omit<React.ComponentProps<'button'>, 'children'> {
  icon: IconSource
  /** What it does, for people who do not see the icon; absent takes the icon's registered label. */
  label?: string
  /** Given, the button can be switched on and off. */
  active?: boolean
  /** Side of the button; the icon takes about half of it. */
  size?: number
  iconSize?: number
  /** `glass` lies on pictures. */
  surface?: 'none' | 'filled' | 'glass'
  directional?: boolean
}

export function IconButton({
  icon,
  label: given,
  active,
  size = 44,
  iconSize = Math.min(24, Math.round(size * 0.6)),
  surface = 'none',
  directional,
  className = '',
  style,
  type = 'button',
  ...rest
}: IconButtonProps) {
  const label = useIconLabel(icon, given)
  return (
    <button
      {...rest}
      type={type}
      aria-label={label}
      title={label}
      aria-pressed={active}
      className={`${styles.button} ${surface === 'none' ? '' : styles[surface]} ${className}`}
      style={{ width: size, height: size, ...style }}
    >
      <AppIcon icon={icon} size={iconSize} active={active} directional={directional} label="" />
    </button>
  )
}
