import type { VisionSession } from '@/engine/vision/visionEngine'

/** A session of the engine that knows the file of its picture: the same one is not opened twice. */
export class HeldPicture {
  #path = ''

  constructor(readonly vision: VisionSession) {}

  async open(path: string): Promise<void> {
    if (this.#path === path) return
    this.#path = ''
    await this.vision.setBase(path)
    this.#path = path
  }

  /** The engine has written its picture to this file itself. */
  liesAt(path: string): void {
    this.#path = path
  }

  /** The file has another place now, alone or with its folder. */
  follow({ from, to }: { from: string; to: string }): void {
    if (this.#path.startsWith(from)) this.#path = to + this.#path.slice(from.length)
  }

  /** Files have changed: the next one is opened in any case. */
  forget(): void {
    this.#path = ''
  }
}
