import { AccountError } from '@/accounts/accountError'
import { authService } from '@/accounts/authService'
import { isReviewAccountEmail } from '@/accounts/emailRules'
import { rememberMagicLinkEmail } from '@/accounts/magicLinkEmail'
import { promptForPassword } from '@/accounts/sheet/prompts'
import { storeSignupPendingPlacement } from '@/accounts/signupPlacement'
import { popToFirstRoute } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showNoticeDialog } from '@/gui_widgets/popups/showNoticeDialog'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'

/** Signs out and goes on with a new anonymous account. Answers whether that worked. */
export async function logOutFromSettings(): Promise<boolean> {
  const done = await runWithBusyIndicator(async () => {
    await authService().signOut()
    await authService().ensureSignedIn({ silent: true })
    return true
  })
  return done ?? false
}

/** Deletes the account for good, after a question. */
export async function confirmDeleteAccount(): Promise<void> {
  const texts = textsOf('common')
  if (!(await showWarningConfirm(texts.deleteAccountForGood, { confirmLabel: texts.deleteAccount }))) return
  if (!(await deleteAccountWithReauth())) return
  popToFirstRoute()
  await showMessageBar(texts.accountDeleted, { success: true })
}

/** Asks who is there when the last sign-in is too old for that. Answers whether the account is gone. */
async function deleteAccountWithReauth(): Promise<boolean> {
  const email = registeredUser()?.email
  let isProofNeeded = false
  const deleted = await runWithBusyIndicator(async () => {
    try {
      return await deleteAndGoOn()
    } catch (error) {
      if (!email || !(error instanceof AccountError && error.kind === 'recentLoginRequired')) throw error
      isProofNeeded = true
      return false
    }
  })
  return email && isProofNeeded ? proveAndDelete(email) : (deleted ?? false)
}

async function deleteAndGoOn(): Promise<boolean> {
  if (!(await authService().deleteAccount())) return false
  // The backend has dropped the account's jobs: nothing is left to wait for.
  for (const job of backgroundJobs().jobs) if (!job.onDevice) await backgroundJobs().stopTrackingJob(job.id)
  await storeSignupPendingPlacement(null)
  await authService().ensureSignedIn({ silent: true })
  return true
}

/** The mailbox is the proof; only reviewers, who have none, show a password. */
async function proveAndDelete(email: string): Promise<boolean> {
  const texts = textsOf('common')
  if (isReviewAccountEmail(email)) {
    const password = await promptForPassword(texts.password)
    if (!password) return false
    const deleted = await runWithBusyIndicator(async () => {
      await authService().reauthenticateWithPassword(password)
      return deleteAndGoOn()
    })
    return deleted ?? false
  }
  const sent = await runWithBusyIndicator(async () => {
    await authService().sendSignInLink(email)
    await rememberMagicLinkEmail(email)
    return true
  })
  if (sent)
    await showNoticeDialog({
      icon: 'mail',
      title: texts.checkYourInbox,
      text: texts.confirmItsYouThenDeleteAgain({ email }),
    })
  return false
}

/** Mails the link that confirms the address once more. Answers whether it went out. */
export async function resendVerificationFromSettings(): Promise<boolean> {
  const sent = await runWithBusyIndicator(async () => {
    await authService().sendVerificationEmail()
    return true
  })
  if (sent) void showMessageBar(textsOf('common').verificationEmailSent, { success: true })
  return sent ?? false
}
