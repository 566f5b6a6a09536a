import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { analytics, setUserPropertyEverywhere } from '@/app/logging/analytics'
import { clearEventContext, setCrashReportKey } from '@/app/logging/eventContext'
import { logDebug, logWarning } from '@/app/logging/log'
import { screenMetrics } from '@/app/screen'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import type { User } from '@/platform/cloud/auth'

/** Starts the receivers of events, and tells them about the window and the person from then on. */
export async function startAnalytics(): Promise<void> {
  const mode = await debugSettings().readStoredValue('analyticsMode', 'text', 'defaultMode')
  const real = mode === 'enabled' || (mode !== 'disabled' && platform().device.facts.physical)
  await analytics().start(platform().cloud.analytics, real)
  setUserPropertyEverywhere('appname', flavour.productName)
  try {
    followWindow()
  } catch (error) {
    logWarning('Analytics: could not observe window metrics', error)
  }
  const { user } = platform().cloud.auth
  tellUser(user.value)
  user.listen(tellUser)
}

function followWindow(): void {
  const last: Record<string, string> = {}
  const report = ({ width, height }: { width: number; height: number }) => {
    if (width <= 0 || height <= 0) return
    const classes = {
      orient: width > height ? 'landscape' : 'portrait',
      window: width >= 840 ? 'expanded' : width >= 600 ? 'medium' : 'compact',
    }
    for (const [key, value] of Object.entries(classes)) {
      if (last[key] === value) continue
      last[key] = value
      setUserPropertyEverywhere(key, value)
      setCrashReportKey(key, value)
    }
  }
  report(screenMetrics().value)
  screenMetrics().listen(report)
}

/** Events keep the last person's id after a sign-out; crash reports and the context of events forget it. */
function tellUser(user: User | null): void {
  setUserPropertyEverywhere('auth', authMethodOf(user))
  platform().cloud.crashes.user(user?.uid ?? null)
  if (user) {
    analytics().user(user.uid)
    logDebug(`Analytics: Synced user ID: ${user.uid}`)
  } else clearEventContext()
}

function authMethodOf(user: User | null): string {
  if (!user || user.isAnonymous) return 'anon'
  return /^(google|apple|facebook)\.com$/.exec(user.providers[0] ?? '')?.[1] ?? 'email'
}
