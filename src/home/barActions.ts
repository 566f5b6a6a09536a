import { runSignInGate } from '@/accounts/sheet/accountGate'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { barServices } from '@/gui_widgets/bars/barServices'
import { showPageAsPopup } from '@/remote_ui/view/navigation'

/** Five quick taps on a bar's title turn detailed logging on or off, as the debug console does. */
async function toggleLogging(): Promise<void> {
  const store = debugSettings()
  await store.writeStored('loggingEnabled', !(await store.readStoredValue('loggingEnabled', 'flag', false)))
}

/** What the controls of the app's own bars do. */
export const enterBarActions = (): void =>
  void Object.assign(barServices(), {
    signIn: () => void runSignInGate('appbar'),
    openAccount: () => void showPageAsPopup('page_settings'),
    toggleLogging: () => void toggleLogging(),
  })
