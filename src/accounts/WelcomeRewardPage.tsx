import { navigator } from '@/app/routing/navigator'
import { SignupRewardView, SignupSheetFrame } from '@/gui_widgets/popups/signupViews'
import { useRoute } from '@/gui_widgets/routeContext'

/** Tells a new account what it has got. */
export function WelcomeRewardPage({ credits }: { credits: number }) {
  const route = useRoute()
  return (
    <SignupSheetFrame>
      <SignupRewardView
        reason="signUpFreeCredits"
        credits={credits}
        onContinue={() => route && navigator().close(route)}
      />
    </SignupSheetFrame>
  )
}
