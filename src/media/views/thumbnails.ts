import { useEffect, useState } from 'react'
import { platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer, SharedRuns } from '@/app/logging/serialQueue'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { readMedia } from '@/storage/storedFiles'

/** The shorter side, in pixels: sharp on every phone in a tile of a strip, and in one that takes half its width. */
const sides = { small: 200, large: 560 }
export type ThumbnailSize = keyof typeof sides
const mostThumbnails = 500
/** A photo of 12 megapixels takes 48 MB while it is opened. */
const lanes = 2

/** Small pictures of photos and videos: a grid of large photos would fill the memory and stumble while it scrolls. */
class Thumbnails {
  /** Addresses by size and path, in the order in which they were made. */
  readonly #urls = new Map<string, string>()
  readonly #runs = new SharedRuns<string>()
  /** What is being made, and whether its file is still as it was. */
  readonly #making = new Map<string, boolean>()
  readonly #lanes = Array.from({ length: lanes }, () => new FutureStreamer())

  constructor() {
    platform().files.changes.listen((changes) => {
      for (const { path } of changes)
        for (const key of [`small ${path}`, `large ${path}`]) {
          this.#forget(key)
          if (this.#making.has(key)) this.#making.set(key, false)
        }
    })
  }

  known(path: string, size: ThumbnailSize): string | null {
    return this.#urls.get(`${size} ${path}`) ?? null
  }

  /** Null when there is none to be had. */
  load(path: string, size: ThumbnailSize): Promise<string | null> {
    const key = `${size} ${path}`
    const known = this.#urls.get(key)
    if (known) return Promise.resolve(known)
    const lane = this.#lanes.reduce((free, one) => (one.pending < free.pending ? one : free))
    return this.#runs.run(key, () => lane.enqueue(() => this.#make(key, path, sides[size])))
  }

  async #make(key: string, path: string, side: number): Promise<string | null> {
    try {
      let picture: Blob
      do {
        this.#making.set(key, true)
        const image = await smallPicture(path, side)
        if (!image) return null
        picture = await platform().codec.encode(image, 'webp', 0.85)
      } while (!this.#making.get(key))
      this.#urls.set(key, URL.createObjectURL(picture))
    } catch (error) {
      logWarning(`No thumbnail of ${path}`, error)
      return null
    } finally {
      this.#making.delete(key)
    }
    for (const oldest of this.#urls.keys()) {
      if (this.#urls.size <= mostThumbnails) break
      this.#forget(oldest)
    }
    return this.#urls.get(key) ?? null
  }

  #forget(key: string): void {
    const url = this.#urls.get(key)
    if (url) URL.revokeObjectURL(url)
    this.#urls.delete(key)
  }
}

/** A small copy of a photo, or of a video's first frame; null when there is none to be had. */
export async function smallPicture(path: string, side: number): Promise<ImageBitmap | null> {
  if (mediaKindOf(path) === 'video') return thumbnailPlayer().frame(path, 0, side)
  const { codec } = platform()
  const file = await readMedia(path)
  const { width, height } = await codec.size(file)
  const scale = Math.min(1, side / Math.min(width, height))
  return codec.decode(file, { width: width * scale, height: height * scale })
}

export const thumbnails = service(() => new Thumbnails())

/** The address of a small picture of a photo or video; null until it is made, "failed" when it cannot be. */
export function useThumbnail(path: string, size: ThumbnailSize = 'small'): string | 'failed' | null {
  const known = thumbnails().known(path, size)
  const [changes, setChanges] = useState(0)
  useEffect(
    () =>
      platform().files.changes.listen((changed) => {
        if (changed.some((one) => one.path === path && one.kind === 'written')) setChanges((count) => count + 1)
      }),
    [path],
  )
  const made = useLoaded(() => thumbnails().load(path, size), [path, size], { again: changes })
  return known ?? (made === null ? 'failed' : (made ?? null))
}
