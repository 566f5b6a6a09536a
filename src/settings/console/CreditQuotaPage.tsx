/*
 * Lets testers set the signed-in user's credit balances and read the log of what changed them.
 * Balances are read straight from the shared credit document, and each change goes through
 * changeBalance, which writes the bucket first and logs the difference afterwards. The page
 * listens to the document, so a stored change comes back as new cards. The log is a file of its
 * own, which the last section loads again whenever that file changes.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { type CreditSource, creditDocument, creditLogPath, logCreditChanges, setCreditBucket } from '@/credits/wallet'
import { Button } from '@/gui_widgets/controls/Button'
import { TextField } from '@/gui_widgets/controls/TextField'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { PlatformError } from '@/platform/errors'
import { useValue } from '@/platform/notifier'
import { ConsolePage, ConsoleSection } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/CreditQuotaPage.module.css'
import { type CreditLogRow, parseCreditLogLine, writtenAmount } from '@/settings/console/creditLog'
import { loggingEnabled } from '@/settings/console/debugMode'
import { copyTextToClipboard } from '@/settings/console/handOut'

/** Credits that can be set here, with their colours. */
const kinds = [
  ['gift', 'Gift Credits', '#64b5f6'],
  ['referral', 'Referral Credits', '#81c784'],
  ['consumable', 'Consumable Credits', '#bb86fc'],
  ['adReward', 'Ad Reward Credits', '#81c784'],
] as const satisfies readonly (readonly [CreditSource, string, string])[]
/**
 * Added to the balance as stored, not to the number typed in the field.
 */
const steps = [-10, -1, 1, 10]
/** What the rewards of ads add is no quota. */
const inTotal: readonly CreditSource[] = ['gift', 'referral', 'consumable']

/**
 * A missing document, a missing field or a value that is no number counts as 0. Fractions are cut
 * towards zero: 2.9 gives 2 and -2.9 gives -2.
 */
const storedBalance = (source: CreditSource): number => {
  const value = creditDocument().value?.data[`pro_${source}`]
  return typeof value === 'number' ? Math.trunc(value) : 0
}

/** Only testers may; everybody else is told so. */
async function changeBalance(source: CreditSource, value: number): Promise<boolean> {
  // Must be read before the write, since the document may already hold the new value afterwards
  // and the logged difference would be 0.
  const before = storedBalance(source)
  try {
    await setCreditBucket(source, value)
  } catch (error) {
    logError('Failed to update quota', error)
    // A refusal by the access rules gets a message of its own; other errors are shown as they
    // come. Either way the caller gets false and nothing is logged.
    const isRefused = error instanceof PlatformError && error.code === 'permission-denied'
    void showMessageBar(isRefused ? 'Only testers may change credits' : `Failed to update: ${error}`)
    return false
  }
  // The log holds differences, not balances: going from 10 to 4 is entered as -6.
  await logCreditChanges({ [source]: value - before }, 'Debug')
  return true
}

async function resetUserCredits(): Promise<void> {
  const question = 'This sets all credits to 0. It cannot be undone.'
  if (!(await showWarningConfirm(question, { confirmLabel: 'Reset', cancelLabel: 'Cancel' }))) return
  // One kind after the other, stopping at the first failure. changeBalance has then shown its
  // message already; kinds set to 0 before that stay at 0, and the success message is skipped.
  for (const [source] of kinds) if (!(await changeBalance(source, 0))) return
  void showMessageBar('User data reset successfully', { success: true })
}

/** The balances of whoever is signed in, and what has changed them. */
export function CreditQuotaPage() {
  // The result is not used: the call subscribes the page, so that storedBalance, which reads the
  // document directly, is asked again after each change.
  useValue(creditDocument())
  const total = inTotal.reduce((sum, source) => sum + storedBalance(source), 0)
  // The key of a card contains its balance. When the balance changes, React builds the card anew,
  // and its text field starts from the new number instead of keeping the old text.
  return (
    <ConsolePage title="Credits">
      <ConsoleSection title="Reset User Data">
        <p>Clears all credits for testing.</p>
        <Button kind="danger" wide icon="clear" onClick={resetUserCredits}>
          Reset User
        </Button>
      </ConsoleSection>
      {kinds.map(([source, title, color]) => (
        <CreditKindCard
          key={`${source} ${storedBalance(source)}`}
          source={source}
          title={title}
          color={color}
          balance={storedBalance(source)}
        />
      ))}
      <ConsoleSection title="Total Quota">
        <strong className={styles.balance}>{total}</strong>
      </ConsoleSection>
      <CreditLogSection />
    </ConsolePage>
  )
}

