import {
  AccountSheetModel,
  accountSheetRoute,
  openAccountSheet,
  type SheetOpening,
} from '@/accounts/sheet/accountSheetModel'
import { registeredUser } from '@/app/session'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import type { GateReason } from '@/gui_widgets/popups/signupViews'

/** Opens the account sheet. Answers whether the person went through to its end. */
export async function showAccountGate(
  reason: GateReason,
  source: string,
  more: Pick<SheetOpening, 'start' | 'existingAccount'> = {},
): Promise<boolean> {
  const { AccountSheet } = await import('@/accounts/sheet/AccountSheet')
  // Whoever is signing in already needs no second sheet.
  if (openAccountSheet().current) return false
  const sheet = new AccountSheetModel({ reason, source, ...more })
  const open = openAccountSheet()
  open.current = sheet
  const finished = await showAppPopup<boolean>(<AccountSheet sheet={sheet} />, {
    routeName: accountSheetRoute,
    useSafeArea: false,
  })
  open.current = null
  return finished ?? false
}

/** Asks the person to sign in. Answers whether somebody with an account of their own is signed in afterwards. */
export async function runSignInGate(source: string): Promise<boolean> {
  await showAccountGate('signIn', source)
  return registeredUser() !== null
}

/** The same for a sign-up that earns credits. */
export async function runSignUpRewardedGate(source: string): Promise<boolean> {
  await showAccountGate('signUpRewarded', source)
  return registeredUser() !== null
}

/** Lets the person sign in with the method that their account has, in the open sheet or in a new one. */
export function startLinkRecovery(): Promise<boolean> {
  const open = openAccountSheet().current
  return open ? open.beginLinkRecovery() : showAccountGate('signIn', 'link_recovery', { start: 'linkRecovery' })
}
