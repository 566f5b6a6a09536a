import type { TimelineItem } from '@/engine/film/film'
import { cutOutAt } from '@/engine/film/filmScene'
import { type CutOut, screenEnds } from '@/engine/film/scene'
import { withFacesHidden } from '@/gui_editor_video/faces/hiddenPictures'
import { frameOf } from '@/gui_editor_video/items/itemFrame'
import { drawCovering } from '@/gui_widgets/video/drawCovering'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { smallPicture } from '@/media/views/thumbnails'
import { clamp } from '@/platform/numbers'

/** A background out of focus has so few pixels a side. */
const softPixels = 14

/** The pictures that a cut-out needs beside its own. */
interface CutParts {
  readonly matte?: ImageBitmap | null
  readonly behind?: ImageBitmap | null
}

/** An item at a second of its file as it plays; `side` is the shorter one. Null for what cannot be read. */
export async function playedFrame(
  item: TimelineItem,
  folder: string,
  second: number,
  side: number,
): Promise<ImageBitmap | null> {
  const image = await frameOf(item, folder, second, side)
  return image && asPlayed(item, folder, image, second)
}

/** A picture that was taken of an item as it plays: without the faces that are hidden, and what was cut away. */
export async function asPlayed(
  item: TimelineItem,
  folder: string,
  taken: ImageBitmap,
  second: number,
): Promise<ImageBitmap> {
  const image = await withFacesHidden(item, folder, taken, second)
  const cut = cutOutAt(item, second, folder)
  if (!cut) return image
  const side = Math.min(image.width, image.height)
  const { mattePath } = cut
  const [matte, behind] = await Promise.all([
    mattePath && (isFilm(mattePath) ? thumbnailPlayer().frame(mattePath, second, side) : smallPicture(mattePath, side)),
    pathBehind(cut) && smallPicture(pathBehind(cut)!, side),
  ])
  return withoutCut(item, image, cut, { matte: matte || null, behind: behind || null })
}

/** The mattes of clips move as they do; a photo has one picture. */
const isFilm = (mattePath: string): boolean => mattePath.endsWith('.mp4')

const pathBehind = ({ behind }: CutOut): string | null =>
  typeof behind === 'object' && behind && 'path' in behind ? behind.path : null

/** The same for pictures that are drawn again and again, and cannot wait. */
export class CutOutPictures {
  readonly #painted = new WeakMap<ImageBitmap, CutParts & { cut: string; image: ImageBitmap }>()

  constructor(
    readonly film: { readonly procFolder: string },
    /** Pictures that are at hand; what is not will be asked for. */
    readonly sources: {
      frame(path: string, second: number): ImageBitmap | null
      picture(path: string): ImageBitmap | null
    },
  ) {}

  of(item: TimelineItem, image: ImageBitmap, second: number): ImageBitmap {
    const cut = cutOutAt(item, second, this.film.procFolder)
    if (!cut) return image
    const { sources } = this
    const path = pathBehind(cut)
    const behind = path && sources.picture(path)
    const { mattePath } = cut
    const matte = mattePath && (isFilm(mattePath) ? sources.frame(mattePath, second) : sources.picture(mattePath))
    const parts = { matte: matte || null, behind: behind || null }
    const key = JSON.stringify([cut, item.mediaOverlayPath === undefined])
    const before = this.#painted.get(image)
    if (before?.cut === key && before.matte === parts.matte && before.behind === parts.behind) return before.image
    const next = withoutCut(item, image, cut, parts)
    this.#painted.set(image, { ...parts, cut: key, image: next })
    return next
  }
}

/** Until its matte is there, a picture stays whole. */
function withoutCut(
  item: TimelineItem,
  image: ImageBitmap,
  { mattePath, green, behind }: CutOut,
  parts: CutParts,
): ImageBitmap {
  if (mattePath && !parts.matte) return image
  const { width, height } = image
  const left = drawn(image, width, height)
  const pixels = left.getImageData(0, 0, width, height)
  if (parts.matte) keepWhite(pixels.data, drawn(parts.matte, width, height).getImageData(0, 0, width, height).data)
  else if (green !== undefined) takeOut(pixels.data, green)
  left.putImageData(pixels, 0, 0)

  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  // Clips lie on black, and what lies on them on whatever they show.
  if (item.mediaOverlayPath === undefined) fill(context, '#000')
  if (parts.behind) drawCovering(context, parts.behind, [0, 0, width, height])
  else if (behind === 'blurred') {
    context.imageSmoothingQuality = 'high'
    context.drawImage(drawn(image, softPixels, softPixels).canvas, 0, 0, width, height)
  } else if (behind && typeof behind === 'object' && 'color' in behind)
    fill(context, `#${behind.color.toString(16).padStart(6, '0')}`)
  context.drawImage(left.canvas, 0, 0)
  return canvas.transferToImageBitmap()
}

function drawn(image: ImageBitmap, width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, width, height)
  return context
}

function fill(context: OffscreenCanvasRenderingContext2D, color: string): void {
  context.fillStyle = color
  context.fillRect(0, 0, context.canvas.width, context.canvas.height)
}

function keepWhite(data: Uint8ClampedArray, matte: Uint8ClampedArray): void {
  for (let at = 0; at < data.length; at += 4) data[at + 3] = (data[at + 3]! * matte[at]!) / 255
}

/** Takes the colour of a screen out, and what of it shines on edges. */
function takeOut(data: Uint8ClampedArray, screen: number): void {
  const key = [screen >> 16, (screen >> 8) & 255, screen & 255] as const
  // A screen may be blue as well.
  const [main, other] = key[2] > key[1] ? ([2, 1] as const) : ([1, 2] as const)
  const strength = Math.max(1, key[main] - Math.max(key[0], key[other]))
  for (let at = 0; at < data.length; at += 4) {
    const own = data[at + main]! - Math.max(data[at]!, data[at + other]!)
    const alpha = 1 - clamp((own / strength - screenEnds.from) / screenEnds.over)
    for (const channel of [0, 1, 2] as const)
      data[at + channel] = (data[at + channel]! - (1 - alpha) * key[channel]) / Math.max(alpha, 0.01)
    data[at + main] = Math.min(data[at + main]!, Math.max(data[at]!, data[at + other]!))
    data[at + 3] = data[at + 3]! * alpha
  }
}
