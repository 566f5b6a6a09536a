/*
 * Runs a walkthrough by its placement on request and reports how it ended, sets the display mode,
 * and shows the widget gallery below. The placement and the mode are both kept in the debug
 * settings, but differently: the placement is read once and written when a walkthrough is started,
 * while the mode is watched and written as soon as it is chosen. The result of a run lives only in
 * the page's state.
 */
import { useState } from 'react'
import { logError, logInfo } from '@/app/logging/log'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { presentWalkthrough } from '@/engagement/walkthrough/presentWalkthrough'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { useValue } from '@/platform/notifier'
import { WidgetGallery } from '@/remote_ui/widgets/WidgetGallery'
import { ConsolePage, ConsoleSection } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/RemoteUiTestingScreen.module.css'

/**
 * Stands in for an empty field, and is also the field's placeholder, so the user sees what will be
 * used.
 */
const usualPlacement = 'plc_onboarding'
const lastPlacementKey = 'lastWalkthroughPlacement'
/**
 * The names are stored as they stand and are also the visible text of the options.
 */
const displayModes = ['defaultMode', 'local', 'remote']

interface TestResult {
  succeeded: boolean
  message: string
  /**
   * Already formatted, with a 24-hour clock such as 14:05:09, so later redraws do not alter it.
   */
  time: string
}

/** Shows the walkthrough of any placement, and every widget that published layouts can use. */
export function RemoteUiTestingScreen() {
  const [placement, setPlacement] = useState(() => debugSettings().readCachedTyped(lastPlacementKey, 'text') ?? '')
  const [busy, setBusy] = useState(false)
  const [result, setResult] = useState<TestResult | null>(null)
  const [stored] = useState(() => debugSettings().watch('uiDisplayMode', 'text', 'defaultMode'))
  const mode = useValue(stored)

  const show = async () => {
    // An empty string must fall back too, which is why this is not the nullish operator.
    const id = placement || usualPlacement
    setBusy(true)
    // Removes the previous outcome, so it cannot be taken for that of the run now in progress.
    setResult(null)
    const end = (succeeded: boolean, message: string) =>
      setResult({ succeeded, message, time: new Date().toLocaleTimeString('en-GB') })
    try {
      logInfo(`Showing walkthrough: placement=${id}`)
      // Stored before presenting, so the placement is remembered even if the walkthrough fails.
      // The fallback is stored as well and fills the field when the page is next opened. If the
      // write itself fails, the walkthrough is not shown and the run ends as failed.
      await debugSettings().writeStored(lastPlacementKey, id)
      await presentWalkthrough(id)
      end(true, 'Walkthrough completed')
    } catch (error) {
      logError('Failed to show walkthrough', error)
      end(false, `Error: ${error}`)
    }
    // Reached after success and failure alike, since the catch does not rethrow; the button would
    // otherwise stay busy.
    setBusy(false)
  }
  // A stored mode that is not among the known names is displayed as defaultMode, but the stored
  // value stays until another option is picked.
  return (
    <ConsolePage title="Remote UI Testing">
      <ConsoleSection title="Walkthrough Testing">
        <p>Test walkthrough display with custom placement</p>
        <TextField label="Placement ID" value={placement} onChange={setPlacement} placeholder={usualPlacement} />
        <Button kind="filled" wide busy={busy} onClick={show}>
          Show Walkthrough
        </Button>
        {result && (
          <div className={`${styles.result} ${result.succeeded ? styles.succeeded : ''}`} role="status">
            <strong>{result.succeeded ? 'Success' : 'Failed'}</strong>
            <span>{result.message}</span>
            <small>Time: {result.time}</small>
          </div>
        )}
      </ConsoleSection>
      <ConsoleSection title="Display Mode">
        <select
          className={styles.choice}
          aria-label="Display Mode"
          value={displayModes.includes(mode) ? mode : 'defaultMode'}
          onChange={(event) => void debugSettings().writeStored('uiDisplayMode', event.target.value)}
        >
          {displayModes.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </ConsoleSection>
      <WidgetGallery />
    </ConsolePage>
  )
}
