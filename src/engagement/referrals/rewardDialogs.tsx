import { runSignInGate } from '@/accounts/sheet/accountGate'
import { flavour } from '@/app/flavour'
import { pushPage } from '@/app/routing/pages'
import { untilNothingAsks } from '@/app/routing/untilNothingAsks'
import { autoRedeemReferral, canRedeemCodes, startReferralWatcher, tellRefusal } from '@/engagement/referrals/referrals'
import styles from '@/engagement/referrals/rewardDialogs.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { GiftBox } from '@/gui_widgets/popups/RewardIllustrations'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf, useTexts } from '@/l10n/useTexts'

interface RewardDialogProps {
  title: string
  message: string
  /** What stands to be done, in the order in which it is done. */
  steps?: readonly string[]
  button: string
}

function RewardDialog({ title, message, steps = [], button }: RewardDialogProps) {
  const { dismiss } = useTexts('common')
  const close = useClose<boolean>()
  return (
    <div data-theme="dark" className={styles.dialog}>
      <IconButton icon="cancel" label={dismiss} className={styles.close} onClick={() => close()} />
      <h2 className={styles.title}>
        {title}
        <AppIcon icon="lightning" size={24} label="" active className={styles.bolt} />
      </h2>
      <GiftBox />
      <p className={styles.message}>{message}</p>
      {steps.length > 0 && (
        <ol className={styles.steps}>
          {steps.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      )}
      <Button kind="next" size="large" wide onClick={() => close(true)}>
        {button}
      </Button>
    </div>
  )
}

async function showCreditRewardDialog(credits: number, message: string, button: string): Promise<void> {
  const title = textsOf('common').youWonCredits({ credits })
  // Such as the last step of a sign-up.
  await untilNothingAsks()
  if (await showAppPopup<boolean>(<RewardDialog title={title} message={message} button={button} />))
    await pushPage('page_referral_status')
}

/** What a person has earned by a friend's code. */
export function showReferralGiftDialog(credits: number): Promise<void> {
  const texts = textsOf('common')
  const message = texts.wonCreditsForInstalling({ credits, appName: flavour.productName })
  return showCreditRewardDialog(credits, message, texts.inviteFriends)
}

/** What a person has earned because friends used their code. */
function showReferrerRewardDialog(friends: number, credits: number): Promise<void> {
  const texts = textsOf('common')
  const message = texts.friendsInstalledViaInvitation({ friends, credits, appName: flavour.productName })
  return showCreditRewardDialog(credits, message, texts.seeDetails)
}

/** Redeems the code that waits, and shows what it earned or why it earned nothing. */
export async function redeemPendingReferral({ atStart = false } = {}): Promise<void> {
  const outcome = await autoRedeemReferral()
  if (!outcome) return
  if ('earned' in outcome) return showReferralGiftDialog(outcome.earned)
  // Nobody has asked for it just now, and the next start tries it again.
  if (atStart && !outcome.isFinal) return
  await untilNothingAsks()
  await showMessageBar(await tellRefusal(outcome.refusal, outcome.code))
}

/** Asks somebody who came by a friend's link to sign up, which earns credits for both. */
export async function inviteToSignUp(): Promise<void> {
  if (!canRedeemCodes()) return
  const texts = textsOf('common')
  const accepted = await showAppPopup<boolean>(
    <RewardDialog
      title={texts.youGetRewarded}
      message={texts.acceptedFriendsInvitation}
      steps={[texts.signUpFirst, texts.youWillBeRewarded]}
      button={texts.signUp}
    />,
  )
  if (accepted && (await runSignInGate('referral'))) await redeemPendingReferral()
}

/** The part of the start that is about friends; runs once home stands. */
export async function runReferralStartupStep(): Promise<void> {
  await redeemPendingReferral({ atStart: true })
  startReferralWatcher((friends, credits) => void showReferrerRewardDialog(friends, credits))
}
