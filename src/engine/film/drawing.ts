import type { Picture } from '@/engine/film/picture'
import type { Drawn } from '@/engine/film/scene'
import type { Size } from '@/engine/media/frameSize'

/** One thing that is no film, drawn anew as often as it changes. */
export interface Drawing<D extends Drawn = Drawn> {
  /** Its picture for a place of so many pixels; good until the next one. */
  at(thing: D, size: Size): Promise<Picture>
  close(): void
}
