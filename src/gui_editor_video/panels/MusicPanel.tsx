/*
 * Lists music as tiles and puts a tapped piece under the film as a preview that starts to play
 * before its file has loaded. A choice goes to the preview first, then to the selection and the
 * player, and only then waits for the file. Several loads can overlap, so whatever runs after the
 * wait first checks that its own choice is still current.
 */
import { useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemName } from '@/content/itemTitle'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import panels from '@/editing/panels/panels.module.css'
import { filmEnd } from '@/engine/film/times'
import { addSound } from '@/gui_editor_video/film/edits/sound'
import { musicFolder } from '@/gui_editor_video/items/catalogueFiles'
import { SoundTile } from '@/gui_editor_video/panels/SoundTile'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useListening } from '@/gui_editor_video/sound/useListening'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { useValue } from '@/platform/notifier'

const list = 'packages/gui_editor_video/assets/music/config.json'
/**
 * The sound is the first attachment of an entry; the entry's own file is the picture on its tile.
 */
const fileOf = ({ metadata }: MediaItem): string => musicFolder + metadata.attachments?.[0]

/** Music that plays under the film at a tap, before it is taken. */
export function Panel() {
  const session = useFilmSession()
  const { begin, play, stop } = useListening()
  const { tool } = useValue(session.state)
  const content = useLoaded(() => loadContentSections(list), [])
  const [chosen, setChosen] = useState<MediaItem | null>(null)
  const [coming, setComing] = useState<MediaItem | null>(null)

  const choose = async (item: MediaItem | null) => {
    setChosen(item)
    if (!item) {
      session.preview(null)
      return stop()
    }
    const durationSec = item.metadata.defaultDurationSec ?? 60
    const sound = { path: fileOf(item), label: itemName(item), durationSec, isEndless: true }
    session.preview((film) => addSound(film, sound, begin))
    // Read right after the preview, this very object later tells whether anything was chosen or
    // changed since. The new sound is taken from the end of its list.
    const film = session.shown.value
    const added = film.audioClips.at(-1)!
    session.selected.value = added.clipId
    play(added.startSec, filmEnd(film))
    setComing(item)
    try {
      // The film waits for its music, which is a megabyte large.
      await platform().files.blob(sound.path)
    } catch (error) {
      logWarning(`${sound.path} cannot be loaded`, error)
      // Compared by film and not by item: two taps on one piece make two films, and only the
      // failure of the latest may take the preview back.
      if (session.shown.value === film) {
        session.preview(null)
        stop()
      }
      void showMessageBar(mediaFailureText(error))
    } finally {
      // If A finishes while B is still loading, the ring of B stays.
      setComing((now) => (now === item ? null : now))
    }
  }
  if (!content) return <ProgressRing size={32} className={panels.waiting} />
  return (
    <ConfigItemStrip
      sections={content.sections}
      selected={tool?.previews ? chosen : null}
      onSelect={(item) => void choose(item)}
      picture={(item) => <SoundTile item={item} isComing={item === coming} />}
    />
  )
}
