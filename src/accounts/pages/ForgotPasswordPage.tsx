import { authService } from '@/accounts/authService'
import { AccountForm } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { emailField } from '@/accounts/pages/fields'
import { navigator } from '@/app/routing/navigator'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

const toastMs = 5000

/** Mails a link that sets a new password. */
export function ForgotPasswordPage() {
  const texts = useTexts('common')
  const route = useRoute()
  return (
    <AuthPage title={texts.resetPassword} screen="auth_forgot">
      <AccountForm
        fields={[emailField(texts, 'email')]}
        submitLabel={texts.sendResetLink}
        onSubmit={async ({ email = '' }) => {
          await authService().sendPasswordResetEmail(email)
          if (route) navigator().close(route)
          showOverlayToast(texts.resetLinkSent({ email }), { duration: toastMs })
        }}
      />
    </AuthPage>
  )
}
