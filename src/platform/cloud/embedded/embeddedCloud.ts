import type { Cloud, CloudHost } from '@/platform/cloud/cloud'
import { BackendClient } from '@/platform/cloud/embedded/backendClient'
import { EmbeddedAuth } from '@/platform/cloud/embedded/embeddedAuth'
import { EmbeddedDocuments } from '@/platform/cloud/embedded/embeddedDocuments'
import { embeddedMessaging } from '@/platform/cloud/embedded/embeddedMessaging'
import { embeddedObjects } from '@/platform/cloud/embedded/embeddedObjects'
import { analyticsSinks, crashReports, EventLog } from '@/platform/cloud/embedded/eventLog'
import { ListenSocket } from '@/platform/cloud/embedded/listenSocket'
import { PlatformError } from '@/platform/errors'
import { ValueNotifier } from '@/platform/notifier'
import type { Preferences } from '@/platform/preferences'

const installationKey = 'installationId'
const longestLastWords = 60_000

/** The backend that serves this page; tests name another one. */
export function openEmbeddedCloud(host: CloudHost, origin = location.origin): Cloud & { close(): void } {
  const client = new BackendClient(origin)
  const auth = new EmbeddedAuth(client, host.preferences)
  const socket = new ListenSocket(origin, auth, host.device)
  const installationId = readInstallationId(host.preferences)

  /** As the signed-in user. A token that the server does not know any more is replaced once. */
  const asUser = async <T>(send: (token: string | null) => Promise<T>): Promise<T> => {
    const token = await auth.idToken()
    try {
      return await send(token)
    } catch (error) {
      if (!token || !(error instanceof PlatformError) || error.code !== 'unauthenticated') throw error
      return send(await auth.idToken(true))
    }
  }
  const documents = new EmbeddedDocuments(
    <T>(name: string, body: object) =>
      asUser((token) => client.post<T>(`/v1/db/${name}`, body, token)).catch(asUnavailable),
    socket,
  )
  let uid = auth.user.value?.uid
  const stop = auth.user.listen((user) => {
    if (user?.uid !== uid) documents.forgetSeen()
    uid = user?.uid
  })
  const log = new EventLog(async (events) => {
    if (!auth.user.value) throw new PlatformError('unauthenticated', 'Nobody is signed in yet')
    const body = JSON.stringify({ events })
    // What a page says while it goes arrives only so, and only when it is short.
    const request = { method: 'POST', body, keepalive: body.length < longestLastWords }
    await asUser((token) => client.send('/v1/events', request, token))
  })
  // Whoever logs the end of the visit does so in the same moment.
  const stopLeaving = host.device.lifecycle.listen((state) => {
    if (state !== 'resumed') queueMicrotask(() => void log.flush())
  })
  const config = new ValueNotifier<Record<string, string>>({})

  return {
    auth,
    documents,
    objects: embeddedObjects((path, request) => asUser((token) => client.send(path, request, token))),
    messaging: embeddedMessaging(socket, host, installationId, origin),
    analytics: analyticsSinks(log, installationId),
    crashes: crashReports(log),
    config,
    async fetchConfig() {
      try {
        config.value = await (await client.send('/v1/config', {})).json()
        return 'success'
      } catch {
        return 'failure'
      }
    },
    call: (name, request) => {
      const body = name.startsWith('s3_') ? { ...request, app_name: 'tavimo' } : request
      return asUser((token) => client.post(`/v1/call/${name}`, body, token))
    },
    installationId: async () => installationId,
    close() {
      stop()
      stopLeaving()
      socket.close()
    },
  }
}

/** The code that documents have for a server out of reach. */
function asUnavailable(error: unknown): never {
  if (error instanceof PlatformError && error.code === 'network-request-failed')
    throw new PlatformError('unavailable', error.message, { cause: error })
  throw error
}

function readInstallationId(preferences: Preferences): string {
  const known = preferences.get(installationKey)
  if (typeof known === 'string') return known
  const id = newId()
  try {
    preferences.set(installationKey, id)
  } catch {
    // A browser that keeps nothing is a new installation each time.
  }
  return id
}

/** `crypto.randomUUID` is missing where a page has no secure address. */
function newId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
