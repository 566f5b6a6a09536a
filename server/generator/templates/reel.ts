import type { FilmFrame } from '@server/generator/video/film'
import type { Pixels } from '@/platform/codec'

/** A frame of a film with everybody's outline in it, one byte a pixel. All threads see the same bytes. */
export interface FilmedFrame {
  index: number
  seconds: number
  pixels: Pixels
  mask: Uint8ClampedArray
}

/** Which other frames a frame is drawn with, in seconds. */
export interface Reach {
  back?: number
  ahead?: number
  /** Moments of the film that are seen again later. */
  held?: readonly number[]
}

/**
 * Keeps the frames that others are still drawn with, and no more: their memory goes round, so that a long film needs no
 * more of it than a short one.
 */
export class Reel {
  readonly #reach: Required<Reach>
  readonly #heldIndexes: ReadonlySet<number>
  readonly #free: Omit<FilmedFrame, 'index' | 'seconds'>[] = []
  #frames: FilmedFrame[] = []

  constructor({ back = 0, ahead = 0, held = [] }: Reach, indexAt: (seconds: number) => number) {
    this.#reach = { back, ahead, held }
    this.#heldIndexes = new Set(held.map(indexAt))
  }

  /** Each frame, as soon as all are there that it is drawn with. */
  async *windows(
    source: AsyncIterable<FilmFrame & { mask: Uint8ClampedArray }>,
  ): AsyncGenerator<{ index: number; seconds: number; duration: number; around: FilmedFrame[] }> {
    const waiting: { index: number; seconds: number; duration: number }[] = []
    let index = 0
    for await (const { seconds, duration, pixels, mask } of source) {
      this.#put(index, seconds, pixels, mask)
      waiting.push({ index, seconds, duration })
      index++
      while (waiting.length && waiting[0]!.seconds + this.#reach.ahead <= seconds) yield this.#around(waiting.shift()!)
    }
    for (const one of waiting) yield this.#around(one)
  }

  /** A frame is drawn, and so are all before it: what only they needed is free. */
  drawn(seconds: number): void {
    this.#frames = this.#frames.filter((frame) => {
      const isNeeded = frame.seconds >= seconds - this.#reach.back || this.#heldIndexes.has(frame.index)
      if (!isNeeded) this.#free.push(frame)
      return isNeeded
    })
  }

  #around<T extends { seconds: number }>(one: T) {
    const { back, ahead } = this.#reach
    const around = this.#frames.filter(
      ({ seconds, index }) =>
        (seconds >= one.seconds - back - 1e-3 && seconds <= one.seconds + ahead + 1e-3) || this.#heldIndexes.has(index),
    )
    return { ...one, around }
  }

  #put(index: number, seconds: number, pixels: Pixels, mask: Uint8ClampedArray): void {
    const { width, height } = pixels
    const shared = (length: number) => new Uint8ClampedArray(new SharedArrayBuffer(length))
    const slot = this.#free.pop() ?? {
      pixels: { width, height, data: shared(pixels.data.length) },
      mask: shared(mask.length),
    }
    slot.pixels.data.set(pixels.data)
    slot.mask.set(mask)
    this.#frames.push({ index, seconds, pixels: slot.pixels, mask: slot.mask })
  }
}
