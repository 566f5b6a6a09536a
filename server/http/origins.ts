import { X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'
import { networkInterfaces } from 'node:os'
import { isLoopback, type Settings } from '@server/settings'

type Needs = Pick<Settings, 'host' | 'port' | 'origin' | 'certificate' | 'hosts'>

/** The address to tell people once the server takes requests. */
export function ownOrigin({ host, origin, certificate }: Omit<Needs, 'hosts'>, port: number): string {
  if (origin) return origin
  const isEverywhere = host === '0.0.0.0' || host === '::'
  const outside = Object.values(networkInterfaces())
    .flatMap((one) => one ?? [])
    .find((one) => one.family === 'IPv4' && !one.internal)
  const name = isEverywhere ? (outside?.address ?? 'localhost') : host
  return `${certificate ? 'https' : 'http'}://${isIPv6(name) ? `[${name}]` : name}:${port}`
}

/**
 * Whether a request names this server. A page of another site can point its own name here and would then count as one
 * of ours, so only names are answered that are known to be this server's.
 */
export function ownHostCheck(settings: Needs): (request: IncomingMessage) => boolean {
  const certificate = settings.certificate && new X509Certificate(readFileSync(settings.certificate.certFile))
  const known = [settings.host, settings.origin && new URL(settings.origin).hostname, ...settings.hosts]
  return ({ headers, socket }) => {
    const name = nameOf(headers.host ?? '').toLowerCase()
    return (
      !name || // no browser leaves it out
      isLoopback(name) ||
      known.includes(name) ||
      known.includes('*') ||
      name.replace(/^\[|\]$/g, '') === socket.localAddress?.replace(/^::ffff:/, '') ||
      certificate?.checkHost(name) !== undefined
    )
  }
}

/** Where the pages of a request live: a link in a mail has to open the same app. */
export function originOf({ headers, socket }: IncomingMessage, settings: Omit<Needs, 'hosts'>): string {
  if (settings.origin) return settings.origin
  return headers.host
    ? `${settings.certificate ? 'https' : 'http'}://${headers.host}`
    : ownOrigin(settings, socket.localPort ?? settings.port)
}

/** Who asks, by network address. Only a proxy on this machine is believed about somebody else. */
export function askerOf({ headers, socket }: IncomingMessage): string {
  const forwarded = String(headers['x-forwarded-for'] ?? '').split(',')
  const own = socket.remoteAddress ?? ''
  return networkOf((isLoopback(own) && forwarded.at(-1)?.trim()) || own)
}

/** A line has one address of the old kind, but half of all digits of the new kind to choose from. */
function networkOf(address: string): string {
  const old = address.replace(/^::ffff:(?=\d+\.)/i, '')
  if (!isIPv6(old)) return old
  const [head = '', tail] = old.split('::')
  const [first, last] = [head, tail ?? ''].map((part) => part.split(':').filter(Boolean)) as [string[], string[]]
  const zeros = tail === undefined ? [] : Array(8 - first.length - last.length).fill('0')
  return [...first, ...zeros, ...last]
    .slice(0, 4)
    .map((group) => Number.parseInt(group, 16).toString(16))
    .join(':')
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
