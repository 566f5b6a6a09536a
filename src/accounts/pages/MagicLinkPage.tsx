/*
 * Asks for an address, mails a sign-in link to it and then shows a page that says where the link
 * went. Review accounts take a side path with a password instead of a mail. Once the link is sent,
 * the page listens for a change of user and leaves as soon as a registered one appears.
 */
import { useEffect, useState } from 'react'
import { authService } from '@/accounts/authService'
import { isReviewAccountEmail } from '@/accounts/emailRules'
import { rememberMagicLinkEmail } from '@/accounts/magicLinkEmail'
import { AccountForm } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { emailField } from '@/accounts/pages/fields'
import { leaveAuthPages } from '@/accounts/pages/leaveAuthPages'
import styles from '@/accounts/pages/MagicLinkPage.module.css'
import { promptForPassword } from '@/accounts/sheet/prompts'
import { currentUser, registeredUser } from '@/app/session'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Signs in without a password, by a link that is mailed. */
export function MagicLinkPage({ email: known = '' }) {
  const texts = useTexts('common')
  const close = useClose()
  // Null means that the form is showing; an address means that the link is out, which switches the
  // page and starts the listener below.
  const [sentTo, setSentTo] = useState<string | null>(null)
  // The link may have been opened in another tab: then there is nothing to wait for here.
  useEffect(() => (sentTo === null ? undefined : currentUser().listen(leaveAuthPages)), [sentTo])

  // Runs on its own after the form's submit has ended, so a failure here does not reach the form
  // and is not shown beside its field.
  const signInForReview = async (email: string) => {
    const password = await promptForPassword(texts.password)
    if (!password) return
    await runWithBusyIndicator(() => authService().signInWithEmail(email, password))
    // Looks at the session instead of a result: without a registered user the page stays, with the
    // address still in the form.
    if (registeredUser()) close()
  }
  const send = async ({ email = '' }) => {
    if (isReviewAccountEmail(email)) {
      // The question for the password cannot be answered below the busy indicator.
      void signInForReview(email)
      return
    }
    await authService().sendSignInLink(email)
    // Comes after the sending, so a failed mail leaves no address behind, and before the page
    // switches, so the address is stored by the time the person is told to look for the link.
    await rememberMagicLinkEmail(email)
    setSentTo(email)
  }

  // Has to stay below all hooks, since React needs the same hooks in the same order on every
  // render.
  if (sentTo !== null)
    return (
      <AuthPage title={texts.checkYourInbox} text={texts.signInLinkSent({ email: sentTo })} screen="auth_magic">
        <span className={styles.mark}>
          <AppIcon icon="mail" size={64} label="" />
        </span>
        <Button kind="next" size="large" wide onClick={() => close()}>
          {texts.done}
        </Button>
      </AuthPage>
    )
  return (
    <AuthPage title={texts.signInWithEmailLink} text={texts.noPasswordNeeded} screen="auth_magic">
      <AccountForm
        fields={[emailField(texts, 'email')]}
        known={{ email: known }}
        submitLabel={texts.continue}
        onSubmit={send}
      />
    </AuthPage>
  )
}
