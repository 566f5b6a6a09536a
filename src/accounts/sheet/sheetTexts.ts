/*
 * Chooses the account sheet's wording from the reason it opened and puts the credit amount into
 * the texts that mention it. Both returned objects have the same keys, so the sheet can read each
 * text without checking the reason again.
 */
import { flavour } from '@/app/flavour'
import type { GateReason } from '@/gui_widgets/popups/signupViews'
import type { TextSet } from '@/l10n/textSet'

/** The texts of the account sheet that depend on why it opened. */
export function sheetTexts(reason: GateReason, credits: number, texts: TextSet<'common'>) {
  const amount = { credits }
  // Signing in promises no reserved credits, hence the empty text there.
  if (reason === 'signIn') {
    return {
      title: texts.continueToApp({ appName: flavour.productName }),
      subtitle: texts.joinAppToKeepWhatIsYours({ appName: flavour.productName }),
      emailButton: texts.signInWithEmail,
      emailSubtitle: texts.weWillSendVerificationLink,
      reserved: '',
      verified: texts.accountReadyClaimFreeCredits,
      claimButton: texts.claimYourCredits(amount),
    }
  }
  // Every other reason gets the free credits wording: signUpFreeCredits with 20 credits gives
  // signUpNow as title and claimYourCredits with 20.
  const rewarded = reason === 'signUpRewarded'
  return {
    title: rewarded ? texts.signUpGetRewarded : texts.signUpNow,
    subtitle: rewarded ? texts.createAccountInstantlyEarn(amount) : texts.createAccountGetFreeCredits(amount),
    emailButton: texts.signUpWithEmail,
    emailSubtitle: rewarded ? texts.weSendLinkRewardUnlocks(amount) : texts.weSendLinkCreditsUnlock(amount),
    reserved: rewarded ? texts.creditRewardReserved(amount) : texts.creditsReserved(amount),
    verified: rewarded ? texts.accountReadyClaimReward : texts.accountReadyClaimFreeCredits,
    claimButton: rewarded ? texts.claimYourReward(amount) : texts.claimYourCredits(amount),
  }
}
