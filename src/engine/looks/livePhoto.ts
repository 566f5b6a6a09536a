import type { LivePhotoWorker, PhotoPart } from '@/engine/looks/livePhotoWorker'
import type { Looks } from '@/engine/looks/looks'
import { pictureOf } from '@/platform/browser/picture'
import { callsTo } from '@/platform/browser/workerCalls'
import type { Picture } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'

/** A photo with the looks that a person tries on it, drawn anew as fast as a finger moves. */
export interface LivePhoto extends Picture {
  show(looks: Looks, part?: PhotoPart): void // of several calls the newest counts
  setPeople(mask: Blob): void // where people stand, for looks that ask for it
  close(): void
}

/** Answers when the photo is drawn with its first looks. */
export async function openLivePhoto(photo: ImageBitmap, looks: Looks = {}, part: PhotoPart = {}): Promise<LivePhoto> {
  const element = document.createElement('canvas')
  if (!('transferControlToOffscreen' in element))
    throw new PlatformError('unsupported', 'This browser draws no live previews')
  const worker = new Worker(new URL('./livePhotoWorker.ts', import.meta.url), { type: 'module' })
  const calls = callsTo<LivePhotoWorker>(worker)
  try {
    await calls.start(element.transferControlToOffscreen(), photo, looks, part)
  } catch (error) {
    worker.terminate()
    throw error
  }
  const picture = pictureOf(element)
  const tell = (call: Promise<void>) => void call.catch((error) => console.error('The preview stands still', error))
  return {
    mount: picture.mount,
    show: (looks, part) => tell(calls.show(looks, part)),
    setPeople: (mask) => tell(calls.setPeople(mask)),
    close() {
      picture.remove()
      worker.terminate()
    },
  }
}
