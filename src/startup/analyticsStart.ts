import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { analytics, setUserPropertyEverywhere } from '@/app/logging/analytics'
import { analyticsConsent, cookieAnswer } from '@/app/logging/consent'
import { clearEventContext, setCrashReportKey } from '@/app/logging/eventContext'
import { logDebug, logError, logInfo } from '@/app/logging/log'
import { screenMetrics } from '@/app/screen'
import { remoteConfigBool, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { debugSettings, runtimeStore } from '@/app/storage/timedPrefsCache'
import { persistDeviceField } from '@/messaging/deviceFields'
import type { User } from '@/platform/cloud/auth'
import type { AnalyticsSink } from '@/platform/cloud/cloud'

/**
 * Lets the receivers of events begin as soon as the person allows them, and end when they change their mind. Where
 * nobody has to be asked, they begin with the configuration that says so.
 */
export function followCookieAnswer(): void {
  const { user } = platform().cloud.auth
  const tellWindow = followWindow()
  user.listen(tellUser)
  const consent = analyticsConsent()
  consent.listen((allowed) => {
    const answer = cookieAnswer()
    if (answer !== undefined) for (const sink of platform().cloud.analytics) sink.consent(answer)
    if (!allowed) return analytics().stop()
    startReceivers()
      .then(() => {
        tellWindow()
        tellUser(user.value)
      })
      .catch((error) => logError('The receivers of events could not start', error))
  })
  const answer = cookieAnswer()
  if (answer !== undefined) consent.value = answer
  else
    whenRemoteConfigReady(() => {
      if (!remoteConfigBool('isEEA')) consent.value = true
      // Only the first run asks, and whoever gave no answer then has not agreed.
      else if (!isFirstRun()) consent.value = false
    })
}

/** Whether anybody outside hears of this run: not of automated ones, unless the debug console says otherwise. */
export function usesRealAnalytics(): boolean {
  const mode = debugSettings().readCachedTyped('analyticsMode', 'text')
  return mode === 'enabled' || (mode !== 'disabled' && platform().device.facts.physical)
}

async function startReceivers(): Promise<void> {
  await analytics().start([logReceiver, ...platform().cloud.analytics], usesRealAnalytics())
  setUserPropertyEverywhere('appname', flavour.productName)
  const id = analytics().activeSinks.find((sink) => sink.name === 'AnalyticsGoogle')?.ids.appInstanceId
  if (!id) return
  setCrashReportKey('app_instance_id', id)
  void persistDeviceField('app_instance_id', id)
}

const noteEvent = (call: string, ...values: unknown[]): void => {
  if (debugSettings().readCachedTyped('loggingEnabled', 'flag'))
    logInfo(
      `AnalyticsDummy::${call} => ${values.map((value) => (typeof value === 'object' ? JSON.stringify(value) : value)).join(' ')}`,
    )
}

/** Shows those who read the log what the others hear. */
const logReceiver: AnalyticsSink = {
  name: 'AnalyticsDummy',
  ids: {},
  start: async () => true,
  event: (name, parameters) => noteEvent('logEvent', name, parameters),
  screen() {},
  property: (name, value) => noteEvent('setUserProperty', name, value),
  user: (uid) => noteEvent('setUserId', uid),
  consent: (granted) => noteEvent('setCookieConsent', granted),
}

/** Tells about the window whenever its shape changes, and when the answer is called. */
function followWindow(): () => void {
  let told: Record<string, string> = {}
  const tell = ({ width, height } = screenMetrics().value) => {
    if (width <= 0 || height <= 0) return
    const classes = {
      orient: width > height ? 'landscape' : 'portrait',
      window: width >= 840 ? 'expanded' : width >= 600 ? 'medium' : 'compact',
    }
    for (const [key, value] of Object.entries(classes)) {
      if (told[key] === value) continue
      setUserPropertyEverywhere(key, value)
      setCrashReportKey(key, value)
    }
    told = classes
  }
  screenMetrics().listen(tell)
  return () => {
    told = {}
    tell()
  }
}

export const isFirstRun = (): boolean => runtimeStore().readCachedTyped('runCount', 'integer') === 1

function tellUser(user: User | null): void {
  setUserPropertyEverywhere('auth', authMethodOf(user))
  platform().cloud.crashes.user(user?.uid ?? null)
  analytics().user(user?.uid ?? null)
  if (user) {
    logDebug(`Analytics: Synced user ID: ${user.uid}`)
  } else clearEventContext()
}

function authMethodOf(user: User | null): string {
  if (!user || user.isAnonymous) return 'anon'
  return /^(google|apple|facebook)\.com$/.exec(user.providers[0] ?? '')?.[1] ?? 'email'
}
