// `npm start`: installs what is missing, builds when something changed, starts the backend that serves the app.
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildBesideOldCode } from './oldCode.mjs'
import { installPackages, run } from './setup.mjs'

installPackages()

const built = 'dist/server/main.mjs'
if (
  !existsSync(built) ||
  newest(['src', 'server', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']) > statSync(built).mtimeMs
) {
  console.log('Building the app …')
  buildBesideOldCode('dist', () =>
    run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']),
  )
  // Loaded only when a build is due, so a start with nothing to build does without it.
  const { bundleServer } = await import('./bundle.mjs')
  await bundleServer('dist/server')
}
// As a file URL, since import would take "dist/…" for the name of a package.
await import(pathToFileURL(resolve(built)).href)

/**
 * A folder's own time counts too, so that deleting a file, which leaves nothing newer behind, also
 * leads to a build. A path that does not exist counts as 0.
 */
function newest(paths) {
  return Math.max(
    ...paths.map((path) => {
      if (!existsSync(path)) return 0
      const { mtimeMs } = statSync(path)
      return statSync(path).isDirectory()
        ? Math.max(mtimeMs, newest(readdirSync(path).map((name) => join(path, name))), 0)
        : mtimeMs
    }),
    0,
  )
}
