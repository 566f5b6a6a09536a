import { logAnalyticsEvent } from '@/app/logging/analytics'

/** A browser has no advertising id to give, so nobody is ever tracked by one. */
export function requestTrackingConsent(): void {
  logAnalyticsEvent('nd_att_show')
}
