/*
 * Brings up the services, an HTTP or HTTPS server and an hourly cleaning, and returns the means to
 * stop them again. Requests go to `answer`, WebSocket upgrades to the listeners. Starting locks
 * the data folder before the services open it, and closing runs roughly backwards, giving up the
 * lock last.
 */
import { readFileSync } from 'node:fs'
import { createServer as createHttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { lockFolder } from '@server/dataFolder'
import { seedTemplates } from '@server/documents/seeds'
import { limitIdle } from '@server/http/idle'
import { isOwnPage, ownOrigin } from '@server/http/origins'
import { sendError } from '@server/http/replies'
import { answer } from '@server/http/routes'
import { type Generator, openServices } from '@server/services'
import type { Settings } from '@server/settings'

const cleaningMs = 3_600_000
const idleMs = 300_000

export interface Backend {
  /** Where the app opens. */
  origin: string
  close(): Promise<void>
}

/** Starts the whole backend; it takes requests when this resolves. */
export async function openBackend(settings: Settings, generator: Generator): Promise<Backend> {
  const unlockFolder = lockFolder(settings.dataFolder)
  const services = openServices(settings, generator)
  const handle = (request: IncomingMessage, response: ServerResponse) => {
    // A failure in `answer` becomes an error reply here; uncaught, the rejection would by default
    // end the Node process.
    answer(services, request, response).catch((error) => sendError(request, response, error))
  }
  const server = settings.certificate
    ? createHttpsServer(
        { cert: readFileSync(settings.certificate.certFile), key: readFileSync(settings.certificate.keyFile) },
        handle,
      )
    : createHttpServer(handle)
  limitIdle(server)
  // A large upload over a slow line may take hours, as long as something comes.
  server.requestTimeout = 0
  // Counts silence on a socket, not the length of a request: five minutes without a byte end it.
  server.timeout = idleMs
  // Longer than browsers keep a connection, so that none sends a request into a closing one.
  server.keepAliveTimeout = idleMs
  // With an `upgrade` listener, Node leaves the socket to it, so one that is turned down has to be
  // destroyed here.
  server.on('upgrade', (request, stream, head) => {
    if (services.isOwnHost(request) && isOwnPage(request, settings) && request.url === '/v1/db/listen')
      services.listeners.accept(request, stream, head)
    else stream.destroy()
  })
  // A taken port arrives as an `error` event, which this turns into a rejection.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(settings.port, settings.host, resolve)
  })

  seedTemplates(services.documents)
  services.jobs.resume()
  // The latest cleaning, for `close` to wait on. Its errors are logged, so waiting does not throw.
  let cleaned = Promise.resolve()
  const clean = () => {
    services.files.removeExpired()
    cleaned = Promise.all([services.accounts.removeLeftGuests(), services.files.removeLeftovers()]).then(
      () => {},
      (error) => console.error('What nobody needs any more cannot be removed', error),
    )
  }
  clean()
  const cleaning = setInterval(clean, cleaningMs)

  return {
    origin: ownOrigin(settings, (server.address() as AddressInfo).port),
    async close() {
      clearInterval(cleaning)
      services.jobs.close()
      // Before the server, because `closeAllConnections` leaves out upgraded sockets.
      services.listeners.close()
      await new Promise((resolve) => {
        server.close(resolve)
        server.closeAllConnections()
      })
      // The cleaning may still use the database, so it finishes before that closes.
      await cleaned
      await services.database.close()
      unlockFolder()
    },
  }
}
