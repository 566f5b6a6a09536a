import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { Collage, FramePhoto } from '@/gui_collage/layout/collage'
import type { Point } from '@/gui_collage/layout/collageLayout'
import type { FrameStyle } from '@/gui_collage/paint/frameStyles'
import type { PaintMaterial } from '@/gui_collage/paint/painter'
import { collageContent } from '@/gui_collage/session/collageContent'
import { reportImageDecodeFailure } from '@/gui_collage/session/imageDecodeFailure'
import { Notifier } from '@/platform/notifier'

/** How long a photo is on the screen: the more there are, the smaller their frames. */
const screenLengthFor = (count: number): number => Math.min(1600, 2400 / Math.ceil(Math.sqrt(count)))

/** The pictures that a collage is painted with, opened once and kept until the page closes. */
export class CollagePictures {
  /** Something that was missing can be painted now. */
  readonly changes = new Notifier()
  /** What matters in each photo, by its file. */
  focus: { readonly [file: string]: Point }
  readonly #photos = new Map<string, Promise<ImageBitmap | null>>()
  readonly #opened = new Map<string, ImageBitmap | null>()
  readonly #styles = new Map<string, { style: FrameStyle; texture: ImageBitmap | null }>()
  readonly #backgrounds = new Map<string, ImageBitmap>()

  constructor(
    readonly folder: () => string,
    readonly count: number,
    focus: { readonly [file: string]: Point },
  ) {
    this.focus = focus
  }

  setFocus(file: string, point: Point): void {
    this.focus = { ...this.focus, [file]: point }
    this.changes.notify()
  }

  /** The photo as it is at hand: undefined while it is being opened, null when it cannot be. */
  photo(photo: FramePhoto): ImageBitmap | null | undefined {
    const { file } = photo
    if (!this.#photos.has(file)) this.#photos.set(file, this.#open(photo))
    return this.#opened.get(file)
  }

  async #open({ file, width, height }: FramePhoto): Promise<ImageBitmap | null> {
    const path = this.folder() + file
    const { codec, files } = platform()
    const scale = screenLengthFor(this.count) / Math.max(width, height)
    const size = scale < 1 ? { width: width * scale, height: height * scale } : undefined
    const picture = await codec.decode(path, size).catch(async (error) => {
      const bytes = await files.read(path).catch(() => null)
      reportImageDecodeFailure(bytes, error, path, 'cell_paint')
      return null
    })
    this.#opened.set(file, picture)
    this.changes.notify()
    return picture
  }

  /** Ends when every photo is there or is known to be damaged. */
  async settled({ photos }: Collage): Promise<void> {
    for (const photo of photos) this.photo(photo)
    await Promise.all(photos.map(({ file }) => this.#photos.get(file)))
  }

  /** Opens what a style is painted with. False when that fails: then the collage keeps its look. */
  async loadStyle({ frameStyle, backgroundImagePath }: Partial<Collage['style']>): Promise<boolean> {
    const { codec } = platform()
    try {
      if (frameStyle && !this.#styles.has(frameStyle)) {
        const style = (await collageContent().frameStyles()).find(({ name }) => name === frameStyle)
        if (!style) return false
        this.#styles.set(frameStyle, { style, texture: style.texture ? await codec.decode(style.texture) : null })
      }
      if (backgroundImagePath && !this.#backgrounds.has(backgroundImagePath))
        this.#backgrounds.set(backgroundImagePath, await codec.decode(backgroundImagePath))
      this.changes.notify()
      return true
    } catch (error) {
      logWarning(`Could not load the look ${frameStyle ?? backgroundImagePath}; the collage keeps its own`, error)
      return false
    }
  }

  materialOf({ style }: Collage): PaintMaterial {
    const known = style.frameStyle ? this.#styles.get(style.frameStyle) : undefined
    return {
      frameStyle: known?.style ?? null,
      texture: known?.texture ?? null,
      background: (style.backgroundImagePath && this.#backgrounds.get(style.backgroundImagePath)) || null,
      focus: this.focus,
    }
  }

  close(): void {
    for (const picture of this.#opened.values()) picture?.close()
    for (const { texture } of this.#styles.values()) texture?.close()
    for (const picture of this.#backgrounds.values()) picture.close()
  }
}
