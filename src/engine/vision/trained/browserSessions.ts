import runtimeAddress from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url'
import { sourceFile } from '@/engine/sourceFile'
import { keptSessions } from '@/engine/vision/trained/session'

/** For workers only: a model blocks its thread for seconds. */
export const browserSessions = keptSessions(async (file) => {
  const [{ env, InferenceSession, Tensor }, bytes] = await Promise.all([
    import('onnxruntime-web/wasm'),
    sourceFile(`assets/models/${file}`).then((blob) => blob.arrayBuffer()),
  ])
  env.wasm.wasmPaths = { wasm: runtimeAddress }
  // More threads need a page that is cut off from others, and sign-in windows would stop working there.
  env.wasm.numThreads = 1
  const session = await InferenceSession.create(new Uint8Array(bytes), {
    executionProviders: ['wasm'],
    enableCpuMemArena: false,
    enableMemPattern: false,
  })
  return async (inputs) => {
    const outputs = await session.run(
      Object.fromEntries(
        Object.entries(inputs).map(([name, { data, shape }]) => [name, new Tensor('float32', data, shape)]),
      ),
    )
    return session.outputNames.map((name) => outputs[name]!.data as Float32Array)
  }
})
