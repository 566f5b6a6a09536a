import { engine, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { Markable } from '@/editing/marking/markable'
import type { Mark } from '@/editing/marking/marks'
import type { MeantThing } from '@/engine/vision/trained/things'
import type { Point } from '@/gui_widgets/images/panZoom'
import { ValueNotifier } from '@/platform/notifier'

/**
 * Finds the thing under a finger. Looking at a picture takes the device seconds, so that begins as soon as the photo is
 * open; afterwards every touch is quick.
 */
class TouchedThings {
  /** How far it is with the picture that was asked for last. */
  readonly state = new ValueNotifier<'looking' | 'ready' | 'failed'>('looking')
  #picture: object | null = null
  #looking: Promise<void> = Promise.resolve()

  /** Looks at a picture, unless that has been done. */
  study({ looked, taken, shown: { value: shown } }: Markable): Promise<void> {
    if (!shown || looked === this.#picture) return this.#looking
    this.#picture = looked
    this.state.value = 'looking'
    this.#looking = this.#look(looked, taken ?? shown.image)
    return this.#looking
  }

  async #look(picture: object, image: ImageBitmap): Promise<void> {
    try {
      await engine().vision.things.study(image)
      if (this.#picture === picture) this.state.value = 'ready'
    } catch (error) {
      logWarning('Things cannot be marked by a touch', error)
      if (this.#picture !== picture) return
      this.#picture = null
      this.state.value = 'failed'
    }
  }

  /**
   * The whole people and things that rough marks mean; `alone` leaves out what was painted around them. Exact marks stay as
   * they are, and so does what nothing can be found in.
   */
  async meant(picture: Markable, marks: Blob, { exact = false, alone = false }): Promise<MeantThing> {
    await this.study(picture)
    const { things } = engine().vision
    if (this.state.value !== 'ready') return { mask: marks }
    if (!exact && !alone) return things.meant(marks)
    const mask = exact ? marks : await things.outlined(marks)
    return { mask, staying: await things.staying(mask) }
  }

  /** A mark over the thing at a place; on a thing that is marked already over the part of it. */
  async markAt(picture: Markable, at: Point, marks: readonly Mark[]): Promise<Mark | null> {
    await this.study(picture)
    if (this.state.value !== 'ready') return null
    const instead = marks.findLast(({ thing }) => thing && covers(thing.mask, at))
    const { things } = engine().vision
    // A part of the smallest part is none: then the whole thing is meant again.
    const thing = (instead && (await things.at(at, instead.thing!.share))) ?? (await things.at(at))
    return thing && { tool: 'touch', points: [at], width: 0, thing, instead }
  }
}

export const touchedThings = service(() => new TouchedThings())

function covers(mask: ImageBitmap, { x, y }: Point): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(mask, -Math.floor(x * mask.width), -Math.floor(y * mask.height))
  return context.getImageData(0, 0, 1, 1).data[3]! > 127
}
