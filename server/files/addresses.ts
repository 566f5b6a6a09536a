import type { Signer } from '@server/accounts/tokens'
import { cleanPath } from '@server/files/paths'
import { PlatformError } from '@/platform/errors'

/** The app keeps an address for its whole lifetime; the answer may have been on its way a while. */
const graceSeconds = 300

const encodePath = (path: string) => path.split('/').map(encodeURIComponent).join('/')

/** Addresses that let whoever has them read or write one file for a while. */
export class SignedAddresses {
  readonly #signer: Signer

  constructor(signer: Signer) {
    this.#signer = signer
  }

  make(op: 'put' | 'get', uid: string, path: string, seconds: number): string {
    const exp = Math.floor(Date.now() / 1000 + seconds) + graceSeconds
    const signature = this.#signer.sign([op, uid, path, exp].join('\n'))
    return `/v1/blob/${encodePath(`${uid}/${path}`)}?op=${op}&exp=${exp}&sig=${signature}`
  }

  /** The owner and path that this address stands for. */
  check(op: 'put' | 'get', address: URL): { uid: string; path: string } {
    const refused = () => new PlatformError('permission-denied', 'This address is not valid or too old')
    const [uid = '', ...segments] = cleanPath(decodePath(address.pathname.slice('/v1/blob/'.length))).split('/')
    const path = segments.join('/')
    const exp = address.searchParams.get('exp') ?? ''
    if (address.searchParams.get('op') !== op) throw refused()
    if (!this.#signer.verify([op, uid, path, exp].join('\n'), address.searchParams.get('sig') ?? '')) throw refused()
    if (Number(exp) < Date.now() / 1000) throw refused()
    return { uid, path }
  }
}

export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    throw new PlatformError('invalid-argument', 'This address is malformed')
  }
}