interface CreditKindProps {
  source: CreditSource
  title: string
  color: string
  balance: number
}

function CreditKindCard({ source, title, color, balance }: CreditKindProps) {
  // The balance is only the starting value; typing changes this text alone until Set is pressed.
  const [text, setText] = useState(String(balance))
  // The pattern keeps an optional minus and the digits after it, so '12a' becomes '12'. It can
  // match nothing at all, which is why the match is never null. An empty field or a lone '-' is no
  // number and is set as 0. Steps may go below zero: 5 with -10 writes -5.
  return (
    <ConsoleSection title={title}>
      <div className={styles.kind} style={{ '--kind': color } as React.CSSProperties}>
        <strong className={styles.balance}>{balance}</strong>
        <TextField
          value={text}
          onChange={(typed) => setText(/^-?\d*/.exec(typed)![0])}
          inputMode="numeric"
          placeholder="Set Value"
          aria-label={`${title}: Set Value`}
        />
        <div className={styles.buttons}>
          <Button kind="filled" onClick={() => changeBalance(source, Number.parseInt(text, 10) || 0)}>
            Set
          </Button>
          <Button kind="outlined" onClick={() => changeBalance(source, 0)}>
            Reset
          </Button>
          {steps.map((step) => (
            <Button key={step} kind="outlined" onClick={() => changeBalance(source, balance + step)}>
              {writtenAmount(step)}
            </Button>
          ))}
        </div>
      </div>
    </ConsoleSection>
  )
}

/**
 * A log that does not exist yet reads as empty text, not as an error.
 */
async function readLog(): Promise<string> {
  const { files } = platform()
  return files.has(creditLogPath) ? new TextDecoder().decode(await files.read(creditLogPath)) : ''
}

function CreditLogSection() {
  const logging = useValue(loggingEnabled())
  const [text, setText] = useState('')
  // Loads once on mounting and then on each change to the log file; changes to other files are
  // ignored. What `listen` returns is handed to React as the cleanup, so listening ends with the
  // section.
  useEffect(() => {
    const load = () => void readLog().then(setText, (error) => logError('Failed to load credit logs', error))
    load()
    return platform().files.changes.listen((changes) => {
      if (changes.some(({ path }) => path === creditLogPath)) load()
    })
  }, [])
  // Lines that cannot be parsed, such as an empty last one, become an empty list and so disappear
  // from the table.
  const rows = text.split('\n').flatMap((line) => parseCreditLogLine(line) ?? [])
  const clear = async () => {
    await platform().files.remove(creditLogPath)
    // Empties the table at once, without waiting for the file's change to be announced.
    setText('')
    void showMessageBar('Credit logs cleared', { success: true })
  }
  // Copying takes the raw text of the file, so lines that the table leaves out are copied too.
  // Whether logging is on changes only the wording; older entries still show when it is off.
  return (
    <ConsoleSection title="Credit Operations Log">
      <p>
        {logging ? 'Logging On' : 'Logging Off'}. Logs show all credit operations when logging is enabled. Format: Date,
        Feature, Credit Type, Amount.
      </p>
      <div className={styles.log}>
        {rows.length ? (
          <LogTable rows={rows} />
        ) : (
          <p>No credit logs yet. Enable logging and use features to see logs here.</p>
        )}
      </div>
      <div className={styles.buttons}>
        <Button
          kind="outlined"
          icon="copy"
          onClick={() => (text ? copyTextToClipboard(text) : showMessageBar('No logs to share'))}
        >
          Copy to Clipboard
        </Button>
        <Button kind="outlined" icon="clear" onClick={clear}>
          Clear Logs
        </Button>
      </div>
    </ConsoleSection>
  )
}

/**
 * Keys count down to 1 at the last row, so rows added at the top leave the keys of the older ones
 * as they were: three rows have 3, 2, 1, and a new first row gets 4.
 */
const LogTable = ({ rows }: { rows: readonly CreditLogRow[] }) => (
  <table>
    <tbody>
      {rows.map(({ time, feature, source, amount }, index) => (
        <tr key={rows.length - index}>
          <td>{feature}</td>
          <td>{source}</td>
          <td data-gained={amount >= 1}>{writtenAmount(amount)}</td>
          <td>{time}</td>
        </tr>
      ))}
    </tbody>
  </table>
)
