import { platform } from '@/app/environment'
import type { Cover } from '@/engine/film/faces/cover'
import { hidingAt } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { TimelineItem } from '@/engine/film/film'
import { hiddenIn } from '@/engine/film/filmScene'
import type { HiddenFaces } from '@/engine/film/scene'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { Stop } from '@/platform/notifier'

/** A face keeps so few pixels a side, and a whole picture in which somebody is hidden somewhere: nobody is known by them. */
const [facePixels, wholePixels] = [4, 6]
/** A small picture can show a moment beside the one that it stands for. */
const room = 1.15
/** From here on to its edge a cover fades. */
const softFrom = 0.87

type Hiding = readonly Cover[] | 'all'

/** The same picture with its hidden faces out of sight. */
export async function withFacesHidden(
  item: TimelineItem,
  folder: string,
  image: ImageBitmap,
  second: number,
): Promise<ImageBitmap> {
  const hidden = hiddenIn(item, folder)
  if (!hidden) return image
  return painted(image, hidingAt(hidden, await facesIn(hidden.known), isPicture(item) ? 0 : second))
}

interface Painted {
  readonly config: TimelineItem['faceBlurConfig']
  readonly faces: FilmFaces | null
  readonly image: ImageBitmap
}

/** The same for pictures that are drawn again and again, and cannot wait. */
export class HiddenPictures {
  /** Who shows in a film, by the file that tells it; null until it is there. */
  readonly #known = new Map<string, FilmFaces | null>()
  readonly #painted = new WeakMap<ImageBitmap, Painted>()
  readonly #stopListening: Stop

  constructor(
    readonly film: { readonly procFolder: string },
    readonly changed: () => void,
  ) {
    this.#stopListening = platform().files.changes.listen((changes) => {
      for (const { path } of changes) if (this.#known.has(path)) void this.#read(path)
    })
  }

  of(item: TimelineItem, image: ImageBitmap, second: number): ImageBitmap {
    const hidden = hiddenIn(item, this.film.procFolder)
    if (!hidden) return image
    const faces = this.#facesOf(hidden)
    const before = this.#painted.get(image)
    if (before?.config === item.faceBlurConfig && before?.faces === faces) return before.image
    const next = painted(image, hidingAt(hidden, faces, second))
    this.#painted.set(image, { config: item.faceBlurConfig, faces, image: next })
    return next
  }

  close(): void {
    this.#stopListening()
  }

  #facesOf({ known }: HiddenFaces): FilmFaces | null {
    if (!this.#known.has(known)) {
      this.#known.set(known, null)
      void this.#read(known)
    }
    return this.#known.get(known)!
  }

  async #read(path: string): Promise<void> {
    this.#known.set(path, await facesIn(path))
    this.changed()
  }
}

async function facesIn(path: string): Promise<FilmFaces | null> {
  const { files } = platform()
  if (!files.has(path)) return null
  try {
    return JSON.parse(new TextDecoder().decode(await files.read(path)))
  } catch {
    return null
  }
}

function painted(image: ImageBitmap, hiding: Hiding): ImageBitmap {
  if (!hiding.length) return image
  const { width, height } = image
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.drawImage(image, 0, 0)
  if (hiding === 'all') context.drawImage(coarse(image, [0, 0, width, height], wholePixels), 0, 0, width, height)
  else for (const cover of hiding) hide(context, image, cover)
  return canvas.transferToImageBitmap()
}

function hide(context: OffscreenCanvasRenderingContext2D, image: ImageBitmap, cover: Cover): void {
  const { width, height } = image
  const [x, y] = [cover.x * width, cover.y * height]
  const [across, down] = [cover.across * width * room, cover.down * width * room]
  const reach = Math.max(across, down)
  const [left, top] = [Math.max(0, Math.floor(x - reach)), Math.max(0, Math.floor(y - reach))]
  const [wide, high] = [Math.min(width, Math.ceil(x + reach)) - left, Math.min(height, Math.ceil(y + reach)) - top]
  if (wide < 1 || high < 1) return
  const layer = new OffscreenCanvas(wide, high)
  const shape = layer.getContext('2d')!
  shape.drawImage(coarse(image, [left, top, wide, high], facePixels), 0, 0, wide, high)
  shape.globalCompositeOperation = 'destination-in'
  shape.translate(x - left, y - top)
  shape.rotate(cover.angle)
  shape.scale(across, down)
  const edge = shape.createRadialGradient(0, 0, softFrom, 0, 0, 1)
  edge.addColorStop(0, '#000')
  edge.addColorStop(1, 'transparent')
  shape.fillStyle = edge
  shape.fillRect(-reach, -reach, 2 * reach, 2 * reach)
  context.drawImage(layer, left, top)
}

/** A part of a picture with hardly any pixels. */
function coarse(image: ImageBitmap, part: readonly [number, number, number, number], pixels: number): OffscreenCanvas {
  const few = new OffscreenCanvas(pixels, pixels)
  const context = few.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, ...part, 0, 0, pixels, pixels)
  return few
}
