/*
 * Renders a button that tells its chosen state in the attribute its role calls for; the caller's
 * other props pass through and may replace `type`, but not that attribute.
 */
import type { ReactNode } from 'react'
import styles from '@/gui_widgets/controls/Chip.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'

interface ChipProps extends Omit<React.ComponentProps<'button'>, 'children'> {
  children: ReactNode
  selected?: boolean
  icon?: IconSource
}

/** One of several small choices. */
export function Chip({ children, selected, icon, className = '', ...rest }: ChipProps) {
  // Without `selected`, a tab or option still says false, while `aria-pressed` is left out, so the
  // chip is no toggle.
  const tab = rest.role === 'tab' || rest.role === 'option'
  return (
    <button
      type="button"
      {...rest}
      {...(tab ? { 'aria-selected': selected ?? false } : { 'aria-pressed': selected })}
      className={`${styles.chip} ${className}`}
    >
      {icon && <AppIcon icon={icon} size={16} active={selected} label="" />}
      {children}
    </button>
  )
}
