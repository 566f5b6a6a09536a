/*
 * Shows the log file as a list that can be searched, filtered by level, shared and cleared. The
 * file's text is the source: it is loaded on opening and whenever the file changes, then parsed
 * into entries, filtered, and cut to the number of rows allowed. The later stages are derived
 * while drawing, so replacing the text refreshes them all. The badges are different: they come
 * from the log book's own counters, not from the parsed text.
 */
import { useCallback, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { platform } from '@/app/environment'
import { logBook, logFilePath } from '@/app/logging/log'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useValue } from '@/platform/notifier'
import { ConsolePage } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/LogViewerPage.module.css'
import {
  entryPassesFilters,
  type LogEntry,
  type LogLevel,
  levelOf,
  logLevels,
  parseLogText,
} from '@/settings/console/logText'

/** Rows drawn at first, and with each wish for more. */
const portion = 300

/**
 * Flushes first, so that entries the log book still holds are in the file before it is read. The
 * decoder is lenient, unlike the file browser's: a damaged byte becomes a replacement character
 * and the rest of the log stays readable.
 */
async function readLog(): Promise<string> {
  await logBook.flush()
  return new TextDecoder().decode(await platform().files.read(logFilePath))
}

/** The log file, the newest entry first, as it grows. */
export function LogViewerPage() {
  const [text, setText] = useState('')
  // Holds the levels switched off, not those on, so the empty set at the start hides nothing.
  const [hidden, setHidden] = useState<ReadonlySet<LogLevel>>(new Set())
  const [query, setQuery] = useState('')
  const [rows, setRows] = useState(portion)
  const warnings = useValue(logBook.warnings)
  const errors = useValue(logBook.errors)

  // A failed read becomes the text itself and appears in the list, where the filters apply to it
  // too. The stable identity from useCallback keeps the effect below from subscribing again on
  // each draw.
  const load = useCallback(() => readLog().then(setText, (error) => setText(`Error loading file: ${error}`)), [])
  useEffect(() => {
    void load()
    // What listen returns is handed to React as the cleanup, which ends the subscription when the
    // page goes. Changes to other files are ignored.
    return platform().files.changes.listen((changes) => {
      if (changes.some(({ path }) => path === logFilePath)) void load()
    })
  }, [load])

  // Parsing depends on the text alone, so typing a query or toggling a level does not parse the
  // file again.
  const entries = useMemo(() => parseLogText(text), [text])
  // Lags behind the typed query when drawing is slow: the field stays responsive and the list
  // catches up.
  const wanted = useDeferredValue(query)
  const shown = useMemo(
    () => entries.filter((entry) => entryPassesFilters(entry, hidden, wanted)),
    [entries, hidden, wanted],
  )
  const toggle = (level: LogLevel) => {
    // A copy, because React compares by identity and would skip the redraw if the same set were
    // changed in place.
    const next = new Set(hidden)
    // The delete returns false when the level was not in the set, and then it is added; one line
    // thus covers both directions.
    if (!next.delete(level)) next.add(level)
    setHidden(next)
  }
  // The row keys count from the oldest entry, so they hold when new ones arrive on top. With 10
  // shown, the oldest has index 9 and number 1; with 11 it has index 10 and again number 1. An
  // unfolded entry therefore stays unfolded while the log grows.
  return (
    <ConsolePage
      title="Logs"
      badges={
        <>
          {warnings > 0 && <span className={styles.warnings}>{warnings > 99 ? '99+' : warnings}</span>}
          {errors > 0 && <span className={styles.errors}>{errors > 99 ? '99+' : errors}</span>}
        </>
      }
      actions={
        <>
          <IconButton icon="share" label="Share" onClick={() => void shareLogFile()} />
          <IconButton icon="clear" label="Delete" onClick={() => void clearLogFile().then(load)} />
          <IconButton icon="refresh" label="Refresh" onClick={() => void load()} />
        </>
      }
    >
      <TextField
        value={query}
        onChange={setQuery}
        placeholder="Search logs..."
        aria-label="Search logs"
        leading={<AppIcon icon="search" size={20} label="" />}
        trailing={query && <IconButton icon="cancel" size={32} label="Clear" onClick={() => setQuery('')} />}
      />
      <div className={styles.levels}>
        {logLevels.map((level) => (
          <button
            key={level}
            type="button"
            data-level={level}
            aria-pressed={!hidden.has(level)}
            onClick={() => toggle(level)}
          >
            {level}
          </button>
        ))}
      </div>
      <ol className={styles.entries}>
        {shown.slice(0, rows).map((entry, index) => (
          <Entry key={`${shown.length - index} ${entry.line}`} entry={entry} />
        ))}
      </ol>
      {shown.length > rows && <Button onClick={() => setRows(rows + portion)}>{shown.length - rows} older</Button>}
    </ConsolePage>
  )
}

function Entry({ entry: { line, errorLines, stackLines } }: { entry: LogEntry }) {
  // With undefined, React leaves the attribute out for a line that has no level.
  const level = levelOf(line) ?? undefined
  // Only entries with error or stack lines can be unfolded; the others are plain rows.
  if (!errorLines.length && !stackLines.length) return <li data-level={level}>{line}</li>
  return (
    <li data-level={level}>
      <details>
        <summary>{line}</summary>
        {errorLines.length > 0 && <pre className={styles.error}>{errorLines.join('\n')}</pre>}
        {stackLines.length > 0 && <pre className={styles.stack}>{stackLines.join('\n')}</pre>}
      </details>
    </li>
  )
}

/**
 * Hands over the path of the file, so the whole log is shared whatever the search and level
 * filters hide.
 */
const shareLogFile = () => runWithBusyIndicator(() => platform().handover.share({ files: [logFilePath] }))

/**
 * Resolves on cancel and on failure as well as on success, so the reload chained to it by the page
 * runs in all three cases.
 */
async function clearLogFile(): Promise<void> {
  const question = 'Are you sure you want to clear all log entries? This action cannot be undone.'
  if (!(await showWarningConfirm(question, { confirmLabel: 'Clear', cancelLabel: 'Cancel' }))) return
  try {
    // Awaited inside the try, so the success message appears only after the clearing is done and a
    // rejection reaches the catch.
    await logBook.clear()
    void showMessageBar('Log file cleared successfully', { success: true })
  } catch (error) {
    void showMessageBar(`Error clearing log file: ${error}`)
  }
}
