/*
 * Offers sign-in by password, by provider and by mailed link, and opens the pages for registering
 * and for a forgotten password. The address typed here travels along to those pages, and the
 * register page can send one back, which then fills the form. Every successful way in ends in
 * leaveAuthPages, which does nothing until a registered user is there.
 */
import { useCallback, useEffect, useState } from 'react'
import { authService } from '@/accounts/authService'
import { OrDivider } from '@/accounts/OrDivider'
import { AccountForm } from '@/accounts/pages/AccountForm'
import { AuthPage } from '@/accounts/pages/AuthPage'
import { emailField, passwordField } from '@/accounts/pages/fields'
import styles from '@/accounts/pages/LoginPage.module.css'
import { leaveAuthPages } from '@/accounts/pages/leaveAuthPages'
import { openAuthPage } from '@/accounts/pages/openAuthPage'
import { ProviderButtons } from '@/accounts/pages/ProviderButtons'
import { Button } from '@/gui_widgets/controls/Button'
import { useTexts } from '@/l10n/useTexts'

/** Signs in to an account that exists, and leads to every other way in. Whoever is new finds the form for an account on top. */
export function LoginPage({ isNew = false }: { isNew?: boolean }) {
  const texts = useTexts('common')
  // Follows each edit so that the links can pass the address on; it does not feed the form, which
  // keeps its own values.
  const [typed, setTyped] = useState('')
  /** Of somebody who wanted a new account and has one. */
  const [known, setKnown] = useState('')
  // The stable identity matters: the effect below depends on it and would otherwise open the
  // register page again after each render.
  const register = useCallback(async (email?: string) => {
    const owner = await openAuthPage('register', email)
    // Nothing comes back when the register page was closed without an address or was not opened at
    // all; the form then keeps what was typed.
    if (!owner) return
    // Being the form's key, a changed address builds the form anew, which is needed because it
    // reads its known values only when it mounts.
    setKnown(owner)
    // The form reports edits only, not its initial values, so the links have to learn the address
    // here.
    setTyped(owner)
  }, [])
  useEffect(() => {
    if (isNew) void register()
  }, [isNew, register])
  return (
    <AuthPage title={texts.signIn} text={texts.pleaseEnterYourEmailAndPassword} screen="auth_login">
      <AccountForm
        key={known}
        known={{ email: known }}
        onEdit={({ email = '' }) => setTyped(email)}
        fields={[emailField(texts, 'username'), passwordField(texts)]}
        submitLabel={texts.signIn}
        onSubmit={async ({ email = '', password = '' }) => {
          await authService().signInWithEmail(email, password)
          leaveAuthPages()
        }}
        onFailureShown={leaveAuthPages}
      >
        <div className={styles.links}>
          <button type="button" onClick={() => register(typed)}>
            {texts.createAccount}
          </button>
          <button type="button" className={styles.accent} onClick={() => openAuthPage('forgotPassword', typed)}>
            {texts.forgotPassword}
          </button>
        </div>
      </AccountForm>
      <OrDivider>{texts.orSignInWith}</OrDivider>
      <ProviderButtons />
      <Button kind="outlined" wide icon="mail" className={styles.link} onClick={() => openAuthPage('magicLink', typed)}>
        {texts.signInWithEmailLink}
      </Button>
    </AuthPage>
  )
}
