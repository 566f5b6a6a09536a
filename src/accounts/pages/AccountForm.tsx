import { type FormEvent, type ReactNode, useRef, useState } from 'react'
import { AccountError, type AccountErrorKind } from '@/accounts/accountError'
import styles from '@/accounts/pages/AccountForm.module.css'
import { PasswordField } from '@/accounts/pages/PasswordField'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { errorPresenter, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'

export type FormValues = Readonly<Record<string, string>>

export interface FormField {
  name: string
  label: string
  type: 'text' | 'email' | 'password'
  /** What a password manager puts here. */
  autoComplete: string
  /** What is wrong with the value; null also for an empty one. */
  check?: (value: string, values: FormValues) => string | null
  /** What is said when it was left empty. */
  missing?: string
}

/** Which field a failure is about. */
const fieldOfFailure: { readonly [kind in AccountErrorKind]?: string } = {
  userNotFound: 'email',
  invalidEmail: 'email',
  emailAlreadyInUse: 'email',
  emailNotVerified: 'email',
  wrongPassword: 'password',
  weakPassword: 'password',
}

interface AccountFormProps {
  fields: readonly FormField[]
  submitLabel: string
  /** Runs with complete values only. Its failure shows beside the field that it is about, else as a message. */
  onSubmit: (values: FormValues) => Promise<void>
  onEdit?: (values: FormValues) => void
  /** What is known already. */
  known?: FormValues
  /** Another way for a failure that shows beside a field. */
  otherWay?: { readonly after: AccountErrorKind; readonly label: string; readonly go: (values: FormValues) => void }
  /** After a failure that was shown as a message, which may have led to another way in. */
  onFailureShown?: () => void
  /** Between the fields and the button. */
  children?: ReactNode
}

/** The form behind every e-mail page: checks while the person types and sends only what is complete. */
export function AccountForm({
  fields,
  submitLabel,
  onSubmit,
  onEdit,
  known = {},
  otherWay,
  onFailureShown,
  children,
}: AccountFormProps) {
  const form = useRef<HTMLFormElement>(null)
  const [values, setValues] = useState(known)
  const [failure, setFailure] = useState<{ field: string; message: string; kind?: AccountErrorKind } | null>(null)

  const errorOf = ({ name, check }: FormField, all: FormValues) => check?.(all[name] ?? '', all) ?? null
  const isWrong = (field: FormField, all: FormValues) => !all[field.name] || errorOf(field, all) !== null
  const focus = (name: string) => form.current?.querySelector<HTMLInputElement>(`[name="${name}"]`)?.focus()

  const edit = (name: string, value: string) => {
    const all = { ...values, [name]: value }
    setValues(all)
    if (failure?.field === name) setFailure(null)
    onEdit?.(all)
  }

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    // A browser may fill fields in without telling before the first touch: only the form itself knows them all.
    const all = Object.fromEntries([...new FormData(event.currentTarget)].map(([name, value]) => [name, String(value)]))
    setValues(all)
    const wrong = fields.find((field) => isWrong(field, all))
    if (wrong) {
      if (!all[wrong.name] && wrong.missing) setFailure({ field: wrong.name, message: wrong.missing })
      return focus(wrong.name)
    }
    setFailure(null)
    try {
      await runWithBusyIndicator(() => onSubmit(all), { rethrow: true })
    } catch (error) {
      const account = error instanceof AccountError ? error : null
      const field = account && fieldOfFailure[account.kind]
      if (field && fields.some((one) => one.name === field)) {
        setFailure({ field, message: account.userMessage, kind: account.kind })
        focus(field)
      } else {
        await errorPresenter().present(error)
        onFailureShown?.()
      }
    }
  }

  return (
    <form ref={form} className={styles.form} noValidate onSubmit={submit}>
      {fields.map((field) => {
        const { name, label, type, autoComplete } = field
        const Field = type === 'password' ? PasswordField : TextField
        return (
          <Field
            key={name}
            name={name}
            label={label}
            autoComplete={autoComplete}
            {...(type === 'email' && { type, inputMode: 'email', autoCapitalize: 'none', spellCheck: false })}
            value={values[name] ?? ''}
            onChange={(value) => edit(name, value)}
            error={failure?.field === name ? failure.message : errorOf(field, values)}
          />
        )
      })}
      {otherWay && failure?.kind === otherWay.after && (
        <Button wide onClick={() => otherWay.go(values)}>
          {otherWay.label}
        </Button>
      )}
      {children}
      <Button
        type="submit"
        kind="next"
        size="large"
        wide
        className={styles.submit}
        aria-disabled={fields.some((field) => isWrong(field, values))}
      >
        {submitLabel}
      </Button>
    </form>
  )
}
