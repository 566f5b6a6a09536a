import { type Grey, greyOf } from '@/engine/film/faces/headMotion'
import type { Pixels } from '@/platform/codec'

/** The frames of a film that are looked at. */
export interface FilmFrames {
  readonly width: number
  readonly height: number
  /** When each of them begins to show. */
  readonly seconds: readonly number[]
  /** From one frame on, in their order. */
  from(frame: number): AsyncIterable<Pixels>
}

export interface Frame {
  readonly picture: Pixels
  readonly grey: Grey
}

/** So many frames stay at hand: as far as a face is followed from where it was seen. */
const kept = 40
/** Waiting for frames that come soon is faster than beginning anew. */
const soon = 90

/** Any frame of a film. Neighbours cost little: the film is read on, and what was read last is still there. */
export class FrameStore {
  readonly #kept = new Map<number, Frame>()
  #next = 0
  #reading: AsyncIterator<Pixels> | null = null

  constructor(readonly film: FilmFrames) {}

  async at(frame: number): Promise<Frame> {
    const known = this.#kept.get(frame)
    if (known) return known
    if (!this.#reading || frame < this.#next || frame > this.#next + soon) {
      // Who asks for an earlier frame mostly goes on backwards.
      const start = frame < this.#next ? Math.max(0, frame - kept / 2) : frame
      await this.close()
      this.#next = start
      this.#reading = this.film.from(start)[Symbol.asyncIterator]()
    }
    while (this.#next <= frame) {
      const { value, done } = await this.#reading!.next()
      if (done) throw new RangeError(`The film has no frame ${this.#next} of ${this.film.seconds.length}`)
      this.#keep(this.#next++, value)
    }
    return this.#kept.get(frame)!
  }

  async close(): Promise<void> {
    await this.#reading?.return?.()
    this.#reading = null
  }

  #keep(frame: number, picture: Pixels): void {
    let grey: Grey | undefined
    this.#kept.delete(frame)
    this.#kept.set(frame, {
      picture,
      get grey() {
        grey ??= greyOf(picture)
        return grey
      },
    })
    const [oldest] = this.#kept.keys()
    if (this.#kept.size > kept) this.#kept.delete(oldest!)
  }
}
