// Node 20 runs no TypeScript: everything that runs in Node is bundled by rolldown first. Packages stay outside.
import { resolve } from 'node:path'
import { rolldown } from 'rolldown'

/** The backend reads records of the app, such as its tools with their prices, but nothing that they open in a browser. */
const withoutPages = {
  name: 'without-pages',
  resolveId: (id, importer, { kind }) =>
    kind === 'dynamic-import' && importer?.startsWith(`${resolve('src')}/`) ? { id, external: true } : null,
}

/** Bundles the named entries into `folder`; answers the path of each. */
export async function bundle(entries, folder) {
  const build = await rolldown({
    input: entries,
    platform: 'node',
    external: (id) => !id.startsWith('.') && !id.startsWith('/') && !id.startsWith('@/') && !id.startsWith('@server/'),
    plugins: [withoutPages],
    resolve: { alias: { '@': resolve('src'), '@server': resolve('server') } },
    checks: { bundlerTimings: false },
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

/** The backend, which starts its generator from the same file. */
export const bundleServer = (folder) => bundle({ main: resolve('server/main.ts') }, folder)
