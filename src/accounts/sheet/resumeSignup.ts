import { authService } from '@/accounts/authService'
import { showAccountGate } from '@/accounts/sheet/accountGate'
import { earnsCredits, openAccountSheet, rewardReason } from '@/accounts/sheet/accountSheetModel'
import { readSignupPendingPlacement, storeSignupPendingPlacement } from '@/accounts/signupPlacement'
import { grantWelcomeGiftOnSignIn, isWelcomeGiftEnabled } from '@/accounts/welcomeGift'
import { registeredUser } from '@/app/session'

/**
 * Goes on after a sign-in by link, where the person had left off to open their mail. Answers whether they see something
 * of it.
 */
export async function completePostSignIn(): Promise<boolean> {
  const placement = readSignupPendingPlacement()
  if (!placement || !registeredUser()) return grantWelcomeGiftOnSignIn()
  const existingAccount = !authService().lastSignInCreatedAccount
  const reason = existingAccount || !isWelcomeGiftEnabled() ? 'signIn' : rewardReason(placement.reason)
  await storeSignupPendingPlacement(null)
  const step = earnsCredits(reason) ? 'verified' : 'done'
  const open = openAccountSheet().current
  if (open) open.goTo(step, { reason, existingAccount })
  else void showAccountGate(reason, placement.source, { start: step, existingAccount })
  return true
}

/** What follows a sign-in from a page of the app. The account sheet has steps of its own for that. */
export function giveWelcomeGiftAfterSignIn(): void {
  if (!openAccountSheet().current) void grantWelcomeGiftOnSignIn()
}
