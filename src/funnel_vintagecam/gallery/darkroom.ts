import { engine, platform, service } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import { FutureStreamer, SharedRuns } from '@/app/logging/serialQueue'
import { clockTime } from '@/engine/looks/camera/clock'
import type { FaceBox } from '@/engine/looks/looks'
import {
  type GalleryItem,
  galleryFolder,
  galleryStore,
  galleryVersionPath,
  galleryVersionsDir,
  historyFor,
  updateGalleryItem,
} from '@/funnel_vintagecam/gallery/galleryStore'
import { loadVintageCameraConfig } from '@/funnel_vintagecam/shots/catalogue'
import {
  isSameRecord,
  nearestFiveRecords,
  plainEditRecord,
  stableParamsHash,
  type VintageCamEditRecord,
} from '@/funnel_vintagecam/shots/editRecords'
import { developmentOf } from '@/funnel_vintagecam/shots/shotLooks'
import { withPhotoFacts } from '@/media/pick/photoFacts'
import { nameOf } from '@/platform/filePaths'
import { ValueNotifier } from '@/platform/notifier'
import { readMedia } from '@/storage/storedFiles'

/** Enough to find faces in. */
const glanceSide = 512

/** Where faces are in a picture, in shares. Without an answer all looks still work. */
export async function facesInPicture(image: ImageBitmap): Promise<readonly FaceBox[]> {
  try {
    return await engine().vision.glance(image)
  } catch (error) {
    logWarning('VintageCam cannot look for faces', error)
    return []
  } finally {
    image.close()
  }
}

export async function facesInPhoto(path: string): Promise<readonly FaceBox[]> {
  const { codec } = platform()
  const file = await readMedia(path)
  const { width, height } = await codec.size(file)
  const scale = Math.min(1, glanceSide / Math.max(width, height))
  return facesInPicture(await codec.decode(file, { width: width * scale, height: height * scale }))
}

/** A frame of a clip, or null where no decoder gives one. */
export async function clipFrame(path: string, seconds: number): Promise<Uint8Array | null> {
  const thumb = await engine().openThumb(path)
  if (!thumb) return null
  try {
    return await thumb.requestEncoded(seconds)
  } finally {
    thumb.close()
  }
}

/**
 * Makes the pictures that the gallery shows out of the shots as they came: one after the other, while the camera is free
 * for the next. Each lies under the name of its edits, so that a step back finds it again.
 */
class Darkroom {
  readonly #runs = new SharedRuns<string>()
  readonly #work = new FutureStreamer()
  /** The shots that do not look yet as their edits say. */
  readonly inWork = new ValueNotifier<readonly string[]>([])

  /** The file that shows a shot with these edits: a photo, or what stands for a clip. */
  develop(item: GalleryItem, record: VintageCamEditRecord): Promise<string> {
    const path = galleryVersionPath(item.id, stableParamsHash(record))
    if (platform().files.has(path)) return Promise.resolve(path)
    return this.#runs.run(path, () => this.#work.enqueue(() => this.#develop(item, record, path)))
  }

  /** Brings a shot to what its edits say by now. */
  async catchUp({ id }: Pick<GalleryItem, 'id'>): Promise<void> {
    const find = async () => (await galleryStore().load()).find((one) => one.id === id)
    this.inWork.value = [...this.inWork.value, id]
    try {
      for (let item = await find(); item; item = await find()) {
        const stack = await historyFor(id)
        const record = stack.records[stack.index]!
        const path = await this.develop(item, record)
        const { records, index } = await historyFor(id)
        // Meanwhile the person may have gone on, or deleted it.
        if (!isSameRecord(records[index]!, record) || !(await find())) continue
        const isShown = item.kind === 'video' ? item.posterPath === path : item.currentPath === path
        if (!isShown) await updateGalleryItem(id, item.kind === 'video' ? { posterPath: path } : { currentPath: path })
        await this.#prune(id, nearestFiveRecords(stack))
        return
      }
      // What was made of a shot that is gone.
      await platform().files.remove(galleryVersionsDir(id))
    } catch (error) {
      // The shot stays as it came, and the next start tries again.
      logError(`VintageCam could not develop ${id}`, error)
    } finally {
      this.inWork.value = this.inWork.value.toSpliced(this.inWork.value.indexOf(id), 1)
    }
  }

  /** Whatever a killed page has not finished. */
  async catchUpAll(items: readonly GalleryItem[]): Promise<void> {
    const { files } = platform()
    const late: GalleryItem[] = []
    for (const item of items) {
      const { records, index } = await historyFor(item.id)
      const path = galleryVersionPath(item.id, stableParamsHash(records[index]!))
      const isShown = [item.currentPath, item.posterPath].includes(path) && files.has(path)
      if (!isShown && !isSameRecord(records[index]!, plainEditRecord)) late.push(item)
    }
    await Promise.all(late.map((item) => this.catchUp(item)))
  }

  async #develop(item: GalleryItem, record: VintageCamEditRecord, path: string): Promise<string> {
    const { files } = platform()
    const { id, kind, capturedAt, originalPath } = item
    // Deleted while it waited for its turn.
    if (!files.has(originalPath)) return originalPath
    const source = kind === 'video' ? await this.#frameOf(item, record) : originalPath
    if (!source) return item.posterPath ?? originalPath
    try {
      const faces = await facesInPhoto(source)
      const development = developmentOf(record, { id, kind, capturedAt, faces }, await loadVintageCameraConfig())
      if (development) {
        const picture = await engine().developPhoto(source, development)
        // Without its date it would lie among today's photos wherever it is taken to.
        const takenAt = clockTime(capturedAt).replaceAll('-', ':').replace('T', ' ')
        await files.write(path, await withPhotoFacts(picture, { takenAt }))
      } else if (kind === 'video') await files.copy(source, path)
      else return originalPath
      return path
    } finally {
      if (source !== originalPath) await files.remove(source)
    }
  }

  async #frameOf({ id, originalPath, durationSec = 0 }: GalleryItem, { trimStart }: VintageCamEditRecord) {
    const frame = await clipFrame(originalPath, durationSec * trimStart)
    if (!frame) {
      logWarning(`VintageCam kept the existing poster of ${id}: no decoder produced a frame of ${originalPath}`)
      return null
    }
    const path = `${galleryFolder}renders/${id}_frame.jpg`
    await platform().files.write(path, frame)
    return path
  }

  async #prune(id: string, records: readonly VintageCamEditRecord[]): Promise<void> {
    const { files } = platform()
    const kept = new Set(records.map(stableParamsHash))
    for (const { path } of files.list(galleryVersionsDir(id)))
      if (!kept.has(nameOf(path).split('.')[0]!))
        await files.remove(path).catch((error) => logWarning(`VintageCam version left behind: ${path}`, error))
  }
}

export const darkroom = service(() => new Darkroom())
