import { decodedPixels, encodedPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import type { VisionModels } from '@/engine/vision/models'
import { type Findings, Scene } from '@/engine/vision/scene'
import { Tasks } from '@/engine/vision/tasks'
import { mostPixels } from '@/engine/vision/visionEngine'
import { writeFile } from '@/platform/browser/workerFiles'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import { trimPath } from '@/platform/filePaths'

/** Going back and forth between this many pictures asks no model again. */
const rememberedPictures = 6

/** What the operations of one editor, or of one job, work on. */
export class SessionState {
  /** Every edit starts from this picture. */
  base: Scene | null = null
  /** What the last edit made of the base; null while that is the base itself. */
  output: Pixels | null = null
  /** The picture that was laid over the base last, in its size: a slider does so again and again. */
  before: { key: string; pixels: Pixels } | null = null
  readonly tasks = new Tasks()
  readonly #findings = new Map<string, Findings>()
  #written: string[] = []

  constructor(readonly models: VisionModels) {}

  /** The picture in a file, upright and of bounded size. */
  async open(path: string): Promise<{ scene: Scene; reduced: boolean }> {
    const file = await sourceFile(path)
    const { pixels, reduced } = await decodedPixels(file, mostPixels)
    const key = keyOf(path, file)
    const findings = this.#findings.get(key) ?? {}
    this.#remember(key, findings)
    // The picture's own file serves as its PNG, which saves writing it anew.
    const png = !reduced && (await isPng(file)) ? file : undefined
    return { scene: new Scene(pixels, this.models, this.tasks.breathe, findings, png), reduced }
  }

  newScene(pixels: Pixels): Scene {
    return new Scene(pixels, this.models, this.tasks.breathe, {})
  }

  needBase(): Scene {
    if (!this.base) throw new PlatformError('not-found', 'No picture is open')
    return this.base
  }

  /** Writes a picture as the path's ending says. A scene stays known in its new file. */
  async write(path: string, content: Pixels | Blob | Scene): Promise<void> {
    const type = /\.jpe?g$/i.test(path) ? 'image/jpeg' : /\.webp$/i.test(path) ? 'image/webp' : 'image/png'
    const picture = content instanceof Scene ? (type === 'image/png' ? await content.png() : content.pixels) : content
    const file = picture instanceof Blob ? picture : await encodedPixels(picture, type, 0.95)
    const entry = await writeFile(path, file)
    this.#written.push(entry.path)
    if (content instanceof Scene)
      this.#remember(keyOf(path, { size: entry.size, lastModified: entry.modifiedMs }), content.findings)
  }

  /** The paths written since the last call. */
  takeWritten(): string[] {
    return this.#written.splice(0)
  }

  #remember(key: string, findings: Findings): void {
    this.#findings.delete(key)
    this.#findings.set(key, findings)
    if (this.#findings.size > rememberedPictures) this.#findings.delete(this.#findings.keys().next().value!)
  }
}

/** Tells a file from all others, and from itself once it has changed. One that came with the app never does. */
export const keyOf = (path: string, { size, lastModified = 0 }: { size: number; lastModified?: number }): string =>
  `${trimPath(path)} ${size} ${lastModified}`

async function isPng(file: Blob): Promise<boolean> {
  const start = new Uint8Array(await file.slice(0, 4).arrayBuffer())
  return String.fromCharCode(...start.subarray(1)) === 'PNG'
}
