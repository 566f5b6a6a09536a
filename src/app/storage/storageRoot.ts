import { service } from '@/app/environment'
import { flavour } from '@/app/flavour'

const day = 86_400_000

const env = import.meta.env ?? {}
/** The content host. Without one of its own, the backend serves what the app was built with. */
const contentHost = env.VITE_CONTENT_HOST ?? '/cdn/assets/'
/** Whether the content host can have newer files than the ones that came with the app. */
export const hasOwnContentHost = 'VITE_CONTENT_HOST' in env

/** Who serves the files below a path, and how long a copy of them counts as fresh. */
export interface StorageRoot {
  /** Start of the paths; also the root's identity. */
  prefix: string
  /** How long a local copy is fresh, in milliseconds; 0 means that there are no local copies. */
  syncDelay: number
  /** The same files for everybody, or a folder per person. */
  shared: boolean
  backend: 'firebase' | 's3' | 'customDomain'
  /** Address of the content host, where it is another one than the app's. */
  baseUrl?: string
  stripPrefix?: boolean
  /** Folder between address and path; absent means the content host's folder for the app. */
  urlFolder?: string
  /** Whether a stale copy is asked for with its validator. */
  validate?: boolean
}

const builtIn: readonly StorageRoot[] = [
  { prefix: 'assets/', syncDelay: 7 * day, shared: true, backend: 'customDomain' },
  { prefix: 'assets/models/', syncDelay: 365 * day, shared: true, backend: 'customDomain' },
  { prefix: 'remote/', syncDelay: 0, shared: false, backend: 's3' },
  { prefix: 'tpl_jobs/', syncDelay: 0, shared: false, backend: 's3' },
  { prefix: 'profiles/', syncDelay: 7 * day, shared: false, backend: 's3' },
  {
    prefix: 'tpl/',
    syncDelay: 30 * day,
    shared: true,
    backend: 'customDomain',
    baseUrl: env.VITE_TEMPLATE_HOST ?? '/cdn/templates/',
    stripPrefix: true,
  },
]

/** The roots in force. The first root of a prefix stays. */
export const storageRoots = service(() => [...builtIn])

export function addStorageRoots(roots: readonly StorageRoot[]): void {
  const all = storageRoots()
  for (const root of roots) if (!all.some((one) => one.prefix === root.prefix)) all.push(root)
}

/** A root of a feature's own bundled content, which the content host may renew. */
export function contentRoot(prefix: string, days = 7): StorageRoot {
  return { prefix, syncDelay: days * day, shared: true, backend: 'customDomain', urlFolder: '' }
}

/** The root with the longest prefix that the path starts with. */
export function storageRootOf(path: string): StorageRoot | null {
  const own = path.replace(/^\/+/, '')
  let best: StorageRoot | null = null
  for (const root of storageRoots())
    if (own.startsWith(root.prefix) && root.prefix.length > (best?.prefix.length ?? -1)) best = root
  return best
}

/** Whether the files lie with their host alone and never on the device. */
export const isRemoteOnlyPath = (path: string): boolean => storageRootOf(path)?.syncDelay === 0

const usualSyncDelay = 300_000
export const rootSyncDelay = (path: string): number => storageRootOf(path)?.syncDelay ?? usualSyncDelay

/** Where the content host serves a path. */
export function cdnUrlFor(path: string): string {
  const own = path.replace(/^\/+/, '')
  const root = storageRootOf(own)
  const served = root?.backend === 'customDomain' ? root : null
  const { baseUrl = contentHost, urlFolder = flavour.productKey, stripPrefix, prefix = '' } = served ?? {}
  const rest = stripPrefix ? own.slice(prefix.length) : own
  return baseUrl + (urlFolder && `${urlFolder}/`) + rest.split('/').map(encodeURIComponent).join('/')
}
