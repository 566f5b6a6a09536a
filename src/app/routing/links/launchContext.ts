import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logInfo, logWarning } from '@/app/logging/log'
import { maskSecrets } from '@/app/logging/secrets'

/** Where a link came from. */
export type LinkSource = 'direct' | 'deferred' | 'remote_notification' | 'local_notification' | 'popup' | 'quick_action'

export interface IncomingLink {
  /** Absent when the text was no link. */
  url: URL | null
  query: Readonly<Record<string, string>>
  source: LinkSource
  notificationId?: string
  receivedAtMs: number
}

/** The feature for which a link brings somebody new; absent for any other link. */
export function onboardingFeatureOf(link: IncomingLink | null): string | undefined {
  const isNamed = link?.url?.host === 'onboarding' || link?.url?.pathname.split('/')[1] === 'onboarding'
  return isNamed ? link?.query.feature : undefined
}

/** Links that always act, also when the same one came before. */
const repeating: readonly LinkSource[] = ['popup', 'quick_action']

/** Holds the link that the app was asked to follow last, and follows each link once. */
export class LaunchContext {
  link: IncomingLink | null = null
  /** Deals with a link; installed by the start-up. */
  dispatcher: ((link: IncomingLink) => Promise<void>) | null = null
  /** Which steps of the start are done, for the events about links. */
  readiness: () => Readonly<Record<string, boolean>> = () => ({})
  #handled: { href: string; notificationId?: string } | null = null

  setIncomingLink(source: LinkSource, text: string, notificationId?: string): void {
    if (repeating.includes(source)) this.#handled = null
    const url = URL.canParse(text) ? new URL(text) : null
    const query = Object.fromEntries(url?.searchParams ?? [])
    this.link = { url, query, source, notificationId, receivedAtMs: performance.now() }
    if (url) {
      logAnalyticsEvent('dl_link_start', this.logFields)
    } else {
      logAnalyticsEvent('dl_link_fail', { ...this.logFields, reason: 'invalid' })
      logWarning(`Deep link is not valid -> ${text}`)
    }
  }

  get logFields(): Record<string, string> {
    const { link } = this
    return {
      link: maskSecrets(link?.url?.href ?? 'null'),
      type: link?.source ?? 'null',
      ...(link?.notificationId && { notif_id: link.notificationId }),
      ...Object.fromEntries(Object.entries(link?.query ?? {}).map(([key, value]) => [key, maskSecrets(value, key)])),
    }
  }

  /** Deals with the current link unless that has happened already. */
  async followPendingLink(): Promise<void> {
    const { link } = this
    if (!link?.url || !this.dispatcher) return
    const { href } = link.url
    const isRepeat =
      this.#handled?.href === href && (!link.notificationId || link.notificationId === this.#handled.notificationId)
    if (isRepeat) {
      logInfo(`Deep link already consumed, skipping: ${href}`)
      return
    }
    this.#handled = { href, notificationId: link.notificationId }
    const now = performance.now()
    logAnalyticsEvent('dl_link_done', {
      ...this.logFields,
      ms_since_dl_init: Math.round(now - link.receivedAtMs),
      ms_since_app_start: Math.round(now),
      ...Object.fromEntries(Object.entries(this.readiness()).map(([step, done]) => [`completer_${step}`, done])),
    })
    logInfo(`Deep link parsed for: ${href}`)
    await this.dispatcher(link)
  }
}

export const launchContext = service(() => new LaunchContext())

/** Takes a link in and follows it. */
export async function followLink(source: LinkSource, text: string, notificationId?: string): Promise<void> {
  launchContext().setIncomingLink(source, text, notificationId)
  await launchContext().followPendingLink()
}
