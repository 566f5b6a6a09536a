import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeWhole } from '@server/dataFolder'

/** Who makes a call, as their ID token tells. */
export interface Caller {
  uid: string
  session: string
  anonymous: boolean
  /** When this person last showed a credential. */
  provenMs: number
  expiresMs: number
}

type Content = Record<string, unknown>

/** Signs what the server hands out and has to recognise later: tokens and file addresses. */
export class Signer {
  readonly #key: Buffer

  /** The key is made at the first start; only the owner of the data folder can read it. */
  constructor(dataFolder: string) {
    const file = join(dataFolder, 'signing.key')
    // A power cut can leave a file without its content. A new key costs nobody their session.
    const isThere = existsSync(file) && readFileSync(file).some((byte) => byte !== 0)
    if (!isThere) writeWhole(file, randomBytes(32))
    this.#key = readFileSync(file)
    if (this.#key.length !== 32) throw new Error(`${file} is damaged: delete it, and everybody signs in again`)
  }

  sign(text: string): string {
    return createHmac('sha256', this.#key).update(text).digest('hex')
  }

  verify(text: string, signature: string): boolean {
    const right = Buffer.from(this.sign(text))
    const given = Buffer.from(signature)
    return given.length === right.length && timingSafeEqual(given, right)
  }

  /** `kind` keeps a token for one purpose from being taken for another. */
  token(kind: string, content: Content, lifetimeMs: number): string {
    const body = Buffer.from(JSON.stringify({ ...content, kind, expiresMs: Date.now() + lifetimeMs })).toString(
      'base64url',
    )
    return `${body}.${this.sign(body)}`
  }

  /** What the token says; null when it is not ours, of another kind or too old. */
  read(kind: string, token: unknown): Content | null {
    if (typeof token !== 'string') return null
    const [body = '', signature = ''] = token.split('.')
    if (!this.verify(body, signature)) return null
    const content = JSON.parse(Buffer.from(body, 'base64url').toString()) as Content
    return content.kind === kind && (content.expiresMs as number) > Date.now() ? content : null
  }
}
