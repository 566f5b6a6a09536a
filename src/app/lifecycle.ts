/*
 * Passes changes of the platform's app state on to steps that other code has put into three sets.
 * The service subscribes as it is built, and each state then selects one set, whose steps run one
 * after another in the order they were added. No step's result is awaited.
 */
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo } from '@/app/logging/log'

type Moment = 'onPause' | 'onResume' | 'onDetach'
const marks: Record<Moment, string> = { onPause: '⏸️', onResume: '▶️', onDetach: '🚫' }

/** Steps that other code enters for the moments when the app leaves the screen, comes back, or ends. */
class Lifecycle {
  readonly onPause = new Set<() => void>()
  readonly onResume = new Set<() => void>()
  readonly onDetach = new Set<() => void>()

  /**
   * The event goes out before the steps run, so it carries the context from before they change
   * anything.
   */
  follow(state: 'resumed' | 'hidden' | 'detached'): void {
    if (state === 'hidden') logAnalyticsEvent('sess_app_done')
    if (state === 'resumed') logAnalyticsEvent('sess_app_start')
    this.#run({ hidden: 'onPause', resumed: 'onResume', detached: 'onDetach' }[state] as Moment)
  }

  #run(moment: Moment): void {
    for (const step of this[moment]) {
      logInfo(`${marks[moment]} Executing ${moment} Callback`)
      step()
      logInfo(`${marks[moment]} ${moment} Callback Executed`)
    }
  }
}

export const lifecycle = service(({ platform }) => {
  const lifecycle = new Lifecycle()
  platform.device.lifecycle.listen((state) => lifecycle.follow(state))
  return lifecycle
})
