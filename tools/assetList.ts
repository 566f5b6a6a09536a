import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const listName = 'asset-list.json'

/** Lists all bundled content, so that the app knows without asking which paths exist. */
export function assetList(folder: string): Plugin {
  const read = () =>
    JSON.stringify(
      readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
        .filter((path) => path.startsWith('assets/') || path.startsWith('packages/'))
        .sort(),
    )
  return {
    name: 'asset-list',
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: listName, source: read() })
    },
    configureServer(server) {
      server.middlewares.use(`/${listName}`, (_request, response) => {
        response.setHeader('content-type', 'application/json')
        response.end(read())
      })
    },
  }
}
