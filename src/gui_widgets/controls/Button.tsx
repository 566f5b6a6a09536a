import type { ReactNode } from 'react'
import styles from '@/gui_widgets/controls/Button.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'
import { isSecondTap } from '@/gui_widgets/secondTaps'

interface ButtonProps extends Omit<React.ComponentProps<'button'>, 'children'> {
  children: ReactNode
  /** `next` is the one thing to do next: never two of them on a screen. */
  kind?: 'next' | 'filled' | 'quiet' | 'outlined' | 'text' | 'danger'
  size?: 'small' | 'medium' | 'large'
  /** As wide as its surroundings; several in a row share the width. */
  wide?: boolean
  icon?: IconSource
  /** What the action costs in credits. */
  price?: string | number
  /** Shows a ring in place of the label and takes no taps. It keeps the focus, so that nobody loses their place. */
  busy?: boolean
}

export function Button({
  children,
  kind = 'quiet',
  size = 'medium',
  wide,
  icon,
  price,
  busy,
  disabled,
  className = '',
  type = 'button',
  onClick,
  ...rest
}: ButtonProps) {
  const classes = [styles.button, styles[kind], styles[size], wide && styles.wide, busy && styles.busy, className]
  return (
    <button
      {...rest}
      type={type}
      data-kind={kind}
      disabled={disabled && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={(event) => (busy || (price !== undefined && isSecondTap()) ? event.preventDefault() : onClick?.(event))}
      className={classes.filter(Boolean).join(' ')}
    >
      {icon && <AppIcon icon={icon} size={size === 'small' ? 16 : 20} label="" />}
      <span className={styles.label}>{children}</span>
      {price !== undefined && price !== '' && (
        <span className={styles.price}>
          <AppIcon icon="lightning" size={16} label="" active />
          {price}
        </span>
      )}
      {busy && <ProgressRing size={20} className={styles.ring} />}
    </button>
  )
}
