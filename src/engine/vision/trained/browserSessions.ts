import runtimeScript from 'onnxruntime-web/ort-wasm-simd-threaded.mjs?url'
import runtimeBinary from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url'
import { sourceFile } from '@/engine/sourceFile'
import { keptSessions } from '@/engine/vision/trained/session'

const mostThreads = 4

/** For workers only: a model blocks its thread for seconds. */
export const browserSessions = keptSessions(async (file) => {
  const [{ env, InferenceSession, Tensor }, bytes] = await Promise.all([
    import('onnxruntime-web/wasm'),
    sourceFile(`assets/models/${file}`).then((blob) => blob.arrayBuffer()),
  ])
  env.wasm.wasmPaths = { mjs: runtimeScript, wasm: runtimeBinary }
  // Threads share memory, which browsers allow only on a page that they keep apart from others.
  env.wasm.numThreads = crossOriginIsolated ? Math.min(mostThreads, navigator.hardwareConcurrency) : 1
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
