import type { Frame, Frames } from '@/engine/film/pictures/frame'

/** Shows a moving picture frame by frame, again and again. */
export class Reel {
  readonly #canvas: OffscreenCanvas
  readonly #context: OffscreenCanvasRenderingContext2D
  readonly #seconds: number
  /** The frame that the canvas shows. */
  #at = -1
  /** What lay below it, when that comes back. */
  #before: ImageData | null = null

  constructor(readonly all: Frames) {
    this.#canvas = new OffscreenCanvas(all.width, all.height)
    this.#context = this.#canvas.getContext('2d', { willReadFrequently: true })!
    this.#seconds = all.frames.reduce((sum, { seconds }) => sum + seconds, 0)
  }

  /** The number of the frame that shows so many seconds after the first one began. */
  indexAt(second: number): number {
    let rest = ((second % this.#seconds) + this.#seconds) % this.#seconds
    const at = this.all.frames.findIndex(({ seconds }) => {
      rest -= seconds
      return rest < 0
    })
    return Math.max(at, 0)
  }

  /** The picture with this frame on it; good until the next one. */
  async show(index: number): Promise<OffscreenCanvas> {
    const { frames, width, height } = this.all
    // Frames only change what is there, but nothing counts before one that covers all of it.
    const whole = frames.findLastIndex((frame, at) => at <= index && this.#isWhole(frame))
    if (index < this.#at || whole > this.#at) {
      this.#context.clearRect(0, 0, width, height)
      this.#before = null
      this.#at = Math.max(whole, 0) - 1
    }
    while (this.#at < index) {
      const last = frames[this.#at]
      if (last) this.#leave(last)
      const frame = frames[++this.#at]!
      const image = await createImageBitmap(frame.file)
      this.#put(frame, image)
      image.close()
    }
    return this.#canvas
  }

  #isWhole({ replaces, width, height }: Frame): boolean {
    return replaces && width >= this.all.width && height >= this.all.height
  }

  #put({ x, y, width, height, replaces, leaves }: Frame, image: ImageBitmap): void {
    this.#before = leaves === 'what was before' ? this.#context.getImageData(x, y, width, height) : null
    if (replaces) this.#context.clearRect(x, y, width, height)
    this.#context.drawImage(image, x, y)
  }

  #leave({ x, y, width, height, leaves }: Frame): void {
    if (leaves === 'nothing') this.#context.clearRect(x, y, width, height)
    else if (this.#before) this.#context.putImageData(this.#before, x, y)
  }
}
