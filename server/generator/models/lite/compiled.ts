import { translated } from '@server/generator/models/lite/translated'
import type { Model } from '@/engine/vision/runtime'

/** More gain nothing: the models are small, and several processes run side by side. */
const threads = 2

/** Opens one of the small models with the backend's own runtime, which is several times as fast as the one for browsers. */
export async function compileNative(bytes: Uint8Array): Promise<Model> {
  const { InferenceSession, Tensor } = await import('onnxruntime-node')
  const session = await InferenceSession.create(translated(bytes), {
    intraOpNumThreads: threads,
    enableCpuMemArena: false,
    enableMemPattern: false,
  })
  const [taken] = session.inputNames as [string]
  return async (input, shape) => {
    const outputs = await session.run({ [taken]: new Tensor('float32', input, shape) })
    return session.outputNames.map((name) => outputs[name]!.data as Float32Array)
  }
}
