import { useState } from 'react'
import { StickerPicker } from '@/editing/stickers/StickerPicker'
import type { Sticker } from '@/editing/stickers/stickers'
import { endOf, isAt } from '@/engine/film/times'
import { addSticker, replaceSticker } from '@/gui_editor_video/film/edits/onTop'
import { newItemIn } from '@/gui_editor_video/film/timeline'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'

/** So much of the film shows how it moves. */
const shownSeconds = 3

/** A sticker for the film, or another one in the place of the chosen one. */
export function Panel() {
  const session = useFilmSession()
  const shown = useSelectedItem()
  const [{ replaced, seconds }] = useState(() => ({
    replaced: session.state.value.tool?.kind === 'editSticker' ? session.selected.value : null,
    seconds: session.playhead.value,
  }))
  const pick = (sticker: Sticker) => {
    if (replaced) session.preview((film) => replaceSticker(film, replaced, sticker))
    else session.preview((film) => addSticker(film, sticker, seconds))
    session.selected.value = replaced ?? newItemIn(session.shown.value, session.kept)
    const item = session.selectedItem?.item
    if (!item) return
    // At the film's end it begins earlier.
    if (!isAt(item, session.playhead.value)) session.seek(item.startSec)
    const from = session.playhead.value
    session.glimpse(from, Math.min(endOf(item), from + shownSeconds))
  }
  return <StickerPicker chosen={shown?.stickerAssetPath ?? null} onPick={pick} />
}
