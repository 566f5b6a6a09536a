import { authService } from '@/accounts/authService'
import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { analytics, setUserPropertyEverywhere } from '@/app/logging/analytics'
import { setCrashReportKey } from '@/app/logging/eventContext'
import { logWarning } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { screenMetrics } from '@/app/screen'
import { configureAndFetchRemoteConfig } from '@/app/storage/remoteConfig'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { backgroundJobs } from '@/backend/jobs/backgroundJobs'

/** What the first page does not wait for. The steps run side by side. */
export async function startInBackground(): Promise<void> {
  await Promise.all([
    milestones().signedIn.run(() => authService().start()),
    configureAndFetchRemoteConfig(),
    startAnalytics(),
  ])
  await backgroundJobs().restore()
}

async function startAnalytics(): Promise<void> {
  const mode = await debugSettings().readStoredValue('analyticsMode', 'text', 'defaultMode')
  const real = mode === 'enabled' || (mode !== 'disabled' && platform().device.facts.physical)
  await analytics().start(platform().cloud.analytics, real)
  setUserPropertyEverywhere('appname', flavour.productName)
  try {
    followWindow()
  } catch (error) {
    logWarning('Analytics: could not observe window metrics', error)
  }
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
