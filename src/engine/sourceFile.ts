import { lentFile } from '@/platform/browser/lentFiles'
import { readFile } from '@/platform/browser/workerFiles'
import { PlatformError } from '@/platform/errors'
import { trimPath } from '@/platform/filePaths'

/** Only what a person brings along takes long enough to be asked for on its way. */
const onItsWay = /^\/?projects\//

/** The file at `path` for code in a worker: from the app's storage, else the one that came with the app. */
export async function sourceFile(path: string): Promise<Blob> {
  try {
    return await readFile(path)
  } catch (error) {
    if (!(error instanceof PlatformError) || error.code !== 'not-found') throw error
    if (onItsWay.test(path)) {
      const lent = await lentFile(trimPath(path))
      // It may have arrived just now.
      return lent ?? readFile(path)
    }
    const address = path.split('/').filter(Boolean).map(encodeURIComponent).join('/')
    const ask = (cache?: RequestCache) => fetch(import.meta.env.BASE_URL + address, { cache })
    // Without a connection what came before is as good.
    const response = await ask()
      .catch(() => ask('force-cache'))
      .catch(() => null)
    // A page in place of the file is how a server of single pages says that there is none.
    if (!response?.ok || response.headers.get('content-type')?.startsWith('text/html')) throw error
    return response.blob()
  }
}
