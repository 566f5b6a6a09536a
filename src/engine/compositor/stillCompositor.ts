/*
 * Gives the page a handle on a `StillStage` that runs in a worker. The canvas element stays in the
 * page, but its drawing surface is handed to the worker before anything else is called. After that
 * each method only passes its name and arguments on, and the caller gets neither a result nor a
 * promise.
 */
import type { StillStage } from '@/engine/compositor/stillStage'
import type { StillWorker } from '@/engine/compositor/stillWorker'
import type { StillCompositor } from '@/engine/compositor/types'
import { pictureOf } from '@/platform/browser/picture'
import { callsTo } from '@/platform/browser/workerCalls'
import { PlatformError } from '@/platform/errors'

/** Starts a worker that draws live previews of one photo at a time. */
export async function createStillCompositor(): Promise<StillCompositor> {
  const element = document.createElement('canvas')
  if (!('transferControlToOffscreen' in element))
    throw new PlatformError('unsupported', 'This browser draws no live previews')
  const worker = new Worker(new URL('./stillWorker.ts', import.meta.url), { type: 'module' })
  const calls = callsTo<StillWorker>(worker)
  try {
    await calls.start(element.transferControlToOffscreen())
  } catch (error) {
    // The caller never gets a `destroy` when starting fails, so the worker has to be ended here.
    worker.terminate()
    throw error
  }
  const picture = pictureOf(element)
  const call =
    <N extends keyof StillStage>(name: N) =>
    (...args: Parameters<StillStage[N]>) =>
      void calls.call(name, args)
  return {
    mount: picture.mount,
    setSource: call('setSource'),
    addEffect: call('addEffect'),
    setEffectLut: call('setEffectLut'),
    configureEffect: call('configureEffect'),
    clearEffects: call('clearEffects'),
    setTune: call('setTune'),
    setBokeh: call('setBokeh'),
    // Made from a `Uint8Array`, this is a copy, so the caller's own bytes are not the ones sent.
    setBokehMaskPng: (mask) => call('setBokehMaskPng')(new Uint8Array(mask)),
    removeBokeh: call('removeBokeh'),
    setMoves: call('setMoves'),
    setApart: call('setApart'),
    process: call('process'),
    destroy() {
      picture.remove()
      worker.terminate()
    },
  }
}
