/*
 * Gives the bars' sign-in, account and logging controls their actions. They are assigned into the
 * existing services object, so its other fields remain and a repeated call merely replaces these
 * three.
 */
import { openAccountEntry } from '@/accounts/entry/accountEntry'
import { runSignInGate } from '@/accounts/sheet/accountGate'
import { barServices } from '@/gui_widgets/bars/barServices'
import { toggleLogging } from '@/settings/console/debugMode'

/** What the controls of the app's own bars do. */
export const enterBarActions = (): void =>
  void Object.assign(barServices(), {
    signIn: () => void runSignInGate('appbar'),
    openAccount: () => void openAccountEntry(),
    toggleLogging: () => void toggleLogging(),
  })
