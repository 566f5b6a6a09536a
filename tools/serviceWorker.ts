import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import type { Plugin } from 'vite'

const fileName = 'service-worker.js'

/** Larger files, such as models and decoders, are stored when they are first used. */
const storedAheadBytes = 500_000

/**
 * What is small, and either every page is drawn with it or the tools on the device work with it: icons, texts, looks.
 * Pictures are stored when they are first seen.
 */
const storedAssets = /\.(svg|json|cube|glsl|hook)$|\/assets\/makeup\//

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()

/** Serves the service worker, with the lists of what it stores for a start without a connection. */
export function serviceWorker(source: string, publicFolder: string): Plugin {
  const assets = () =>
    filesIn(publicFolder)
      .filter((path) => storedAssets.test(path))
      .map((path) => `/${relative(publicFolder, path)}`)
  const withBuild = (build: { version: string; code: string[]; assets: string[] }) =>
    `const build = ${JSON.stringify(build)}\n${readFileSync(source, 'utf8')}`
  return {
    name: 'service-worker',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const chunks = Object.values(bundle).flatMap((file) => (file.type === 'chunk' && file.isEntry ? file : []))
        const atStart = new Set(chunks.flatMap(({ fileName, imports }) => [fileName, ...imports]))
        const files = Object.values(bundle).map((file) => ({
          name: file.fileName,
          first: atStart.has(file.fileName),
          content: file.type === 'chunk' ? file.code : file.source,
        }))
        const version = createHash('sha256')
        for (const { name, content } of files) version.update(name).update(content)
        for (const path of filesIn(publicFolder)) version.update(path).update(readFileSync(path))
        this.emitFile({
          type: 'asset',
          fileName,
          source: withBuild({
            version: version.digest('hex').slice(0, 12),
            code: files
              .filter(
                ({ name, first, content }) => !name.endsWith('.map') && (first || content.length <= storedAheadBytes),
              )
              .map(({ name }) => `/${name}`)
              .filter((name) => name.startsWith('/code/') || name === '/asset-list.json'),
            assets: assets(),
          }),
        })
      },
    },
    configureServer(server) {
      server.middlewares.use(`/${fileName}`, (_request, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end(withBuild({ version: '', code: [], assets: [] }))
      })
    },
  }
}
