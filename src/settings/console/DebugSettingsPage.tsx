/*
 * Lets the user choose the analytics mode, switch logging and screenshots, and wipe the app's
 * data. The settings are not copied into state of the page: it watches the stored values, and its
 * handlers write to the same store, so the controls follow what is stored. Resetting is separate
 * from this flow: it asks first, clears under a busy indicator and then reports what was left
 * over.
 */
import type { ReactNode } from 'react'
import { useId, useState } from 'react'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { Button } from '@/gui_widgets/controls/Button'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showNoticeDialog } from '@/gui_widgets/popups/showNoticeDialog'
import { useValue } from '@/platform/notifier'
import { ConsolePage, ConsoleSection } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/DebugSettingsPage.module.css'
import { clearAppData } from '@/settings/console/resetAppData'

/**
 * The names are both the option values and what is stored, so renaming one would orphan a mode
 * already saved on a device. The labels are only for display.
 */
const analyticsModes = {
  defaultMode: 'Default (Physical Device & Production)',
  enabled: 'Enabled (Force Analytics)',
  disabled: 'Disabled (No Analytics)',
} as const

/** How this device treats analytics, the log and screenshots, and a way to begin anew. */
export function DebugSettingsPage() {
  // The initializer runs once, so the page keeps the same three watched values across redraws. The
  // last argument of each is the value for a setting that was not stored.
  const [settings] = useState(() => ({
    mode: debugSettings().watch('analyticsMode', 'text', 'defaultMode'),
    logging: debugSettings().watch('loggingEnabled', 'flag', false),
    screenshots: debugSettings().watch('screenshotProtectionDisabled', 'flag', false),
  }))
  const mode = useValue(settings.mode)
  const logging = useValue(settings.logging)
  const screenshots = useValue(settings.screenshots)

  // The default mode is kept as the absence of a stored value: choosing it removes the key, and
  // the default given to the watch above applies again. The other modes are stored by name.
  const setMode = (chosen: string) =>
    chosen === 'defaultMode'
      ? debugSettings().remove('analyticsMode')
      : debugSettings().writeStored('analyticsMode', chosen)
  const allowScreenshots = (on: boolean) => debugSettings().writeStored('screenshotProtectionDisabled', on)
  // Switching logging on also allows screenshots; switching it off leaves that permission as it
  // is. The order matters on failure: if the first write is rejected, the screenshot setting is
  // not touched.
  const setLogging = async (on: boolean) => {
    await debugSettings().writeStored('loggingEnabled', on)
    if (on) await allowScreenshots(true)
  }
  return (
    <ConsolePage title="Debug Settings">
      <ConsoleSection title="Analytics Mode">
        <p>
          Override analytics behavior. Use "Default" for normal behavior (physical devices in production), or force
          "Enabled" or "Disabled".
        </p>
        <select className={styles.choice} value={mode} onChange={(event) => void setMode(event.target.value)}>
          {Object.entries(analyticsModes).map(([name, label]) => (
            <option key={name} value={name}>
              {label}
            </option>
          ))}
        </select>
        <p className={styles.notice}>Requires app restart to take effect</p>
      </ConsoleSection>
      <Switch title="Enable Logging" on={logging} onChange={setLogging}>
        Write application logs to file. Logs can be viewed in the Log Viewer. May impact performance if enabled for
        extended periods.
      </Switch>
      <Switch title="Disable Screenshot Protection" on={screenshots} onChange={allowScreenshots}>
        Allow screenshots and screen recording, for debugging and for pictures of the app during development.
      </Switch>
      <ConsoleSection title="Reset App Data">
        <p>
          Clear all app data including database, user preferences, projects, cache, and sign out. This action cannot be
          undone.
        </p>
        <Button kind="danger" wide icon="refresh" onClick={resetAppData}>
          Reset All App Data
        </Button>
        <p className={styles.notice}>
          This will delete all local data, sign you out, and remove all projects and files
        </p>
      </ConsoleSection>
      <p className={styles.foot}>Debug settings are stored locally and do not sync across devices.</p>
    </ConsolePage>
  )
}

interface SwitchProps {
  title: string
  on: boolean
  /**
   * May return a promise; the switch neither waits for it nor reads its result.
   */
  onChange: (on: boolean) => unknown
  children: ReactNode
}

/**
 * A controlled checkbox: it keeps no state, asks for the opposite of the present value, and
 * changes its look only when the parent passes the new one in.
 */
function Switch({ title, on, onChange, children }: SwitchProps) {
  // Ties the section's heading to the checkbox as its accessible name; useId keeps the two
  // switches of the page apart.
  const id = useId()
  return (
    <ConsoleSection title={title} titleId={id}>
      <div className={styles.switch}>
        <p>{children}</p>
        <input
          type="checkbox"
          role="switch"
          aria-checked={on}
          aria-labelledby={id}
          checked={on}
          onChange={() => void onChange(!on)}
        />
      </div>
    </ConsoleSection>
  )
}

/**
 * Goes through question, clearing and notice in turn. Declining the question ends it before
 * anything is touched.
 */
async function resetAppData(): Promise<void> {
  const question = [
    'This will permanently delete:',
    '• All database models and preferences',
    '• All projects and user content',
    '• All cache and temporary files',
    '• Current user session (sign out)',
    'This action cannot be undone.',
  ].join('\n')
  if (!(await showWarningConfirm(question, { confirmLabel: 'Reset', cancelLabel: 'Cancel', maxLines: 12 }))) return
  const left = await runWithBusyIndicator(clearAppData)
  // A missing result ends here without a notice. An empty list is truthy, so it passes and stands
  // for complete success.
  if (!left) return
  // The list names what resisted: with the entries cache and projects, the text reads "This could
  // not be cleared: cache, projects."
  const outcome = left.length
    ? `This could not be cleared: ${left.join(', ')}.`
    : 'All app data has been cleared successfully.'
  // The title and the advice to restart are the same in both cases; only the icon and the first
  // sentence tell a partial reset from a full one.
  await showNoticeDialog({
    icon: left.length ? 'warning2' : 'done',
    title: 'Reset Complete',
    text: `${outcome} Please restart the app for a clean state.`,
  })
}
