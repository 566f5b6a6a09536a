import { X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'
import { networkInterfaces } from 'node:os'
import { isLoopback, type Settings } from '@server/settings'

type Needs = Pick<Settings, 'host' | 'port' | 'origin' | 'certificate'>

/** The address to tell people once the server takes requests. */
export function ownOrigin({ host, origin, certificate }: Needs, port: number): string {
  if (origin) return origin
  const isEverywhere = host === '0.0.0.0' || host === '::'
  const outside = Object.values(networkInterfaces())
    .flatMap((one) => one ?? [])
    .find((one) => one.family === 'IPv4' && !one.internal)
  const name = isEverywhere ? (outside?.address ?? 'localhost') : host
  return `${certificate ? 'https' : 'http'}://${isIPv6(name) ? `[${name}]` : name}:${port}`
}

/**
 * Where the pages of a request live: a link in a mail has to open the same app. Anybody can send any host, and a
 * foreign one would carry the code in the mail to a stranger, so only names count that are known to be this server's.
 */
export function originReader(settings: Needs): (request: IncomingMessage) => string {
  const certificate = settings.certificate && new X509Certificate(readFileSync(settings.certificate.certFile))
  return ({ headers, socket }) => {
    if (settings.origin) return settings.origin
    const host = headers.host ?? ''
    const name = nameOf(host)
    const isOwn = isLoopback(name) || name === socket.localAddress || certificate?.checkHost(name)
    return isOwn
      ? `${certificate ? 'https' : 'http'}://${host}`
      : ownOrigin(settings, socket.localPort ?? settings.port)
  }
}

/** Whether a page of this server asks, or no page at all. A proxy may bring its own host instead of the page's. */
export function isOwnPage({ headers }: IncomingMessage, { origin }: Pick<Settings, 'origin'>): boolean {
  const page = headers.origin
  if (!page) return true
  if (!URL.canParse(page)) return false
  return new URL(page).host === headers.host || (origin !== null && new URL(origin).origin === page)
}

/** A host without its port. */
export const nameOf = (host: string) => host.replace(/:\d+$/, '')
