// Node 20 runs no TypeScript: everything that runs in Node is bundled by rolldown first. Packages stay outside.
import { readdirSync } from 'node:fs'
import { basename, resolve } from 'node:path'
import { rolldown } from 'rolldown'

/** Bundles the named entries into `folder`; answers the path of each. */
export async function bundle(entries, folder) {
  const build = await rolldown({
    input: entries,
    platform: 'node',
    external: (id) => !id.startsWith('.') && !id.startsWith('/') && !id.startsWith('@/') && !id.startsWith('@server/'),
    resolve: { alias: { '@': resolve('src'), '@server': resolve('server') } },
    logLevel: 'warn',
  })
  await build.write({
    dir: folder,
    format: 'esm',
    entryFileNames: '[name].mjs',
    chunkFileNames: '[name]-[hash].mjs',
    sourcemap: true,
  })
  await build.close()
  return Object.fromEntries(Object.keys(entries).map((name) => [name, resolve(folder, `${name}.mjs`)]))
}

/** The backend and its workers: every `*.worker.ts` becomes a file of its own beside `main.mjs`. */
export async function bundleServer(folder) {
  const workers = readdirSync('server', { recursive: true }).filter((path) => path.endsWith('.worker.ts'))
  const entries = Object.fromEntries(workers.map((path) => [basename(path, '.ts'), resolve('server', path)]))
  return bundle({ main: resolve('server/main.ts'), ...entries }, folder)
}
