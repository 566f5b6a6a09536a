import { navigator } from '@/app/routing/navigator'
import { busyState, busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import type { Value } from '@/platform/notifier'

/** What lies behind the back button. While somebody waits for something, it gives that up, and the page stays. */
export const wayBack = (): { depth: Value<number>; leave(): Promise<boolean> } => {
  const { routes } = navigator()
  const busy = busyState()
  const depth = () => Math.max(0, routes.value.length - 1) + (busy.value.busy ? 1 : 0)
  return {
    depth: {
      get value() {
        return depth()
      },
      listen(listener) {
        const tell = () => listener(depth())
        const stops = [routes.listen(tell), busy.listen(tell)]
        return () => {
          for (const stop of stops) stop()
        }
      },
    },
    async leave() {
      if (!busy.value.busy) return navigator().leave()
      busyStep().value?.cancel()
      return false
    },
  }
}
