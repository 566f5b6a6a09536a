import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import { type Looks, needsPeople } from '@/engine/looks/looks'
import { ValueNotifier } from '@/platform/notifier'

/** Draws looks right on the canvas, at every frame. Where the device cannot, nothing is drawn so. */
export class LiveDrawing {
  /** Null while no tool draws. */
  readonly photo = new ValueNotifier<LivePhoto | null>(null)
  #calls = 0
  /** The photo that has been told where people stand. */
  #knowsPeople: LivePhoto | null = null

  constructor(readonly findPeople: () => Promise<Blob>) {}

  /** `looks` are asked for when the photo is there: a person has tried others meanwhile. */
  async begin(photo: Promise<ImageBitmap>, looks: () => Looks): Promise<void> {
    const asked = ++this.#calls
    const live = await engine()
      .openLivePhoto(await photo)
      .catch((error) => logWarning('No live previews', error))
    // The person has gone on meanwhile.
    if (!live || asked !== this.#calls) return live?.close()
    this.#draw(live, looks())
    this.end()
    this.photo.value = live
  }

  show(looks: Looks): void {
    if (this.photo.value) this.#draw(this.photo.value, looks)
  }

  end(): void {
    this.#calls++
    this.photo.value?.close()
    this.photo.value = null
  }

  #draw(live: LivePhoto, looks: Looks): void {
    live.show(looks)
    if (!needsPeople(looks) || this.#knowsPeople === live) return
    this.#knowsPeople = live
    this.findPeople().then(
      (mask) => live.setPeople(mask),
      (error) => logWarning('People could not be found', error),
    )
  }
}
