/*
 * Serves a sign-in window for a known provider and checks or creates the identity entered there.
 * The page's script posts the form, `signIn` looks the person up by provider and address, and then
 * either `#create` or `#check` has to succeed. Only then does the device remember the person and a
 * signed token go back, which the script passes to the window that opened it.
 */
import type { ServerResponse } from 'node:http'
import { type Asker, type Body, readEmail } from '@server/accounts/accounts'
import type { Device } from '@server/accounts/device'
import { AccountTries, hashPassword, isPassword } from '@server/accounts/passwords'
import type { Signer } from '@server/accounts/tokens'
import type { Database } from '@server/database'
import { sendPage } from '@server/http/pages'
import { randomId } from '@server/ids'
import { PlatformError } from '@/platform/errors'

const providerNames = new Map<unknown, string>([
  ['google.com', 'Google'],
  ['facebook.com', 'Facebook'],
])

const credentialMs = 3_600_000

interface Person {
  id: string
  email: string
  name: string | null
  password: string
}

/** Stands for the providers' own sign-in where no client is registered with them: people of its own, with passwords. */
export class ProviderWindow {
  readonly #database: Database
  readonly #signer: Signer
  /**
   * Within a quarter of an hour, five tries for a person from one address or known device, and a
   * hundred for that person from all devices that don't know them.
   */
  readonly #tries = new AccountTries(5, 100)

  constructor(database: Database, signer: Signer) {
    this.#database = database
    this.#signer = signer
  }

  /** The credential that the app signs in with. */
  async signIn({ provider, email, password, name, create }: Body, asker: Asker & { device: Device }) {
    if (typeof provider !== 'string' || !providerNames.has(provider))
      throw new PlatformError('not-found', 'This provider is unknown')
    const address = readEmail(email)
    // Looked up by provider and address together, so one address can belong to a separate person
    // at each provider. A match is needed to sign in and forbidden when creating.
    const known = this.#database.get<Person>(
      'SELECT * FROM provider_people WHERE provider = ? AND email = ?',
      provider,
      address,
    )
    const person = create
      ? await this.#create(known, provider, address, password, name, asker)
      : await this.#check(known, password, asker)
    // Sets a cookie header, so it has to run before the reply goes out. From the next request on,
    // this person's tries count by device and no longer by network address.
    asker.device.remember(person.id)
    const content = { provider, subject: person.id, email: address, name: person.name }
    const token = this.#signer.token('provider', content, credentialMs)
    // Both names carry the same kind of signed token; only the field differs by provider.
    return provider === 'google.com' ? { provider, idToken: token } : { provider, accessToken: token }
  }

  sendPage(response: ServerResponse, provider: string): void {
    const name = providerNames.get(provider)
    // Stops unknown providers before `name` and `provider` go unescaped into the HTML and the
    // script. Both must keep coming from `providerNames`.
    if (!name) throw new PlatformError('not-found', 'This provider is unknown')
    sendPage(response, `Sign in with ${name}`, form(name), script(provider))
  }

  /**
   * The try is counted before the slow password check and forgotten after a success. After five
   * wrong passwords the sixth try throws at `take`, even with the right one. Forgetting clears
   * only the asker's own count, not the one kept for the person across unknown devices.
   */
  async #check(known: Person | undefined, password: unknown, asker: Asker): Promise<Person> {
    if (!known) throw new PlatformError('user-not-found', 'Nobody is registered here with this address')
    this.#tries.take(known.id, asker)
    if (!(await isPassword(password, known.password, asker.address)))
      throw new PlatformError('wrong-password', 'The password is wrong')
    this.#tries.forget(known.id, asker)
    return known
  }

  /**
   * A password of the wrong length throws in `hashPassword`, before anything is stored. A missing
   * or blank name becomes null, a longer one is cut to 200 characters.
   */
  async #create(
    known: Person | undefined,
    provider: string,
    email: string,
    password: unknown,
    name: unknown,
    { address }: Asker,
  ) {
    if (known) throw new PlatformError('email-already-in-use', 'Somebody is registered here with this address')
    const person = {
      id: randomId(),
      email,
      name: typeof name === 'string' && name.trim() ? name.trim().slice(0, 200) : null,
      password: await hashPassword(password, address),
    }
    this.#database.run(
      'INSERT INTO provider_people (id, provider, email, name, password) VALUES (?, ?, ?, ?, ?)',
      person.id,
      provider,
      email,
      person.name,
      person.password,
    )
    return person
  }
}

/**
 * Both buttons submit under the name `create`. The sign-in button comes first because the Enter
 * key presses the first submit button of a form.
 */
const form = (name: string) => `<h1>Sign in with ${name}</h1>
<p>This window belongs to this Tavimo server and stands in for ${name}. Use an identity of your own making, never your
real ${name} password.</p>
<form>
<label>E-mail address<input name="email" type="email" autocomplete="username" required autofocus></label>
<label>Password<input name="password" type="password" autocomplete="current-password" required minlength="8"></label>
<label>Name, for a new identity<input name="name" autocomplete="name"></label>
<p role="alert"></p>
<button name="create" value="">Sign in</button>
<button class="quiet" name="create" value="yes">Create this identity</button>
</form>`

/**
 * `FormData` built from the form alone leaves out the pressed button, so `create` is read from
 * `event.submitter`. The credential is posted to this server's own origin only. Browsers may
 * refuse `window.close()`, hence the message after it.
 */
const script = (provider: string) => `
const form = document.querySelector('form'), problem = document.querySelector('[role=alert]')
form.addEventListener('submit', async (event) => {
  event.preventDefault()
  const body = { ...Object.fromEntries(new FormData(form)), provider: '${provider}', create: event.submitter?.value === 'yes' }
  problem.textContent = ''
  try {
    const reply = await fetch('/__/auth/provider', { method: 'POST', body: JSON.stringify(body) })
    const answer = await reply.json()
    if (!reply.ok) throw new Error(answer.message)
    opener?.postMessage({ tavimoCredential: answer }, location.origin)
    window.close()
    problem.textContent = 'Signed in. You can close this window.'
  } catch (error) {
    problem.textContent = error.message
  }
})`
