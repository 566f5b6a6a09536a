import type { ParamKey } from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import { setValues } from '@/gui_editor_video/film/edits/values'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useEdits } from '@/gui_editor_video/session/useEdits'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'

export type Numbers<K extends ParamKey> = { readonly [key in K]: number }

/** Whole numbers of the chosen item as they are under the playhead, and what changes them while the tool is open. */
export function useItemValues<K extends ParamKey>(
  keys: readonly K[],
): [values: Numbers<K>, change: (values: Partial<Numbers<K>>) => void] {
  const session = useFilmSession()
  const show = useEdits()
  const read = ({ selectedItem, playhead }: FilmSession): Numbers<K> => {
    const at = (key: K) =>
      selectedItem ? valueAt(selectedItem.item, key, playhead.value - selectedItem.item.startSec) : 0
    return Object.fromEntries(keys.map((key) => [key, Math.round(at(key))])) as Numbers<K>
  }
  const values = useOf((now) => JSON.stringify(read(now)))

  const change = (next: Partial<Numbers<K>>) => {
    const id = session.selected.value
    if (!id) return
    const before = read(session)
    const seconds = session.settle()
    // Between two keyframes a value that nobody touches is no whole number.
    for (const [key, value] of Object.entries(next))
      if (value !== before[key as K])
        show(`${key} ${seconds}`, (film) => setValues(film, id, { [key]: value }, seconds))
  }
  return [JSON.parse(values) as Numbers<K>, change]
}
