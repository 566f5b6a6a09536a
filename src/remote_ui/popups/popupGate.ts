import { wait } from '@/app/logging/waits'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { isDialogOpen } from '@/gui_widgets/popups/showAppPopup'
import { popupHooks } from '@/remote_ui/popups/hooks'

/** Whether a popup may appear now: not during the start, and never above another popup or a tour. */
export function mayShowPopupNow(hostShowing: boolean, appOpen = false): boolean {
  const { pageHome, walkthrough, startupPrompts } = milestones()
  if (!pageHome.isDone || !walkthrough.isDone || (appOpen && !startupPrompts.isDone)) return false
  return !hostShowing && !isDialogOpen() && !isPopupRouteOpen() && !popupHooks().isTourStepOnScreen()
}

const isPopupRouteOpen = (): boolean => {
  const { top } = navigator()
  return top !== undefined && top.kind !== 'page'
}

const pauseMs = 250
const patienceMs = 30_000

/** Waits for the end of the start, and then for a moment in which a popup may appear; false when none comes. */
export async function waitForPopupGate(isShowing: () => boolean): Promise<boolean> {
  const { pageHome, walkthrough } = milestones()
  await pageHome.settled()
  await walkthrough.settled()
  for (let waited = 0; !mayShowPopupNow(isShowing()); waited += pauseMs) {
    if (waited >= patienceMs) return false
    await wait(pauseMs)
  }
  return true
}
