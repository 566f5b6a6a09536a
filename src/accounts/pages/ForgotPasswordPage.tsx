/*
 * Takes an address, mails the reset link to it and closes again with a short confirmation.
 * AccountForm calls the handler only with an address that passed its check.
 */
import { authService } from '@/accounts/authService'
import { AccountForm } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { emailField } from '@/accounts/pages/fields'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Mails a link that sets a new password. */
export function ForgotPasswordPage({ email: known = '' }) {
  const texts = useTexts('common')
  const close = useClose()
  return (
    <AuthPage title={texts.resetPassword} screen="auth_forgot">
      <AccountForm
        fields={[emailField(texts, 'email')]}
        known={{ email: known }}
        submitLabel={texts.sendResetLink}
        onSubmit={async ({ email = '' }) => {
          // A failure thrown here skips the closing and the toast, and AccountForm shows it, an
          // unknown user for instance beside the address field.
          await authService().sendPasswordResetEmail(email)
          close()
          showOverlayToast(texts.resetLinkSent({ email }))
        }}
      />
    </AuthPage>
  )
}
