import { engine, platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { Thumb } from '@/engine/media/mediaClient'
import type { FrameSource } from '@/gui_widgets/video/FrameStrip'
import type { Stop } from '@/platform/notifier'

/** Moments within one step share a frame. */
const stepMs = 135
const usualSize = 150
const mostFrames = 250
/** A video that fails more often than this is left alone until somebody asks anew. */
const mostFailures = 4
const usualWorkers = 3
const urgentWorkers = 6

interface FrameRequest {
  owner: string
  source: string
  seconds: number
  size: number
  onFrame: (seconds: number, image: ImageBitmap) => void
  /** Shared by all frames of one call. */
  call: { cancelled: boolean }
}

/** No path has a zero in it. */
const frameCacheKey = (source: string, seconds: number, size: number): string =>
  `${source}\0${Math.round((seconds * 1000) / stepMs) * stepMs}\0${size}`

/**
 * Small frames of videos, for strips, scrubbers and tiles. A few workers take the requests one by one, the newest call
 * first, each with one video open; the latest frames stay at hand.
 */
class ThumbnailWorkerPlayer implements FrameSource {
  #queue: FrameRequest[] = []
  #workers = 0
  /** In the order of their last use. */
  readonly #frames = new Map<string, ImageBitmap>()
  readonly #seconds = new WeakMap<ImageBitmap, number>()
  readonly #failures = new Map<string, number>()
  /** Videos that were read while they were still being stored: their frames stay when all of them is there. */
  readonly #early = new Set<string>()

  constructor() {
    platform().files.changes.listen((changes) => {
      const changed = new Set(changes.flatMap(({ path }) => (this.#early.delete(path) ? [] : path)))
      for (const key of this.#frames.keys()) if (changed.has(key.split('\0')[0]!)) this.#frames.delete(key)
    })
  }

  request(
    owner: string,
    source: string,
    seconds: readonly number[],
    onFrame: FrameRequest['onFrame'],
    urgent = false,
    size = usualSize,
  ): Stop {
    this.#failures.delete(source)
    this.cancel(owner)
    const call = { cancelled: false }
    const missing: FrameRequest[] = []
    for (const time of seconds) {
      const image = this.#take(frameCacheKey(source, time, size))
      if (image) queueMicrotask(() => call.cancelled || onFrame(time, image))
      else missing.push({ owner, source, seconds: time, size, onFrame, call })
    }
    this.#queue.unshift(...missing)
    this.#startWorkers(urgent ? urgentWorkers : usualWorkers)
    return () => {
      call.cancelled = true
      this.#queue = this.#queue.filter((one) => one.call !== call)
    }
  }

  /** Drops what an owner has asked for and not received. */
  cancel(owner: string): void {
    for (const one of this.#queue) if (one.owner === owner) one.call.cancelled = true
    this.#queue = this.#queue.filter((one) => !one.call.cancelled)
  }

  nearest(source: string, seconds: number): ImageBitmap | null {
    for (const steps of [0, 1, -1, 2, -2, 3, -3]) {
      const image = this.#take(frameCacheKey(source, seconds + (steps * stepMs) / 1000, usualSize))
      if (image) return image
    }
    return null
  }

  /** The moment that one of these frames shows. */
  secondOf(image: ImageBitmap): number {
    return this.#seconds.get(image) ?? 0
  }

  /** One frame; null for a video that cannot be read. */
  frame(source: string, seconds: number, size = usualSize): Promise<ImageBitmap | null> {
    return withVideo(source, (video) => video.request(seconds, size))
  }

  /** One frame in full size, as JPEG. */
  encodedFrame(source: string, seconds: number): Promise<Uint8Array | null> {
    return withVideo(source, async (video) => {
      const bytes = await video.requestEncoded(seconds)
      if (!bytes) logWarning(`ThumbnailWorkerPlayer.encodedFrame: no frame at ${seconds}s in ${source}`)
      return bytes
    })
  }

  #take(key: string): ImageBitmap | undefined {
    const image = this.#frames.get(key)
    if (image) this.#keep(key, image)
    return image
  }

  #keep(key: string, image: ImageBitmap): void {
    this.#frames.delete(key)
    this.#frames.set(key, image)
    // A strip may still draw the one that goes: the browser frees it once nobody does.
    for (const oldest of this.#frames.keys()) {
      if (this.#frames.size <= mostFrames) break
      this.#frames.delete(oldest)
    }
  }

  #startWorkers(limit: number): void {
    while (this.#workers < limit && this.#workers < this.#queue.length) {
      this.#workers++
      void this.#drain().finally(() => {
        this.#workers--
        this.#startWorkers(usualWorkers)
      })
    }
  }

  async #drain(): Promise<void> {
    const open: { source?: string; video: Thumb | null } = { video: null }
    for (let next = this.#queue.shift(); next; next = this.#queue.shift()) {
      const { source, seconds, size, onFrame, call } = next
      if (call.cancelled || (this.#failures.get(source) ?? 0) > mostFailures) continue
      const key = frameCacheKey(source, seconds, size)
      let image = this.#frames.get(key) ?? null
      if (!image) {
        try {
          if (open.source !== source) {
            open.video?.close()
            open.video = null
            open.source = source
            if (!platform().files.has(source)) this.#early.add(source)
            open.video = await engine().openThumb(source)
          }
          image = (await open.video?.request(seconds, size)) ?? null
        } catch (error) {
          logWarning(`ThumbnailWorkerPlayer: no frame of ${source}`, error)
        }
        if (image) {
          this.#seconds.set(image, seconds)
          this.#keep(key, image)
        } else this.#countFailure(source)
      }
      if (image && !call.cancelled) onFrame(seconds, image)
    }
    open.video?.close()
  }

  #countFailure(source: string): void {
    const count = (this.#failures.get(source) ?? 0) + 1
    this.#failures.set(source, count)
    if (count === mostFailures + 1) logWarning(`ThumbnailWorkerPlayer: skipping ${source} after ${count} failures`)
  }
}

async function withVideo<T>(source: string, use: (video: Thumb) => Promise<T | null>): Promise<T | null> {
  const video = await engine().openThumb(source)
  if (!video) {
    logWarning(`ThumbnailWorkerPlayer: could not open ${source}`)
    return null
  }
  try {
    return await use(video)
  } finally {
    video.close()
  }
}

export const thumbnailPlayer = service(() => new ThumbnailWorkerPlayer())
