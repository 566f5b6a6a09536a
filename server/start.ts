import { openBackend } from '@server/backend'
import { GeneratorPool } from '@server/jobs/generatorPool'
import { readSettings } from '@server/settings'

const stopWithinMs = 10_000

/** Runs the backend until the process is told to stop. `entry` starts the generator's workers. */
export async function start(entry: URL): Promise<void> {
  // One listener, timer or request that fails must not end the server for everybody.
  globalThis.reportError = (error) => console.error('Unexpected', error)
  process.on('unhandledRejection', globalThis.reportError)
  process.on('uncaughtException', globalThis.reportError)
  process.umask(0o077) // what people keep here is for this server's account only
  try {
    const settings = readSettings()
    const pool = new GeneratorPool(entry, settings)
    const backend = await openBackend(settings, pool)
    const stop = async () => {
      setTimeout(() => process.exit(1), stopWithinMs).unref()
      await backend.close()
      await pool.close()
      process.exit(0)
    }
    process.once('SIGTERM', stop)
    process.once('SIGINT', stop)
    // Last: whoever reads it may stop the server at once.
    console.log(`Tavimo is ready: ${backend.origin}`)
  } catch (error) {
    const { code, port, message } = error as NodeJS.ErrnoException & { port?: number }
    console.error(code === 'EADDRINUSE' ? `Port ${port} is taken: stop the other program or set TAVIMO_PORT` : message)
    process.exit(1)
  }
}
