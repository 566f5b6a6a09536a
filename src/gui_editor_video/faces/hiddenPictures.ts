import { platform } from '@/app/environment'
import type { Cover } from '@/engine/film/faces/cover'
import { hidingAt, knownCovers, type StoredCovers } from '@/engine/film/faces/covers'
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
type Covers = readonly (StoredCovers | null)[]

/** The same picture with its hidden faces out of sight. */
export async function withFacesHidden(
  item: TimelineItem,
  folder: string,
  image: ImageBitmap,
  second: number,
): Promise<ImageBitmap> {
  const hidden = hiddenIn(item, folder)
  if (!hidden) return image
  const covers = await Promise.all(hidden.faces.map((one) => knownCovers(one, hidden.known, jsonIn)))
  return painted(image, hidingAt(hidden, covers, isPicture(item) ? 0 : second))
}

/** The same for pictures that are drawn again and again, and cannot wait. */
export class HiddenPictures {
  /** By the file of each face. */
  readonly #known = new Map<string, Known>()
  readonly #painted = new WeakMap<ImageBitmap, { hidden: HiddenFaces; covers: Covers; image: ImageBitmap }>()
  readonly #stopListening: Stop

  constructor(
    readonly film: { readonly procFolder: string },
    readonly changed: () => void,
  ) {
    this.#stopListening = platform().files.changes.listen((changes) => {
      const paths = new Set(changes.map(({ path }) => path))
      for (const one of this.#known.values()) if (paths.has(one.face.path) || paths.has(one.all)) void this.#read(one)
    })
  }

  of(item: TimelineItem, image: ImageBitmap, second: number): ImageBitmap {
    const hidden = hiddenIn(item, this.film.procFolder)
    if (!hidden) return image
    const covers = hidden.faces.map((face) => this.#coversOf(face, hidden.known))
    const before = this.#painted.get(image)
    const isSame =
      before?.hidden.from === hidden.from &&
      before.hidden.to === hidden.to &&
      before.covers.length === covers.length &&
      before.covers.every((one, at) => one === covers[at] && before.hidden.faces[at]!.path === hidden.faces[at]!.path)
    if (isSame) return before.image
    const next = painted(image, hidingAt(hidden, covers, second))
    this.#painted.set(image, { hidden, covers, image: next })
    return next
  }

  close(): void {
    this.#stopListening()
  }

  #coversOf(face: HiddenFace, all: string): StoredCovers | null {
    const known = this.#known.get(face.path)
    if (known) return known.covers
    const next: Known = { face, all, covers: null }
    this.#known.set(face.path, next)
    void this.#read(next)
    return null
  }

  async #read(known: Known): Promise<void> {
    known.covers = await knownCovers(known.face, known.all, jsonIn)
    this.changed()
  }
}

type HiddenFace = HiddenFaces['faces'][number]
interface Known {
  readonly face: HiddenFace
  /** The file of all faces. */
  readonly all: string
  /** Null until something is known. */
  covers: StoredCovers | null
}

async function jsonIn<T>(path: string): Promise<T | null> {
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
