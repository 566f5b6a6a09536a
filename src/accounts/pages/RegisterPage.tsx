/*
 * Creates an account from a name, an address and a password, names the profile and asks for the
 * address to be confirmed before leaving the sign-in pages. It also leads back to the sign-in
 * page, with the address when that already has an account, and offers Google as another way to
 * sign up.
 */
import { authService } from '@/accounts/authService'
import { validateName } from '@/accounts/emailRules'
import { OrDivider } from '@/accounts/OrDivider'
import { AccountForm, type FormField } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { emailField, newPasswordField } from '@/accounts/pages/fields'
import { closeAuthPages, leaveAuthPages } from '@/accounts/pages/leaveAuthPages'
import { ProviderButtons } from '@/accounts/pages/ProviderButtons'
import styles from '@/accounts/pages/RegisterPage.module.css'
import { renameProfile } from '@/accounts/profile/documents'
import { logWarning } from '@/app/logging/log'
import { showNoticeDialog } from '@/gui_widgets/popups/showNoticeDialog'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf, useTexts } from '@/l10n/useTexts'

/** Makes an account with an address and a password. */
export function RegisterPage({ email: known = '' }) {
  const texts = useTexts('common')
  // The string is the answer that openAuthPage hands to the sign-in page: the button for an
  // address already in use closes with it, while a plain close answers nothing.
  const close = useClose<string>()
  const name: FormField = {
    name: 'name',
    label: texts.name,
    type: 'text',
    autoComplete: 'name',
    check: validateName,
    missing: texts.nameTooShort,
  }
  return (
    <AuthPage title={texts.createAccount} screen="auth_register">
      <AccountForm
        fields={[name, emailField(texts, 'username'), newPasswordField(texts)]}
        known={{ email: known }}
        submitLabel={texts.continue}
        otherWay={{ after: 'emailAlreadyInUse', label: texts.signInInstead, go: ({ email }) => close(email) }}
        onSubmit={async ({ name = '', email = '', password = '' }) => {
          await authService().signUpWithEmail(email, name, password)
          // The account exists by now, so a failed rename is only logged. Passed on, it would look
          // like a failed sign-up, and a second try would meet an address that is already in use.
          await renameProfile(name.trim()).catch((error) => logWarning('The profile keeps its old name', error))
          // Not awaited, so that the form's busy indicator ends instead of lasting until the
          // notice is dismissed.
          void askToVerify()
        }}
      >
        <div className={styles.rules}>
          <p>{texts.yourPasswordMustContainAtLeast}</p>
          <ul>
            <li>{texts.eightCharacters}</li>
            <li>{texts.oneCapitalLetter}</li>
            <li>{texts.oneLowercaseLetter}</li>
            <li>{texts.oneSpecialCharacter}</li>
          </ul>
        </div>
        <button type="button" className={styles.signIn} onClick={() => close()}>
          {texts.signIn}
        </button>
      </AccountForm>
      <OrDivider>{texts.orSignUpWith}</OrDivider>
      {/* Who closes the window without signing in goes on in the app. */}
      <ProviderButtons only="google.com" onEnd={closeAuthPages} />
    </AuthPage>
  )
}

/** The account stands; its address is still to be confirmed. */
async function askToVerify(): Promise<void> {
  if (!(await authService().isAccountVerified())) {
    const texts = textsOf('common')
    await showNoticeDialog({ icon: 'mail', title: texts.verificationEmailSent, text: texts.openLinkInMail })
  }
  // Waits for the notice, then closes the pages from the top sign-in page downwards. With the
  // first page, sign-in and register open, the last two close; an account sheet below them would
  // stay too.
  leaveAuthPages()
}
