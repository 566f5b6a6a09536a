/*
 * Gives the debug console a page to try each way of signing in, to sign out or delete the account,
 * and to read or share what is known about the user. The user comes from a shared notifier, so a
 * successful action redraws the facts and the buttons without being told to. Provider and account
 * actions go through `run`, which locks the buttons and reports the outcome. The email forms open
 * in a popup instead and report success only after it has closed with true.
 */
import { useEffect, useState } from 'react'
import { authService } from '@/accounts/authService'
import { AccountForm, type FormField, type FormValues } from '@/accounts/pages/AccountForm'
import { platform } from '@/app/environment'
import { currentUser } from '@/app/session'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import type { User } from '@/platform/cloud/auth'
import { useValue } from '@/platform/notifier'
import styles from '@/settings/console/AuthenticationScreen.module.css'
import { ConsolePage, ConsoleSection } from '@/settings/console/ConsolePage'
import { copyTextToClipboard } from '@/settings/console/handOut'

const dayMs = 86_400_000
/**
 * Each entry holds the unit, the length to divide by and the age from which it is used. They must
 * stay ordered from long to short, since the first match wins. The thresholds for months and years
 * lie one day above the divisor: 30 days read '30 days ago', 31 read '1 month ago', and 365 days
 * are still '12 months ago'.
 */
const ages = [
  ['year', 365 * dayMs, 366 * dayMs],
  ['month', 30 * dayMs, 31 * dayMs],
  ['day', dayMs, dayMs],
  ['hour', 3_600_000, 3_600_000],
  ['minute', 60_000, 60_000],
] as const

/** A time to the second, and how long ago that is. */
export function formatTimeWithAge(time: Date, now = Date.now()): string {
  const age = now - time.getTime()
  // No unit fits below one minute, nor for a time in the future, whose age is negative; both read
  // 'just now'.
  const unit = ages.find(([, , from]) => age >= from)
  const count = unit ? Math.floor(age / unit[1]) : 0
  const ago = unit ? `${count} ${unit[0]}${count === 1 ? '' : 's'} ago` : 'just now'
  // The ISO form is in UTC, whatever the device's time zone; cutting at the dot drops the
  // milliseconds and the final Z.
  return `${time.toISOString().replace('T', ' ').split('.')[0]} (${ago})`
}

/**
 * A missing value reads 'No' as well, so these two facts stay in the list even when nobody is
 * signed in.
 */
const yesNo = (value: boolean | undefined) => (value ? 'Yes' : 'No')

/**
 * The order here is the order on screen and in the shared text. Values may be empty, and both
 * users of the list leave such entries out. The label 'UID' is also compared by the screen to
 * place the copy button, so the two must change together.
 */
const factsOf = (user: User | null): [label: string, value: string | null | undefined][] => [
  ['UID', user?.uid],
  ['Email', user?.email],
  ['Display Name', user?.displayName],
  ['Phone Number', user?.phoneNumber],
  ['Photo URL', user?.photoUrl],
  ['Email Verified', yesNo(user?.emailVerified)],
  ['Anonymous', yesNo(user?.isAnonymous)],
  ['Created', user && formatTimeWithAge(user.createdAt)],
  ['Last Sign In', user && formatTimeWithAge(user.lastSignInAt)],
]

/** Hands what is known about the signed-in person to whoever helps them. */
export async function shareUserInformation(): Promise<void> {
  // Asks the service rather than taking the user from the screen, so it can be called from
  // anywhere; without a user it does nothing.
  const { currentUser: user } = authService()
  if (!user) return
  const facts = factsOf(user).filter(([, value]) => value)
  const lines = ['User Information', '================', '', ...facts.map(([label, value]) => `${label}: ${value}`)]
  // A failed share ends in a message here, so the returned promise does not reject because of it.
  await platform()
    .handover.share({ title: 'Complete User Information', text: `${lines.join('\n')}\n` })
    .catch((error) => showMessageBar(`Failed to share user info: ${error}`))
}

/**
 * The `name` of each field is the key under which its value reaches the sign-in and sign-up
 * callbacks below; renaming one here alone would leave them with an empty string.
 */
const emailField: FormField = { name: 'email', label: 'Email', type: 'email', autoComplete: 'username' }
const passwordField: FormField = {
  name: 'password',
  label: 'Password',
  type: 'password',
  autoComplete: 'current-password',
}
const nameField: FormField = { name: 'name', label: 'Name', type: 'text', autoComplete: 'name' }

