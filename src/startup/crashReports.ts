/*
 * Points the log book's sinks at the cloud's crash service and holds errors back until the person
 * has answered: a yes sends those held, a no drops them.
 */
import { platform } from '@/app/environment'
import { analyticsConsent } from '@/app/logging/consent'
import { logBook } from '@/app/logging/log'
import { usesRealAnalytics } from '@/startup/analyticsStart'

const mostEarly = 20

/** Crashes are reported as everything else that happens here: only once the person allows it. */
export function followCrashes(): void {
  const { crashes } = platform().cloud
  const consent = analyticsConsent()
  let early: [error: unknown, fatal: boolean][] = []
  logBook.infoSink = (message) => crashes.log(message)
  logBook.errorSink = (message, error, fatal) => {
    const crash: [unknown, boolean] = [error ?? new Error(message), fatal]
    // Null means not answered yet. With 20 held, the next one pushes out the oldest.
    if (consent.value === null) early = [...early, crash].slice(-mostEarly)
    else if (consent.value && usesRealAnalytics()) crashes.record(...crash)
  }
  consent.listen((allowed) => {
    if (allowed && usesRealAnalytics()) for (const crash of early) crashes.record(...crash)
    early = []
  })
}
