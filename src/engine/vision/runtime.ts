import { loadAndCompile, loadLiteRt, supportsFeature, Tensor } from '@litertjs/core'

/** Reads one of the files that the models need, by its bare name. In Node: `visionFilesIn` of `nodeFiles.ts`. */
export type LoadFile = (name: string) => Promise<Uint8Array>

/** A model with one input; answers its outputs in the model's own order. */
export type Model = (input: Float32Array, shape: number[]) => Promise<Float32Array[]>

interface ClassicWorld {
  self?: unknown
  navigator?: { gpu?: unknown }
  importScripts?: (url: string) => void
  Module?: object
  ModuleFactory?: unknown
}

let started: Promise<unknown> | null = null

/** Compiles a model for the processor; the first call also starts the runtime, which each thread has once. */
export async function compileModel(bytes: Uint8Array, loadFile: LoadFile): Promise<Model> {
  started ??= start(loadFile).catch((error: unknown) => {
    started = null
    throw error
  })
  await started
  const model = await loadAndCompile(bytes, { accelerator: 'wasm' })
  return async (input, shape) => {
    const tensor = new Tensor(input, shape)
    const outputs = await model.run([tensor])
    tensor.delete()
    return outputs.map((output) => {
      const values = output.toTypedArray() as Float32Array
      output.delete()
      return values
    })
  }
}

/**
 * The runtime's script was made for classic workers, which fetch scripts by address. It gets its files from `loadFile`
 * here, so that it starts the same way in a module worker and in Node.
 */
async function start(loadFile: LoadFile): Promise<void> {
  const name = (await supportsFeature('relaxedSimd')) ? 'litert_wasm_internal' : 'litert_wasm_compat_internal'
  const [script, wasmBinary] = await Promise.all([loadFile(`${name}.js`), loadFile(`${name}.wasm`)])
  const factoryOf = new Function('require', '__dirname', `${new TextDecoder().decode(script)}\nreturn ModuleFactory`)

  const world = globalThis as ClassicWorld
  const gpu = { requestAdapter: async () => noDevice }
  const restore = [
    put(world, 'self', globalThis),
    put(world, 'Module', { wasmBinary, printErr: reportFailure }),
    put(world, 'importScripts', () => {
      world.ModuleFactory = factoryOf(() => ({}), '')
    }),
    // Without an answer here the runtime would open a graphics device that these models never use.
    world.navigator ? put(world.navigator, 'gpu', gpu) : put(world, 'navigator', { gpu }),
  ]
  try {
    await loadLiteRt(`${name}.js`)
  } finally {
    for (const one of restore) one()
  }
}

const noDevice = { limits: {}, features: new Set(), requestDevice: async () => null }

/** Sets a property for a while, also over one that can only be read; the answer brings the old state back. */
function put<T extends object>(target: T, key: keyof T, value: unknown): () => void {
  const before = Object.getOwnPropertyDescriptor(target, key)
  Object.defineProperty(target, key, { value, configurable: true, writable: true })
  return () => {
    if (before) Object.defineProperty(target, key, before)
    else delete target[key]
  }
}

function reportFailure(line: string): void {
  if (/^(ERROR|FATAL)/.test(line)) console.error(line)
}