/** Tries every way of signing in, and shows what is known about whoever is signed in. */
export function AuthenticationScreen() {
  const user = useValue(currentUser())
  const [busy, setBusy] = useState(false)
  // One object kept for the life of the screen and changed in place, so that marking it does not
  // cause a render and a task still running sees the current value.
  const [mounted] = useState({ current: true })
  // Signing in or out can outlast the page; after it has closed, `run` neither shows messages nor
  // sets state.
  useEffect(
    () => () => {
      mounted.current = false
    },
    [mounted],
  )

  /** `task` answers false when there is nothing to tell. */
  const run = async (task: () => Promise<unknown>, success: string, failure: string) => {
    // Set before the task starts, and released in `finally`, so a failure does not leave the
    // buttons locked.
    setBusy(true)
    try {
      const result = await task()
      if (mounted.current && result !== false) void showMessageBar(success, { success: true })
    } catch (error) {
      // Errors that bring a `userMessage` are shown with that text; anything else is printed as it
      // is.
      const text = error instanceof Error && 'userMessage' in error ? error.userMessage : error
      if (mounted.current) void showMessageBar(`${failure}: ${text}`)
    } finally {
      if (mounted.current) setBusy(false)
    }
  }
  // The question comes before `run`, so the buttons are not locked while it is open, and a refusal
  // leaves no message.
  const confirmed = async (question: string, task: () => Promise<unknown>, success: string, failure: string) => {
    if (await showWarningConfirm(question)) await run(task, success, failure)
  }
  // Answers true only if the form was submitted successfully. Any other way of closing the popup
  // gives something else, and the caller then stays silent.
  const askFor = async (title: string, fields: FormField[], signIn: (values: FormValues) => Promise<void>) => {
    const done = await showAppPopup<boolean>(<EmailDialog title={title} fields={fields} onSubmit={signIn} />)
    return done === true
  }
  const accounts = authService()
  // Email sign-in and sign-up are open to guests, anonymous ones included, while signing out and
  // deleting need a user of either kind.
  const guest = !user || user.isAnonymous
  const status = !user ? 'Not Signed In' : user.isAnonymous ? 'Anonymous User' : 'Signed In'

  return (
    <ConsolePage title="Authentication">
      <ConsoleSection title="User Status">
        <p className={styles.status}>{status}</p>
      </ConsoleSection>
      <ConsoleSection title="User Information">
        <dl className={styles.facts}>
          {factsOf(user).map(
            ([label, value]) =>
              value && (
                <div key={label}>
                  <dt>{label}</dt>
                  <dd>
                    {value}
                    {label === 'UID' && (
                      <IconButton icon="copy" label="Copy" size={28} onClick={() => copyTextToClipboard(value)} />
                    )}
                  </dd>
                </div>
              ),
          )}
        </dl>
        {user ? (
          <Button kind="outlined" icon="share" onClick={shareUserInformation}>
            Share
          </Button>
        ) : (
          <p className={styles.none}>No user data available</p>
        )}
      </ConsoleSection>
      <ConsoleSection title="Quick Actions">
        <Button
          kind="outlined"
          busy={busy}
          disabled={user !== null}
          onClick={() =>
            run(() => accounts.ensureSignedIn(), 'Successfully signed in anonymously', 'Failed to sign in')
          }
        >
          Sign In Anonymously
        </Button>
        <Button
          kind="outlined"
          disabled={busy}
          onClick={() =>
            run(accounts.signInWithGoogle, 'Successfully signed in with Google', 'Failed to sign in with Google')
          }
        >
          Continue with Google
        </Button>
        <Button
          kind="outlined"
          disabled={busy}
          onClick={() =>
            run(() => accounts.signInWithApple(), 'Successfully signed in with Apple', 'Failed to sign in with Apple')
          }
        >
          Continue with Apple
        </Button>
        <Button
          kind="outlined"
          disabled={busy || !guest}
          onClick={async () => {
            const signIn = ({ email = '', password = '' }: FormValues) => accounts.signInWithEmail(email, password)
            if (await askFor('Sign In with Email', [emailField, passwordField], signIn))
              void showMessageBar('Successfully signed in with email', { success: true })
          }}
        >
          Sign In with Email
        </Button>
        <Button
          kind="outlined"
          disabled={busy || !guest}
          onClick={async () => {
            // The service takes email, name, password, whereas the form shows the name first.
            // Going by keys instead of positions keeps the two orders apart.
            const signUp = ({ email = '', name = '', password = '' }: FormValues) =>
              accounts.signUpWithEmail(email, name, password)
            if (await askFor('Sign Up with Email', [nameField, emailField, passwordField], signUp))
              void showMessageBar('Account created! Please check your email to verify your account.', { success: true })
          }}
        >
          Sign Up with Email
        </Button>
        <Button
          kind="outlined"
          disabled={busy || !user}
          onClick={() =>
            confirmed(
              'Are you sure you want to sign out?',
              () => accounts.signOut(),
              'Successfully signed out',
              'Failed to sign out',
            )
          }
        >
          Sign Out
        </Button>
        <Button
          kind="danger"
          disabled={busy || !user}
          onClick={() =>
            confirmed(
              'Are you sure you want to permanently delete this account? This action cannot be undone.',
              () => accounts.deleteAccount(),
              'Account deleted successfully',
              'Failed to delete account',
            )
          }
        >
          Delete Account
        </Button>
      </ConsoleSection>
    </ConsolePage>
  )
}

interface EmailDialogProps {
  title: string
  fields: readonly FormField[]
  onSubmit: (values: FormValues) => Promise<void>
}

/**
 * Serves both email forms; they differ in title, fields and callback, and the title doubles as the
 * label of the submit button.
 */
function EmailDialog({ title, fields, onSubmit }: EmailDialogProps) {
  const close = useClose<boolean>()
  return (
    <PopupCard className={styles.section}>
      <h2>{title}</h2>
      <AccountForm
        fields={fields}
        submitLabel={title}
        onSubmit={async (values) => {
          // Closing waits for success: if the callback rejects, close(true) is not reached, the
          // dialog stays open and the error goes on to AccountForm.
          await onSubmit(values)
          close(true)
        }}
      />
    </PopupCard>
  )
}
