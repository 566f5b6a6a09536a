import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { textsOf } from '@/l10n/useTexts'

/** The web address that a layout or a link gives; nothing for any other kind of value. */
export function webAddressOf(value: unknown): URL | null {
  const url = typeof value === 'string' && URL.canParse(value) ? new URL(value) : null
  return url && /^https?:$/.test(url.protocol) && url.host ? url : null
}

export async function openWebViewPage(title: string, url: string): Promise<void> {
  await pushPage('page_webview', { title, url })
}

const legalPages: Readonly<Record<string, () => readonly [title: string, path: string]>> = {
  terms: () => [textsOf('common').termsOfUse, 'terms-of-use/'],
  privacy: () => [textsOf('common').privacyPolicy, 'privacy-policy/'],
}
const legalPageOf = (value: unknown) =>
  typeof value === 'string' && Object.hasOwn(legalPages, value) ? legalPages[value]!() : null

/** Whether a popup may open this: a web address, "terms" or "privacy". */
export const isOpenableAddress = (value: unknown): boolean =>
  legalPageOf(value) !== null || webAddressOf(value) !== null

/** The "openUrl" event of popups: inside the app, or in a tab of its own when it is marked external. */
export async function handleRemoteOpenUrl(args: Readonly<Record<string, unknown>>): Promise<void> {
  const legal = legalPageOf(args.url)
  if (legal) return openWebViewPage(legal[0], `${flavour.webSite}${legal[1]}`)
  const url = webAddressOf(args.url)
  if (!url) logWarning(`rfw screen fired openUrl with an address it cannot open "${args.url}"`)
  else if (args.external === true) platform().handover.openUrl(url.href)
  else await openWebViewPage(titleOf(args.title) || url.host, url.href)
}

/** The "openUrl" action of pages. */
export async function openUrlAction(address: unknown, title: unknown): Promise<void> {
  const url = webAddressOf(address)
  if (!url) {
    logWarning(`rfw home fired openUrl with an address it cannot open "${address}"`)
    return
  }
  logAnalyticsEvent('home_link_tap', { host: url.host })
  await openWebViewPage(linkTitleFor(title, url.host), url.href)
}

const titleOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
const longestTitle = 80

export function linkTitleFor(title: unknown, host: string): string {
  const characters = [...new Intl.Segmenter().segment(titleOf(title) || host)].map((one) => one.segment)
  return characters.length > longestTitle ? `${characters.slice(0, longestTitle - 1).join('')}…` : characters.join('')
}
