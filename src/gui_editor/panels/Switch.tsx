import styles from '@/gui_editor/panels/Switch.module.css'

interface SwitchProps extends Omit<React.ComponentProps<'button'>, 'onChange' | 'children'> {
  on: boolean
  onChange: (on: boolean) => void
  /** What it switches. Give `aria-labelledby` instead when a visible text says so. */
  label?: string
}

export function Switch({ on, onChange, label, className = '', ...rest }: SwitchProps) {
  return (
    <button
      {...rest}
      type="button"
      role="switch"
      aria-checked={on}
      aria-label={label}
      className={`${styles.switch} ${className}`}
      onClick={() => onChange(!on)}
    />
  )
}
