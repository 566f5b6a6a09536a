import { flowOfPlacement, loadOnboardingFlow } from '@/engagement/walkthrough/loadOnboardingFlow'
import { Walkthrough } from '@/engagement/walkthrough/Walkthrough'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'

/** As long as a dialog takes to arrive. */
const arrivalMs = 300

/** Leads a person through the walkthrough of a placement; ends when they have left it. */
export async function presentWalkthrough(placement: string, onShown: () => void = () => {}): Promise<void> {
  const loaded = await loadOnboardingFlow(flowOfPlacement(placement))
  const arrival = setTimeout(onShown, arrivalMs)
  await showAppPopup(<Walkthrough loaded={loaded} />, { routeName: 'walkthrough', useSafeArea: false })
  clearTimeout(arrival)
}
