import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Signer } from '@server/accounts/tokens'
import { randomId } from '@server/ids'

/** As long as browsers keep a cookie; each sign-in begins it anew. */
const rememberedSeconds = 400 * 86_400
const mostAccounts = 10

/** The browser that asks. A cookie that only this server reads tells which accounts were signed in there. */
export class Device {
  readonly id: string
  readonly #accounts: readonly string[]
  readonly #signer: Signer
  readonly #response: ServerResponse
  readonly #isSecure: boolean

  constructor(signer: Signer, request: IncomingMessage, response: ServerResponse, isSecure: boolean) {
    const cookie = /(?:^|; )device=([^;]+)/.exec(request.headers.cookie ?? '')?.[1]
    const { id, accounts } = (signer.read('device', cookie) ?? {}) as { id?: string; accounts?: string[] }
    this.id = id ?? randomId()
    this.#accounts = accounts ?? []
    this.#signer = signer
    this.#response = response
    this.#isSecure = isSecure
  }

  knows(account: string): boolean {
    return this.#accounts.includes(account)
  }

  remember(account: string): void {
    const accounts = [account, ...this.#accounts.filter((one) => one !== account)].slice(0, mostAccounts)
    const token = this.#signer.token('device', { id: this.id, accounts }, rememberedSeconds * 1000)
    const about = `Path=/; HttpOnly; SameSite=Strict; Max-Age=${rememberedSeconds}${this.#isSecure ? '; Secure' : ''}`
    this.#response.setHeader('set-cookie', `device=${token}; ${about}`)
  }
}
