import { logBook } from '@/app/logging/log'
import { PlatformError } from '@/platform/errors'
import { runBootstrap } from '@/startup/bootstrap'

/** Two writers met, and one of them will try again: nothing is broken. */
const isLostRace = (error: unknown) => error instanceof PlatformError && error.code === 'aborted'
const logUncaught = (message: string, error: unknown) =>
  logBook.write(isLostRace(error) ? 'error' : 'fatal', 'main', message, error)

// Whatever nobody catches ends here: it is logged and the app goes on.
addEventListener('error', (event) => logUncaught('PlatformDispatcherError', event.error ?? event.message))
addEventListener('unhandledrejection', (event) => logUncaught('runZonedGuardedError', event.reason))

runBootstrap(document.getElementById('app')!).catch((error) => {
  logBook.write('fatal', 'main', 'The start failed', error)
  showStartFailure(error)
})

/** Nothing of the app may work here, so this page stands alone. */
function showStartFailure(error: unknown): void {
  const page = document.createElement('div')
  page.style.cssText =
    'position:fixed;inset:0;display:grid;place-content:center;gap:16px;padding:24px;text-align:center;background:#000821;color:#fff;font:16px system-ui;z-index:2'
  const text = document.createElement('p')
  text.textContent = `Tavimo could not start. ${error instanceof Error ? error.message : ''}`
  const again = document.createElement('button')
  again.textContent = 'Try again'
  again.style.cssText =
    'justify-self:center;padding:12px 24px;border:0;border-radius:12px;background:#3969ff;color:#fff;font:inherit'
  again.onclick = () => location.reload()
  page.append(text, again)
  document.body.append(page)
}
