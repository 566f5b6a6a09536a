/*
 * Asks for one line of text in a popup and hands it back through a promise. Both exported
 * functions supply a field and a test for completeness to one shared form, which keeps the text,
 * draws the buttons and closes the popup. Confirming closes with the text; Cancel closes with no
 * value, so callers get undefined.
 */
import { type ReactNode, useState } from 'react'
import { validateEmail } from '@/accounts/emailRules'
import { PasswordField } from '@/accounts/pages/PasswordField'
import styles from '@/accounts/sheet/prompts.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Asks for the password of the account at hand; answers nothing when the person changes their mind. */
export const promptForPassword = (message: string): Promise<string | undefined> =>
  showAppPopup<string>(
    <Prompt isComplete={(text) => text !== ''}>
      {(value, onChange) => <PasswordField label={message} value={value} onChange={onChange} autoFocus />}
    </Prompt>,
  )

/** Asks for an address; answers nothing when the person changes their mind. */
export const promptForEmail = (title: string, label: string): Promise<string | undefined> =>
  showAppPopup<string>(
    <Prompt title={title} isComplete={(text) => text !== '' && !validateEmail(text.trim())}>
      {(value, onChange) => (
        <TextField
          autoFocus
          name="email"
          type="email"
          inputMode="email"
          autoComplete="email"
          label={label}
          value={value}
          onChange={onChange}
          error={validateEmail(value.trim())}
        />
      )}
    </Prompt>,
  )

interface PromptProps {
  title?: string
  /**
   * Runs on each render and again on submit, so it should be quick and free of side effects.
   */
  isComplete: (text: string) => boolean
  /**
   * Draws the field from the form's state; it must report edits through onChange, or the value
   * stays empty.
   */
  children: (value: string, onChange: (value: string) => void) => ReactNode
}

function Prompt({ title, isComplete, children }: PromptProps) {
  const texts = useTexts('common')
  const close = useClose<string>()
  const [value, setValue] = useState('')
  return (
    <PopupCard>
      <form
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          // The form has noValidate, so this test stands in for the browser's own checks. The text
          // is passed on as held in state: the email test trims only its own copy.
          if (isComplete(value)) close(value)
        }}
      >
        {title && <h2 className={`textStyle10 ${styles.title}`}>{title}</h2>}
        {children(value, setValue)}
        <PopupActions>
          <Button onClick={() => close()}>{texts.cancel}</Button>
          <Button type="submit" kind="filled" disabled={!isComplete(value)}>
            {texts.confirm}
          </Button>
        </PopupActions>
      </form>
    </PopupCard>
  )
}
