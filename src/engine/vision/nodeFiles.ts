import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/** `LoadFile` for Node: the runtime from its package, the models from the folder of bundled content. */
export function visionFilesIn(contentFolder: string): (name: string) => Promise<Uint8Array> {
  const runtimeFolder = join(dirname(createRequire(import.meta.url).resolve('@litertjs/core')), '../wasm')
  return async (name) =>
    new Uint8Array(
      await readFile(
        name.startsWith('litert_') ? join(runtimeFolder, name) : join(contentFolder, 'assets/models', name),
      ),
    )
}
