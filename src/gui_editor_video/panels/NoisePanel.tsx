/*
 * Removes noise from the selected item and then lets the result be switched off and on for
 * comparison. The finished edit stays in state, so comparing only previews it again and computes
 * nothing anew. Until there is such an edit, the button that starts the work is all that shows.
 */
import { useState } from 'react'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import panels from '@/editing/panels/panels.module.css'
import { endOf } from '@/engine/film/times'
import styles from '@/gui_editor_video/panels/sound.module.css'
import type { FilmEdit } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { removeNoise } from '@/gui_editor_video/sound/removeNoise'
import { useListening } from '@/gui_editor_video/sound/useListening'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Takes away hiss and hum, and compares before and after. */
export function Panel() {
  const texts = useTexts('video')
  const session = useFilmSession()
  const { play } = useListening()
  const { tool } = useValue(session.state)
  const [clean, setClean] = useState<FilmEdit | null>(null)

  const apply = async () => {
    const found = session.selectedItem
    const edit = found && (await removeNoise(session, found))
    // The tool may have been closed or changed during the wait. The state is read afresh, as the
    // value from rendering would be out of date here.
    if (!edit || session.state.value.tool?.kind !== 'deNoise') return
    // An edit is itself a function, and React would call it as an updater if it were passed bare.
    setClean(() => edit)
    session.preview(edit)
    play(found.item.startSec, endOf(found.item))
  }
  const compare = (edit: FilmEdit | null) => {
    session.preview(edit)
    const { item } = session.selectedItem!
    // If the film is playing already, it plays on from where it is, so the switch is heard without
    // a jump.
    if (session.player.state.value !== 'playing') play(item.startSec, endOf(item))
  }
  if (!clean) return <ApplyButtonBar label={texts.removeNoise} onApply={() => void apply()} />
  return (
    <div className={panels.panel}>
      <Choices role="tablist" className={styles.compare} aria-label={texts.removeNoise}>
        <Chip role="tab" selected={!tool?.previews} onClick={() => compare(null)}>
          {texts.before}
        </Chip>
        <Chip role="tab" selected={tool?.previews} onClick={() => compare(clean)}>
          {texts.after}
        </Chip>
      </Choices>
    </div>
  )
}
