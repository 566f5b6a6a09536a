/*
 * Talks to a running backend over plain HTTP, as one person. Requests go through `send`, which
 * adds the token that `signIn` has stored, so sign in before asking for what needs an account. The
 * helpers for documents, calls and jobs build on `post` and read its JSON body. A refusal does not
 * throw in `send` or `post`: it comes back as an `Answer` with its status.
 */
import type { WireMap } from '@/platform/cloud/wire'

export interface Answer {
  status: number
  // biome-ignore lint/suspicious/noExplicitAny: a test says what it expects
  body: any
}

/** One signed-in person without the app's adapter, to send what the app never would. */
export class TestClient {
  uid = ''
  idToken = ''
  refreshToken = ''

  constructor(readonly origin: string) {}

  async signIn(operation = 'anonymous', body: object = {}): Promise<this> {
    // A token from an earlier sign-in goes along here, so an operation can tell who is asking.
    const { body: session } = await this.post(`/v1/auth/${operation}`, body)
    this.uid = session.user.uid
    this.idToken = session.idToken
    this.refreshToken = session.refreshToken
    return this
  }

  async post(path: string, body: object = {}): Promise<Answer> {
    return this.send('POST', path, JSON.stringify(body))
  }

  async send(method: string, path: string, body?: BodyInit, headers: Record<string, string> = {}): Promise<Answer> {
    // The caller's headers come last and can replace the token's.
    const all = this.idToken ? { authorization: `Bearer ${this.idToken}`, ...headers } : headers
    // A redirect is handed back as the answer instead of being followed, so a test can look at it.
    const reply = await fetch(this.origin + path, { method, body, headers: all, redirect: 'manual' })
    const text = await reply.text()
    // Only this exact type is parsed; an empty body stays an empty text, since `JSON.parse` would
    // throw on it.
    const isJson = reply.headers.get('content-type') === 'application/json' && text
    return { status: reply.status, body: isJson ? JSON.parse(text) : text }
  }

  async upload(path: string, content: BodyInit): Promise<void> {
    const { body } = await this.post('/v1/call/s3_upload_url', { paths: [path], expiry_seconds: 60 })
    await this.send('PUT', body.urls[0], content)
  }

  /** Opens the link that was mailed to confirm the address. */
  async showMailbox(): Promise<void> {
    await this.post('/v1/auth/sendVerification')
    const { body } = await this.send('GET', '/__/outbox')
    // The code sits in an encoded address, where `=` reads `%3D`: `oobCode%3Dab-1` gives `ab-1`.
    await this.post('/v1/auth/applyCode', { oobCode: /oobCode%3D([\w-]+)/.exec(body)![1] })
  }

  async document(path: string): Promise<WireMap> {
    return (await this.post('/v1/db/get', { path })).body.data
  }

  async merge(path: string, data: object): Promise<void> {
    await this.post('/v1/db/commit', { writes: [{ kind: 'merge', path, data }] })
  }

  async setCredits(amounts: Record<string, number>): Promise<void> {
    for (const [source, value] of Object.entries(amounts)) await this.post('/v1/call/credits_set', { source, value })
  }

  /** Asks for something that costs nothing, unless it says otherwise. */
  async submit(metadata: object): Promise<string> {
    const free = { route: '/flow/run', kind: 'flow', creditdata: 0 }
    // What the caller names comes last and wins, so `{ creditdata: 5 }` replaces the 0.
    const data = { status: 0, metadata_in: { user_id: this.uid, ...free, ...metadata } }
    return (await this.post('/v1/db/add', { collection: 'jobs', data })).body.id
  }

  /** The job's document once it has ended. */
  async ended(id: string): Promise<WireMap> {
    for (;;) {
      const job = await this.document(`jobs/${id}`)
      // A status below 200 counts as still under way and is asked for again after 20 ms.
      if ((job.status as number) >= 200) return job
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  }

  async result({ metadata_out: out }: WireMap): Promise<string> {
    return (await fetch(this.origin + (out as { download_url: string }).download_url)).text()
  }
}
