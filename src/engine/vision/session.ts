import { decodedPixels, encodedPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import type { VisionModel } from '@/engine/vision/codes'
import type { VisionModels } from '@/engine/vision/models'
import { type Findings, Scene } from '@/engine/vision/scene'
import { writeFile } from '@/platform/browser/workerFiles'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'
import { trimPath } from '@/platform/filePaths'

/** Larger photos are made smaller when they are opened, so that no second working size exists. */
export const mostPixels = 16_777_216
/** Going back and forth between this many pictures asks no model again. */
const rememberedPictures = 6

/** What the commands work on. */
export class VisionSession {
  /** The project's folder, with its closing slash; empty without a project. */
  folder = ''
  /** Every edit command starts from this picture. */
  base: Scene | null = null
  /** What the last edit command made of the base; null while that is the base itself. */
  output: Pixels | null = null
  /** The picture that questions about faces mean: the one last opened or analysed. */
  subject: Scene | null = null
  /** The marked area, as it was painted: white or opaque. */
  markup: Pixels | null = null
  readonly loaded = new Set<VisionModel>()
  readonly buffers = new Map<string, Uint8Array>()
  readonly images = new Map<string, Pixels>()
  readonly #findings = new Map<string, Findings>()
  #written: string[] = []

  constructor(readonly models: VisionModels) {}

  async open(path: string, as = path): Promise<Scene> {
    const file = await sourceFile(path)
    const { pixels, reduced } = await decodedPixels(file, mostPixels)
    // The picture's own file serves as its PNG, which saves writing it anew.
    const png = !reduced && (await isPng(file)) ? file : undefined
    return new Scene(trimPath(as), pixels, this.models, this.#findingsFor(path, file), png)
  }

  setBase(scene: Scene): void {
    this.base = scene
    this.subject = scene
    this.output = null
  }

  stepPath(id: string): string {
    return trimPath(`${this.folder}proc/${id}.png`)
  }

  /** The picture of a stored step, which then is the one that is asked about. */
  async step(id: string): Promise<Scene> {
    const path = this.stepPath(id)
    this.subject = [this.base, this.subject].find((scene) => scene?.path === path) ?? (await this.open(path))
    return this.subject
  }

  forget(): void {
    this.base = null
    this.output = null
    this.subject = null
    this.markup = null
    this.images.clear()
    this.#findings.clear()
  }

  needBase(): Scene {
    if (!this.base) throw new PlatformError('not-found', 'No picture is open')
    return this.base
  }

  needSubject(): Scene {
    return this.subject ?? this.needBase()
  }

  needMarkup(): Pixels {
    if (!this.markup) throw new PlatformError('not-found', 'Nothing was marked')
    return this.markup
  }

  /** The picture as it is now: the last edit's result, else the base. */
  current(): Pixels {
    return this.output ?? this.needBase().pixels
  }

  needBuffer(name: string): Uint8Array {
    const bytes = this.buffers.get(name)
    if (!bytes) throw new PlatformError('not-found', `The buffer "${name}" was not pushed`)
    return bytes
  }

  async write(path: string, content: Pixels | Blob): Promise<void> {
    const type = /\.jpe?g$/i.test(path) ? 'image/jpeg' : 'image/png'
    const file = content instanceof Blob ? content : await encodedPixels(content, type, 0.95)
    this.#written.push((await writeFile(path, file)).path)
  }

  /** The paths written since the last call. */
  takeWritten(): string[] {
    const written = this.#written
    this.#written = []
    return written
  }

  /** What was found in this file before, as long as it did not change. */
  #findingsFor(path: string, file: Blob): Findings {
    const key = `${path} ${file.size} ${file instanceof File ? file.lastModified : ''}`
    const findings = this.#findings.get(key) ?? {}
    this.#findings.delete(key)
    this.#findings.set(key, findings)
    if (this.#findings.size > rememberedPictures) this.#findings.delete(this.#findings.keys().next().value!)
    return findings
  }
}

async function isPng(file: Blob): Promise<boolean> {
  const start = new Uint8Array(await file.slice(0, 4).arrayBuffer())
  return String.fromCharCode(...start.subarray(1)) === 'PNG'
}
