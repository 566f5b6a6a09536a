import { flowOfPlacement, loadOnboardingFlow } from '@/engagement/walkthrough/loadOnboardingFlow'
import { Walkthrough } from '@/engagement/walkthrough/Walkthrough'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'

/** Leads a person through the walkthrough of a placement; ends when they have left it. */
export async function presentWalkthrough(placement: string): Promise<void> {
  const loaded = await loadOnboardingFlow(flowOfPlacement(placement))
  await showAppPopup(<Walkthrough loaded={loaded} />, { routeName: 'walkthrough', useSafeArea: false })
}
