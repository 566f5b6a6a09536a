import { flavour } from '@/app/flavour'
import type { MailSettings } from '@/platform/cloud/auth'

/** What a mailed link is for. */
export type EmailAction = 'signIn' | 'verifyEmail' | 'resetPassword'

const actions: readonly string[] = ['signIn', 'verifyEmail', 'resetPassword'] satisfies EmailAction[]

/** The address that a mailed link stands for: mails carry it within the address of the page that hands it on. */
function emailActionTarget(link: URL): URL {
  const segments = link.pathname.split('/')
  const inner = link.searchParams.get('link')
  const isWrapper = ['__', 'auth', 'links'].every((part) => segments.includes(part))
  return isWrapper && inner && URL.canParse(inner) ? new URL(inner) : link
}

/** The action of a mailed link and its one-time code, which may be empty; null for every other link. */
export function emailActionOf(link: URL | null): { action: EmailAction; code: string } | null {
  if (!link) return null
  const query = emailActionTarget(link).searchParams
  const action = query.get('mode') ?? ''
  const code = query.get('oobCode')
  return code !== null && actions.includes(action) ? { action: action as EmailAction, code } : null
}

/** Where mailed links lead: the app's own address unless the build names another one. */
export function mailSettings(): MailSettings {
  const host = flavour.signInHost.trim()
  if (!host) return { continueUrl: globalThis.location?.origin ?? '' }
  // The cloud's own domains cannot be named as link domains.
  const isDefaultHosting = host.endsWith('.firebaseapp.com') || host.endsWith('.web.app')
  return { continueUrl: `https://${host}`, ...(!isDefaultHosting && { linkDomain: host }) }
}
