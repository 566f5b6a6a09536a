import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const listName = 'asset-list.json'

/** Layouts are many, small and read one after the other: asked for one by one they would hold up the first page. */
const isLayout = (path: string) => path.startsWith('assets/rfw/') && !path.endsWith('.content.json')

/** Lists all bundled content, so that the app knows without asking which paths exist. The layouts come along. */
export function assetList(folder: string): Plugin {
  const read = () => {
    const paths = readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
      .filter((path) => path.startsWith('assets/') || path.startsWith('packages/'))
      .sort()
    const texts = paths.filter(isLayout).map((path) => [path, readFileSync(join(folder, path), 'utf8')])
    return JSON.stringify({ paths, texts: Object.fromEntries(texts) })
  }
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
