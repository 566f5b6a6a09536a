import { useState } from 'react'
import type { ParamKey } from '@/engine/film/film'
import { addLook } from '@/gui_editor_video/film/edits/looks'
import { setValues } from '@/gui_editor_video/film/edits/values'
import { newItemIn } from '@/gui_editor_video/film/timeline'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { type Numbers, useItemValues } from '@/gui_editor_video/session/useItemValues'

/** Values that tune the picture: those of the chosen adjustment, else of a new one with this name. */
export function useAdjustment<K extends ParamKey>(
  keys: readonly K[],
  label: string,
): ReturnType<typeof useItemValues<K>> {
  const session = useFilmSession()
  const [isNew] = useState(() => !session.selectedItem?.item.tuneValues)
  const [values, change] = useItemValues(keys)
  if (!isNew) return [values, change]

  const changeNew = (next: Partial<Numbers<K>>) => {
    const all = { ...values, ...next }
    // It stays on the clip that it has come to, wherever the playhead goes.
    const seconds = session.selectedItem?.item.startSec ?? session.playhead.value
    const isPlain = Object.values(all).every((value) => value === 0)
    session.preview((film) => {
      const added = isPlain ? film : addLook(film, 'filterClips', { label, tuneValues: {} }, seconds)
      const id = newItemIn(added, film)
      return id ? setValues(added, id, all, seconds) : film
    })
    session.selected.value = newItemIn(session.shown.value, session.kept)
  }
  return [values, changeNew]
}
