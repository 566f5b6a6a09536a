import { launchExternalUrl } from '@/app/externalLinks'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { themeMode } from '@/gui_widgets/theme/theme'
import { activeLanguage, languageOf, supportedLanguageCodes } from '@/l10n/languages'
import { textsOf } from '@/l10n/useTexts'

/** The web address that a layout or a link gives; nothing for any other kind of value. */
export function webAddressOf(value: unknown): URL | null {
  const url = typeof value === 'string' && URL.canParse(value) ? new URL(value) : null
  return url && /^https?:$/.test(url.protocol) && url.host ? url : null
}

export async function openWebViewPage(title: string, url: string): Promise<void> {
  await pushPage('page_webview', { title, url })
}

const legalPages = {
  terms: { title: 'termsOfUse', path: 'terms-of-use' },
  privacy: { title: 'privacyPolicy', path: 'privacy-policy' },
  cookies: { title: 'cookiePolicy', path: 'cookie-policy' },
} as const
export type LegalPage = keyof typeof legalPages
/** What layouts may open by its name. */
const isLegalPage = (value: unknown): value is LegalPage => value === 'terms' || value === 'privacy'

/** The languages of the app's own legal pages beside English, by the names of their folders. */
const legalLanguages: readonly string[] = [...supportedLanguageCodes.filter((code) => code !== 'en'), 'zh_Hant']

/** Where a legal page stands: on the maker's site, else among the files of the app. */
export function legalAddress(page: LegalPage): string {
  const { path } = legalPages[page]
  if (flavour.webSite) return `${flavour.webSite}${path}/`
  const language = activeLanguage.value
  const folder = [language, languageOf(language)].find((code) => legalLanguages.includes(code))
  return `${globalThis.location.origin}/legal/${folder ? `${folder}/` : ''}${path}.html#${themeMode().value}`
}

export const openLegalPage = (page: LegalPage): Promise<void> =>
  openWebViewPage(textsOf('common')[legalPages[page].title], legalAddress(page))

/** Whether a popup may open this: a web address, "terms" or "privacy". */
export const isOpenableAddress = (value: unknown): boolean => isLegalPage(value) || webAddressOf(value) !== null

/** The "openUrl" event of popups: inside the app, or in a tab of its own when it is marked external. */
export async function handleRemoteOpenUrl(args: Readonly<Record<string, unknown>>): Promise<void> {
  if (isLegalPage(args.url)) return openLegalPage(args.url)
  const url = webAddressOf(args.url)
  if (!url) logWarning(`rfw screen fired openUrl with an address it cannot open "${args.url}"`)
  else if (args.external === true) launchExternalUrl(url.href)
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

function linkTitleFor(title: unknown, host: string): string {
  const characters = [...new Intl.Segmenter().segment(titleOf(title) || host)].map((one) => one.segment)
  return characters.length > longestTitle ? `${characters.slice(0, longestTitle - 1).join('')}…` : characters.join('')
}
