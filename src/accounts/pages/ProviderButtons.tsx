/*
 * Shows a button for each sign-in provider that is open now, and runs the caller's follow-up when
 * an attempt ends.
 */
import { authService, type Provider } from '@/accounts/authService'
import { leaveAuthPages } from '@/accounts/pages/leaveAuthPages'
import styles from '@/accounts/pages/ProviderButtons.module.css'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { Button } from '@/gui_widgets/controls/Button'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'

const all = [
  { provider: 'google.com', icon: 'google', label: 'Google' },
  { provider: 'facebook.com', icon: 'facebook', label: 'Facebook' },
] as const

/** The providers that people can sign in with now. */
export const openProviders = (): readonly (typeof all)[number][] =>
  all.filter((one) => one.provider !== 'facebook.com' || remoteConfigBool('auth_facebook_enabled'))

interface ProviderButtonsProps {
  only?: Provider
  /** Also after a failure: the way out of it may have been another sign-in. */
  onEnd?: () => void
}

/**
 * Both filters apply: with the Facebook switch off and no restriction, one button remains, with it
 * on there are two, and a restriction to a provider that is closed shows none.
 */
export const ProviderButtons = ({ only, onEnd = leaveAuthPages }: ProviderButtonsProps) => (
  <div className={styles.buttons}>
    {openProviders()
      .filter((one) => !only || one.provider === only)
      .map(({ provider, icon, label }) => (
        <Button key={provider} kind="outlined" wide icon={icon} onClick={() => signIn(provider).then(onEnd)}>
          {label}
        </Button>
      ))}
  </div>
)

/**
 * Does not ask for errors to be rethrown, unlike AccountForm: the follow-up hangs on then, so it
 * would be skipped if this promise rejected.
 */
const signIn = (provider: Provider) => runWithBusyIndicator(() => authService().signInWithProvider(provider))
