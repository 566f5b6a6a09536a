/*
 * Shows the reward inside the sign-up sheet's frame; continuing calls `close` without a value,
 * whatever the view passes along.
 */
import { SignupRewardView, SignupSheetFrame } from '@/gui_widgets/popups/signupViews'
import { useClose } from '@/gui_widgets/routeContext'

/** Tells a new account what it has got. */
export function WelcomeRewardPage({ credits }: { credits: number }) {
  const close = useClose()
  return (
    <SignupSheetFrame>
      <SignupRewardView reason="signUpFreeCredits" credits={credits} onContinue={() => close()} />
    </SignupSheetFrame>
  )
}
