/*
 * Shows a popup form for a message and an optional email address and sends both off. Its phase
 * moves from writing to sending; then either the popup closes and a bar confirms the receipt, or
 * the phase becomes failed and the form stays open with its text, ready for another try.
 */
import { type FormEvent, useState } from 'react'
import { createFeedback } from '@/app/feedback'
import { registeredUser } from '@/app/session'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/settings/feedback/FeedbackForm.module.css'

/** Lets a person write to the makers. */
export const showFeedbackForm = () => showAppPopup(<FeedbackForm />)

function FeedbackForm() {
  const texts = useTexts('common')
  const close = useClose()
  const [message, setMessage] = useState('')
  // Only the first render takes the registered address; afterwards the field belongs to the
  // person, who may change or empty it.
  const [email, setEmail] = useState(registeredUser()?.email ?? '')
  const [phase, setPhase] = useState<'writing' | 'sending' | 'failed'>('writing')

  const send = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page anew.
    event.preventDefault()
    setPhase('sending')
    // A blank address is passed as null. The message goes out as typed, since trimming serves only
    // to keep the send button locked while there is nothing but blanks.
    if (!(await createFeedback(email.trim() || null, message))) {
      setPhase('failed')
      return
    }
    close()
    void showMessageBar(texts.feedbackReceived, { success: true })
  }
  return (
    <PopupCard>
      <form className={styles.form} onSubmit={send}>
        <h2 className="textStyle06">{texts.giveFeedback}</h2>
        <TextField
          multiline
          autoFocus
          aria-label={texts.yourMessage}
          placeholder={texts.yourMessage}
          value={message}
          onChange={setMessage}
          error={phase === 'failed' ? texts.pleaseTryAgainLater : null}
        />
        <TextField
          type="email"
          autoComplete="email"
          label={texts.email}
          placeholder={texts.enterYourEmail}
          value={email}
          onChange={setEmail}
        />
        <PopupActions>
          <Button onClick={() => close()}>{texts.cancel}</Button>
          <Button kind="filled" type="submit" disabled={!message.trim()} busy={phase === 'sending'}>
            {texts.send}
          </Button>
        </PopupActions>
      </form>
    </PopupCard>
  )
}
