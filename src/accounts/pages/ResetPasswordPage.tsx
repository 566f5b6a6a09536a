/*
 * Sets a new password through the link that opened the page. Success goes back to the first route,
 * confirms with a toast and opens the sign-in page if nobody is registered; failure keeps the form
 * and shows a message in it until the next edit.
 */
import { useState } from 'react'
import { authService } from '@/accounts/authService'
import { AccountForm } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { newPasswordField } from '@/accounts/pages/fields'
import styles from '@/accounts/pages/ResetPasswordPage.module.css'
import { logError } from '@/app/logging/log'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import { popToFirstRoute, pushPage } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useTexts } from '@/l10n/useTexts'

/** Sets a new password, with the link that was mailed for it. */
export function ResetPasswordPage({ deepLink }: { deepLink: Pick<IncomingLink, 'url'> }) {
  const texts = useTexts('common')
  const [failed, setFailed] = useState(false)

  const reset = async ({ password = '' }) => {
    // A rejection becomes false, so it ends in the same message as a plain refusal and does not
    // reach AccountForm's own error handling.
    const done = await authService()
      .confirmPasswordResetFromLink(deepLink.url, password)
      .catch((error) => {
        logError('Error resetting password', error)
        return false
      })
    if (!done) return setFailed(true)
    // Comes before the sign-in page is pushed, which would otherwise be removed along with this
    // one.
    popToFirstRoute()
    showOverlayToast(texts.passwordResetSuccessful)
    // Where the new password can be used.
    if (!registeredUser()) await pushPage('page_login')
  }

  return (
    <AuthPage title={texts.resetPasswordTitle} text={texts.enterYourNewPasswordBelow} screen="auth_reset">
      <AccountForm
        fields={[
          newPasswordField(texts, texts.newPassword),
          {
            name: 'confirmation',
            label: texts.confirmNewPassword,
            type: 'password',
            autoComplete: 'new-password',
            // An empty confirmation gives null so that no error shows before typing, yet
            // AccountForm still refuses empty fields. With "abc" as the password, "ab" shows the
            // mismatch and "abc" clears it; a later change to the password brings it back, as the
            // check runs on every render.
            check: (value, { password = '' }) => (value && value !== password ? texts.passwordsDoNotMatch : null),
            missing: texts.passwordsDoNotMatch,
          },
        ]}
        submitLabel={texts.resetPassword}
        onSubmit={reset}
        onEdit={() => setFailed(false)}
      >
        {failed && (
          <p className={styles.failure} role="alert">
            {texts.failedToResetPassword}
          </p>
        )}
      </AccountForm>
    </AuthPage>
  )
}
