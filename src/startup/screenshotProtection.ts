/*
 * Keeps the device's blocking of screenshots in step with the debug flag and the route on top. A
 * change in either works out the wish anew, and a wish that differs from the last one goes into a
 * queue.
 */
import { platform } from '@/app/environment'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { navigator } from '@/app/routing/navigator'
import { debugSettings } from '@/app/storage/timedPrefsCache'

/** Keeps pictures of the screen from being taken where the device can do that: everywhere but on what may be shown around. */
export function protectScreenshots(): void {
  const changes = new FutureStreamer()
  const isSwitchedOff = debugSettings().watch('screenshotProtectionDisabled', 'flag', false)
  let applied: boolean | null = null
  let asked: boolean | null = null

  const apply = async (on: boolean) => {
    if (on === applied) return
    const name = on ? 'enable' : 'disable'
    try {
      if (await platform().device.blockScreenshots(on)) {
        // Set after the plugin has agreed, so a refused or failed switch is not taken for done.
        applied = on
        logInfo(`Screenshot protection ${name}d`)
      } else logWarning(`Screenshot protection ${name} not applied by the plugin`)
    } catch (error) {
      logError('Failed to set screenshot protection', error)
    }
  }
  const follow = () => {
    const on = !isSwitchedOff.value && navigator().top?.allowsScreenshots !== true
    if (on === asked) return
    // Noted before the queued work runs: going between two routes that both forbid pictures queues
    // nothing new.
    asked = on
    void changes.enqueue(() => apply(on))
  }
  isSwitchedOff.listen(follow)
  navigator().routes.listen(follow)
  follow()
}
