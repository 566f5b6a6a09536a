/*
 * Draws an input or a textarea around a value that the caller keeps, with one line below it for
 * the error or the hint. A single id ties the parts together: the label points to the field with
 * it, and the field points to the note, whose id is built from it.
 */
import { type ReactNode, useId } from 'react'
import styles from '@/gui_widgets/controls/TextField.module.css'

type InputProps = Omit<React.ComponentProps<'input'>, 'onChange' | 'value' | 'size'>

interface TextFieldProps extends InputProps {
  value: string
  onChange: (value: string) => void
  label?: string
  /** What is wrong with the value; also marks the field. */
  error?: string | null
  /** A quiet line below the field, while nothing is wrong. */
  hint?: string
  /** Grows with its text. */
  multiline?: boolean
  /** Stands inside the field, after the text. */
  trailing?: ReactNode
  leading?: ReactNode
}

export function TextField({
  value,
  onChange,
  label,
  error,
  hint,
  multiline,
  leading,
  trailing,
  className = '',
  id,
  ...rest
}: TextFieldProps) {
  // Called even when `id` is given, because hooks must run in the same order at every render.
  const ownId = useId()
  const inputId = id ?? ownId
  // An empty `error` counts as none and lets the hint through.
  const note = error || hint
  // `rest` comes first, so a caller's `dir` or `aria-describedby` gives way to the values set
  // here.
  const props = {
    ...rest,
    id: inputId,
    value,
    dir: 'auto',
    className: styles.input,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': note ? `${inputId}-note` : undefined,
    onChange: (event: { currentTarget: { value: string } }) => onChange(event.currentTarget.value),
  }
  return (
    <div className={`${styles.field} ${error ? styles.wrong : ''} ${className}`}>
      {label && (
        <label className={styles.label} htmlFor={inputId}>
          {label}
        </label>
      )}
      <div className={styles.box}>
        {leading}
        {multiline ? <textarea {...(props as React.ComponentProps<'textarea'>)} rows={3} /> : <input {...props} />}
        {trailing}
      </div>
      {note && (
        <span id={`${inputId}-note`} className={styles.note} role={error ? 'alert' : undefined}>
          {note}
        </span>
      )}
    </div>
  )
}
