/*
 * Shows a popup with one password field and settles the caller's promise with what was typed. The
 * text lives in the popup's own state until the form is submitted, and Cancel closes without a
 * value, which callers receive as undefined.
 */
import { useState } from 'react'
import { PasswordField } from '@/accounts/pages/PasswordField'
import { Button } from '@/gui_widgets/controls/Button'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Asks for the password of the account at hand; answers nothing when the person changes their mind. */
export const promptForPassword = (message: string): Promise<string | undefined> =>
  showAppPopup<string>(<PasswordPrompt message={message} />)

function PasswordPrompt({ message }: { message: string }) {
  const texts = useTexts('common')
  const close = useClose<string>()
  const [password, setPassword] = useState('')
  return (
    <PopupCard>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // The password goes back exactly as typed, since spaces may belong to it.
          close(password)
        }}
      >
        <PasswordField label={message} value={password} onChange={setPassword} autoFocus />
        <PopupActions>
          <Button onClick={() => close()}>{texts.cancel}</Button>
          <Button type="submit" kind="filled" disabled={!password}>
            {texts.confirm}
          </Button>
        </PopupActions>
      </form>
    </PopupCard>
  )
}
