/*
 * Answers a file name with its bytes. Four names of the LiteRT runtime lead to addresses the
 * bundler gives out, and any other name is looked up among the bundled models.
 */
import compatScript from '@litertjs/core/wasm/litert_wasm_compat_internal.js?url'
import compatBinary from '@litertjs/core/wasm/litert_wasm_compat_internal.wasm?url'
import script from '@litertjs/core/wasm/litert_wasm_internal.js?url'
import binary from '@litertjs/core/wasm/litert_wasm_internal.wasm?url'
import { sourceFile } from '@/engine/sourceFile'
import { PlatformError } from '@/platform/errors'

const runtimeFiles: Record<string, string> = {
  'litert_wasm_compat_internal.js': compatScript,
  'litert_wasm_compat_internal.wasm': compatBinary,
  'litert_wasm_internal.js': script,
  'litert_wasm_internal.wasm': binary,
}

/** `LoadFile` for workers: the runtime from the app's own code, the models from its bundled content. */
export async function loadModelFile(name: string): Promise<Uint8Array> {
  const address = runtimeFiles[name]
  if (!address) return new Uint8Array(await (await sourceFile(`assets/models/${name}`)).arrayBuffer())
  const response = await fetch(address)
  // `fetch` also resolves when the server answers with an error status; without this check the
  // text of an error page would be handed on as a binary.
  if (!response.ok) throw new PlatformError('unavailable', `"${name}" cannot be loaded (${response.status})`)
  return new Uint8Array(await response.arrayBuffer())
}
