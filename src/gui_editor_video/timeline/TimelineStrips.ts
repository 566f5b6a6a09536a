import { platform } from '@/app/environment'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { fileSecond } from '@/engine/film/times'
import { CutOutPictures } from '@/gui_editor_video/cutOut/cutOutPictures'
import { HiddenPictures } from '@/gui_editor_video/faces/hiddenPictures'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import { pictureSlots, pictureStep, pictureWidth } from '@/gui_editor_video/timeline/pictureSlots'
import type { Place } from '@/gui_editor_video/timeline/places'
import { drawCovering } from '@/gui_widgets/video/drawCovering'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { smallPicture } from '@/media/views/thumbnails'
import type { Stop } from '@/platform/notifier'

/** Sharp on a phone's screen. */
const pictureSide = 150
/** So many zooms further out are looked through for a picture that can stand in for one on its way. */
const mostZooms = 7

interface StripBox {
  readonly top: number
  readonly height: number
  readonly from: number
  readonly to: number
}

function coarser(path: string, seconds: number, step: number): ImageBitmap | null {
  for (let zooms = 1; zooms <= mostZooms; zooms++) {
    const wide = step * 2 ** zooms
    const image = thumbnailPlayer().nearest(path, Math.floor(seconds / wide) * wide)
    if (image) return image
  }
  return null
}

/** The pictures in the tiles of clips. What is in sight is asked for while it is drawn. */
export class TimelineStrips {
  /** Small copies of the pictures that are clips; null while one is opened, or cannot be. */
  readonly #pictures = new Map<string, ImageBitmap | null>()
  /** The seconds that are needed of each film now. */
  #wanted = new Map<string, number[]>()
  /** The seconds that were asked for and did not come. */
  readonly #requests = new Map<string, { seconds: Set<number>; stop: Stop }>()
  readonly #hidden: HiddenPictures
  readonly #cutOut: CutOutPictures
  readonly #stopListening: Stop

  constructor(
    readonly film: { readonly procFolder: string },
    readonly changed: () => void,
  ) {
    this.#hidden = new HiddenPictures(film, changed)
    this.#cutOut = new CutOutPictures(film, {
      frame: (path, second) => this.#frame(path, second),
      picture: (path) => this.picture(path),
    })
    this.#stopListening = platform().files.changes.listen((changes) => {
      // What could not be read before is worth another try.
      for (const { path } of changes) if (this.#requests.delete(path)) changed()
    })
  }

  /** Draws what of a tile lies between two places, `top` and `height` pixels down. */
  draw(canvas: CanvasRenderingContext2D, item: TimelineItem, place: Place, box: StripBox): void {
    const path = filmFilePath(this.film.procFolder, mediumOf({ ...item, activeVersion: item.thumbnailVersion }))
    if (isPicture(item)) this.#drawPicture(canvas, path, item, place, box)
    else this.#drawFilm(canvas, path, item, place, box)
  }

  #drawPicture(canvas: CanvasRenderingContext2D, path: string, item: TimelineItem, place: Place, box: StripBox): void {
    const { left, width } = place
    const picture = this.picture(path)
    if (!picture) return
    const hidden = this.#hidden.of(item, picture, 0)
    const first = left + Math.max(0, Math.floor((box.from - left) / pictureWidth)) * pictureWidth
    for (let at = first; at < Math.min(box.to, left + width); at += pictureWidth) {
      const second = fileSecond(item, ((at - left) / width) * item.durationSec)
      drawCovering(canvas, this.#cutOut.of(item, hidden, second), [at, box.top, pictureWidth, box.height])
    }
  }

  #drawFilm(canvas: CanvasRenderingContext2D, path: string, item: TimelineItem, place: Place, box: StripBox): void {
    const step = pictureStep(item, place)
    let shown: ImageBitmap | null = null
    for (const { seconds, left, width } of pictureSlots(item, place, box.from, box.to)) {
      // Until it comes, the picture beside it is nearer to the truth than none.
      shown = this.#frame(path, seconds) ?? coarser(path, seconds, step) ?? shown
      if (!shown) continue
      const second = thumbnailPlayer().secondOf(shown)
      const image = this.#cutOut.of(item, this.#hidden.of(item, shown, second), second)
      drawCovering(canvas, image, [left, box.top, width, box.height])
    }
  }

  /** A frame of a film, once it is there. */
  #frame(path: string, seconds: number): ImageBitmap | null {
    const missing = this.#wanted.get(path) ?? []
    this.#wanted.set(path, missing)
    const frame = thumbnailPlayer().nearest(path, seconds)
    if (!frame) missing.push(seconds)
    return frame
  }

  /** A small copy of a picture, once it is there. */
  picture(path: string): ImageBitmap | null {
    const known = this.#pictures.get(path)
    if (known !== undefined) return known
    this.#pictures.set(path, null)
    void smallPicture(path, pictureSide).then(
      (image) => {
        this.#pictures.set(path, image)
        this.changed()
      },
      () => {},
    )
    return null
  }

  /** After a drawing: asks for what was missing, and for nothing else any more, unless something more urgent is decoded. */
  ask(isFree: boolean): void {
    const wanted = this.#wanted
    this.#wanted = new Map()
    if (!isFree) return
    for (const [path, { stop }] of this.#requests)
      if (!wanted.has(path)) {
        stop()
        this.#requests.delete(path)
      }
    for (const [path, seconds] of wanted) {
      const asked = this.#requests.get(path)?.seconds
      if (seconds.every((one) => asked?.has(one))) continue
      const missing = new Set(seconds)
      const take = (second: number) => {
        // Whoever looks away for long has to ask for it again.
        missing.delete(second)
        this.changed()
      }
      const stop = thumbnailPlayer().request(`timeline ${path}`, path, seconds, take, true)
      this.#requests.set(path, { seconds: missing, stop })
    }
  }

  close(): void {
    this.#stopListening()
    this.#hidden.close()
    for (const { stop } of this.#requests.values()) stop()
    for (const image of this.#pictures.values()) image?.close()
  }
}
