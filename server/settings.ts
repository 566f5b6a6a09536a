import { availableParallelism, totalmem } from 'node:os'
import { resolve } from 'node:path'

/** A failure that a route's jobs end with, for trying out what the app does then. */
interface ForcedEnd {
  status: number
  errorCode: string
}

export interface Settings {
  host: string
  port: number
  /** The address people open, where it differs from the one this process listens on (a proxy, a domain). */
  origin: string | null
  /** PEM files. Beyond this machine a phone gives neither files nor camera to a page without them. */
  certificate: { certFile: string; keyFile: string } | null
  dataFolder: string
  appFolder: string
  contentFolder: string
  /** Values of the remote configuration that differ from the built-in ones. */
  configFile: string | null
  /** "smtp://user:password@host:port"; without it mails lie in the outbox page. */
  smtp: string | null
  mailFrom: string
  largestUpload: number
  /**
   * How many bytes one account may keep in files, or all accounts of one network whose mailboxes were never shown. Without
   * it a quarter of the disk.
   */
  largestStorage: number | null
  /** How many bytes uploads leave free on the disk. */
  keptFree: number
  /** Further names under which pages may reach this server; "*" for any. */
  hosts: string[]
  /** Who may set their own credits: addresses whose mailbox was shown, account ids, or "*" for everybody. */
  testers: string[]
  /**
   * Credits of a new account, so that everything can be tried: there is nobody to buy some from. They stay behind when a
   * guest signs in to an account that has had its own.
   */
  startCredits: number
  /** How many jobs run side by side. */
  workers: number
  /** A module with the same two functions as the built-in generator, to put another service in its place. */
  generator: string | null
  /** A module with a function `searchStickers`, to search elsewhere than among the stickers that come with the app. */
  stickers: string | null
  /** Web-funnel codes that are accepted, with the e-mail address that each one signs in. */
  funnelCodes: Record<string, string>
  jobDelaySeconds: number
  estimateDelaySeconds: number
  forcedEnds: Record<string, ForcedEnd>
}

/** Everything that can be set from outside, in one place. */
export function readSettings(environment: Record<string, string | undefined> = process.env): Settings {
  const text = (name: string) => environment[`TAVIMO_${name}`]?.trim() || null
  const number = (name: string, usual: number) => {
    const value = Number(text(name) ?? usual)
    if (!Number.isFinite(value) || value < 0) throw new Error(`TAVIMO_${name} has to be a number of 0 or more`)
    return value
  }
  const list = (name: string) => (text(name)?.split(',') ?? []).map((one) => one.trim().toLowerCase()).filter(Boolean)
  /** "first=one,second=two" */
  const pairs = (name: string) =>
    Object.fromEntries(
      (text(name)?.split(',') ?? []).map((pair) => {
        const [key, value] = pair.split('=')
        if (!key || !value) throw new Error(`TAVIMO_${name} has to be a list like "one=value,other=value"`)
        return [key.trim(), value.trim()]
      }),
    )

  const certFile = text('CERT')
  const keyFile = text('KEY')
  const host = text('HOST') ?? '127.0.0.1'
  if (!isLoopback(host) && !(certFile && keyFile)) {
    throw new Error(
      `TAVIMO_HOST=${host} opens the app to other devices, which needs HTTPS: set TAVIMO_CERT and TAVIMO_KEY to the ` +
        'PEM files of a certificate, or leave TAVIMO_HOST out to serve this machine only',
    )
  }
  return {
    host,
    port: number('PORT', 4180),
    origin: text('ORIGIN')?.replace(/\/+$/, '') ?? null,
    certificate: certFile && keyFile ? { certFile, keyFile } : null,
    dataFolder: resolve(text('DATA') ?? 'data'),
    appFolder: resolve(text('APP') ?? 'dist/app'),
    contentFolder: resolve(text('CONTENT') ?? 'public'),
    configFile: text('CONFIG'),
    smtp: text('SMTP'),
    mailFrom: text('MAIL_FROM') ?? 'Tavimo <no-reply@localhost>',
    startCredits: Math.trunc(number('START_CREDITS', 500)),
    largestUpload: number('LARGEST_UPLOAD', 4 * 1024 ** 3),
    largestStorage: text('LARGEST_STORAGE') ? number('LARGEST_STORAGE', 0) : null,
    keptFree: number('KEPT_FREE', 1024 ** 3),
    hosts: list('HOSTS'),
    testers: list('TESTERS'),
    workers: Math.max(1, number('WORKERS', usualWorkers())),
    generator: text('GENERATOR'),
    stickers: text('STICKERS'),
    funnelCodes: pairs('TEST_FUNNEL_CODES'),
    jobDelaySeconds: number('TEST_JOB_DELAY', 0),
    estimateDelaySeconds: number('TEST_ESTIMATE_DELAY', 0),
    forcedEnds: Object.fromEntries(
      Object.entries(pairs('TEST_JOB_ENDS')).map(([route, end]) => {
        const [status, errorCode] = end.split(':')
        return [route, { status: Number(status), errorCode: errorCode ?? 'internal' }]
      }),
    ),
  }
}

/** What a job may need while it works on a large photo. */
export const bytesOfWorker = 2 * 1024 ** 3

/** No picture takes a larger file. */
export const largestPicture = 2 ** 29

/** Two at least, so that one person's work leaves one to the others; fewer only where the memory is short. */
function usualWorkers(): number {
  const memory = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY)
  return Math.min(Math.max(2, Math.ceil(availableParallelism() / 2)), Math.floor(memory / bytesOfWorker))
}

export function isLoopback(host: string): boolean {
  return /^(localhost|127(\.\d+){3}|::1|\[::1\]|::ffff:127(\.\d+){3})$/.test(host)
}
