import type { StillStage } from '@/engine/compositor/stillStage'
import type { StillCall } from '@/engine/compositor/stillWorker'
import type { StillCompositor } from '@/engine/compositor/types'
import { pictureOf } from '@/platform/browser/picture'
import { PlatformError } from '@/platform/errors'

/** Starts a worker that draws live previews of one photo at a time. */
export async function createStillCompositor(): Promise<StillCompositor> {
  const unsupported = new PlatformError('unsupported', 'This browser draws no live previews')
  const element = document.createElement('canvas')
  if (!('transferControlToOffscreen' in element)) throw unsupported
  const worker = new Worker(new URL('./stillWorker.ts', import.meta.url), { type: 'module' })
  const canvas = element.transferControlToOffscreen()
  const ready = await new Promise<boolean>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = () => resolve(false)
    worker.postMessage({ canvas } satisfies StillCall, [canvas])
  })
  if (!ready) {
    worker.terminate()
    throw unsupported
  }
  const picture = pictureOf(element)
  const call =
    <N extends keyof StillStage>(name: N) =>
    (...args: Parameters<StillStage[N]>) =>
      worker.postMessage({ name, args } satisfies StillCall)
  return {
    mount: picture.mount,
    setSource: call('setSource'),
    addEffect: call('addEffect'),
    setEffectLut: call('setEffectLut'),
    configureEffect: call('configureEffect'),
    clearEffects: call('clearEffects'),
    setTune: call('setTune'),
    setBokeh: call('setBokeh'),
    setBokehMaskPng: (mask) => call('setBokehMaskPng')(new Uint8Array(mask)),
    removeBokeh: call('removeBokeh'),
    process: call('process'),
    destroy() {
      picture.remove()
      worker.terminate()
    },
  }
}
