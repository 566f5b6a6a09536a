/*
 * Decides what the settings offer for the account. A registered user gets a popup, which is the
 * account dialog once the address is confirmed and a reminder to confirm it before that; a guest
 * is sent to the sign-in page. The popups leave the work to the account actions and use the
 * boolean that comes back to decide whether to close.
 */
import { authService } from '@/accounts/authService'
import {
  confirmDeleteAccount,
  logOutFromSettings,
  resendVerificationFromSettings,
} from '@/accounts/entry/accountActions'
import styles from '@/accounts/entry/accountEntry.module.css'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { currentUser, registeredUser } from '@/app/session'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The account entry of the settings: a sign-in for guests, else the account with its ways out. */
export async function openAccountEntry(): Promise<void> {
  if (registeredUser()) {
    // The popup is picked once, before it opens: an address confirmed while the notice is up does
    // not turn it into the account dialog.
    await showAppPopup((await authService().isAccountVerified()) ? <AccountDialog /> : <UnverifiedNotice />)
    return
  }
  logAnalyticsEvent('set_signin_tap')
  await pushPage('page_login')
}

/**
 * Deleting does not close this dialog itself, as confirmDeleteAccount goes back to the first route
 * once the account is gone and leaves everything in place when the question is declined.
 */
function AccountDialog() {
  const texts = useTexts('common')
  const close = useClose()
  const user = useValue(currentUser())
  const signOut = async () => {
    // True comes only after both the sign-out and the new anonymous sign-in, so the dialog stays
    // open for another try when either gave no result.
    if (await logOutFromSettings()) close()
  }
  return (
    <PopupCard className={styles.dialog}>
      <header className={styles.header}>
        <AppIcon icon="profile" label="" />
        <h2>{texts.account}</h2>
        <IconButton icon="cancel" label={texts.dismiss} onClick={() => close()} />
      </header>
      {user?.email && <p className={styles.email}>{user.email}</p>}
      <button type="button" className={styles.row} onClick={signOut}>
        <AppIcon icon="signOut" label="" />
        {texts.signOut}
      </button>
      <button type="button" className={`${styles.row} ${styles.danger}`} onClick={confirmDeleteAccount}>
        <AppIcon icon="clear" label="" />
        {texts.deleteAccount}
      </button>
    </PopupCard>
  )
}

function UnverifiedNotice() {
  const texts = useTexts('common')
  const close = useClose()
  const resend = async () => {
    // Closes only when the mail went out; the success message is not awaited there, so the notice
    // goes without waiting for it.
    if (await resendVerificationFromSettings()) close()
  }
  const signOut = async () => {
    if (await logOutFromSettings()) close()
    logAnalyticsEvent('set_signout_tap')
  }
  return (
    <PopupCard>
      <EmptyState icon="mail" title={texts.pleaseVerifyYourEmailFirst} text={texts.openLinkInMail} />
      <PopupActions>
        <Button onClick={signOut}>{texts.signOut}</Button>
        <Button kind="filled" onClick={resend}>
          {texts.resend}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
