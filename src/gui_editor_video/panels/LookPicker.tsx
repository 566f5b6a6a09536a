/*
 * Shows looks as tiles over pictures of the clip and previews the tapped one in the film. Whether
 * a tap adds a look or exchanges one is settled when the picker opens. After each preview the look
 * is selected and checked, and an effect also plays for a moment.
 */
import { useState } from 'react'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import styles from '@/editing/panels/panels.module.css'
import { endOf } from '@/engine/film/times'
import { addLook } from '@/gui_editor_video/film/edits/looks'
import { replaceLook } from '@/gui_editor_video/film/edits/replace'
import { newItemIn } from '@/gui_editor_video/film/timeline'
import { checkChosen, itemWithPath, useLookSections } from '@/gui_editor_video/panels/catalogues'
import { useClipPictures } from '@/gui_editor_video/panels/clipPictures'
import { MovingTile } from '@/gui_editor_video/panels/MovingTile'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'

interface LookPickerProps {
  list: 'effectClips' | 'filterClips'
  configs: readonly string[]
}

/** So much of a new effect shows by itself. */
const shownSeconds = 3

/** Looks to lay over the film. One that was chosen on the timeline becomes another. */
export function LookPicker({ list, configs }: LookPickerProps) {
  const session = useFilmSession()
  const sections = useLookSections(...configs)
  const pictures = useClipPictures()
  const selected = useSelectedItem()
  // Kept from the opening on, because choose selects what it adds. Read anew, the second tap would
  // take that fresh look for one to replace. A selected item from another list doesn't count.
  const [replaced] = useState(() => (session.selectedItem?.list === list ? session.selectedItem.item.clipId : null))

  const choose = (item: MediaItem | null) => {
    if (session.player.state.value === 'playing') session.player.pause()
    // Choosing nothing takes the preview back instead of adding an empty look.
    if (!item) session.preview(null)
    else if (replaced) session.preview((film) => replaceLook(film, replaced, item.filePath, itemName(item)))
    else {
      const seconds = session.playhead.value
      const look = { label: itemName(item), effectFilePath: item.filePath }
      session.preview((film) => addLook(film, list, look, seconds))
    }
    // Must follow the preview, since the new item is found by comparing the shown film with the
    // kept one. The line after it relies on this selection in turn.
    session.selected.value = replaced ?? newItemIn(session.shown.value, session.kept)
    const found = session.selectedItem?.item
    // The check runs beside the preview. If it calls back, the look is taken out by the same way
    // as choosing nothing.
    if (item) void checkChosen(session, item, () => choose(null))
    // An effect from second 2 to 4 plays from 2 to 4, as the end comes before 2 + 3 = 5. Filters
    // aren't played.
    if (item && found && list === 'effectClips')
      session.glimpse(found.startSec, Math.min(endOf(found), found.startSec + shownSeconds))
  }
  if (!sections) return <ProgressRing size={32} className={styles.waiting} />
  return (
    <ConfigItemStrip
      sections={sections}
      selected={itemWithPath(sections, selected?.effectFilePath)}
      onSelect={choose}
      picture={(item) =>
        pictures && <MovingTile kind={list === 'effectClips' ? 'effect' : 'filter'} item={item} pictures={pictures} />
      }
    />
  )
}
