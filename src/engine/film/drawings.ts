import type { Drawing } from '@/engine/film/drawing'
import { openPicture } from '@/engine/film/pictures/pictureDrawing'
import type { Drawn } from '@/engine/film/scene'
import { openText } from '@/engine/film/texts/textDrawing'
import type { Passes } from '@/engine/gpu/passes'

/** Who draws which kind. What nobody draws is left out. */
const drawers: { readonly [K in Drawn['kind']]?: (passes: Passes) => Drawing<Extract<Drawn, { kind: K }>> } = {
  picture: openPicture,
  sticker: openPicture,
  text: openText,
}

export const openDrawing = (kind: Drawn['kind'], passes: Passes): Drawing | null =>
  (drawers[kind]?.(passes) as Drawing | undefined) ?? null
