import type { Picture } from '@/engine/film/picture'
import { openPicture } from '@/engine/film/pictures/pictureDrawing'
import type { Drawn } from '@/engine/film/scene'
import type { Passes } from '@/engine/gpu/passes'
import type { Size } from '@/engine/media/frameSize'

/** One thing that is no film, drawn anew as often as it changes. */
export interface Drawing<D extends Drawn = Drawn> {
  /** Its picture, about as many pixels large as it shows; good until the next one. */
  at(thing: D, size: Size): Promise<Picture>
  close(): void
}

/** Who draws which kind. What nobody draws is left out. */
const drawers: { readonly [K in Drawn['kind']]?: (passes: Passes) => Drawing<Extract<Drawn, { kind: K }>> } = {
  picture: openPicture,
  sticker: openPicture,
}

export const openDrawing = (kind: Drawn['kind'], passes: Passes): Drawing | null =>
  (drawers[kind]?.(passes) as Drawing | undefined) ?? null
