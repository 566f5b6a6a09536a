/*
 * Gives the selected item a voice effect and lets it be heard. A tap plays the item at once, has
 * the file of the effect made, then puts the effect into the film and plays again. Since the
 * making takes time, refs hold the newest choice, and a call that has waited compares it with its
 * own before it changes anything. Closing the panel lets the work go on and hands its result to
 * session.bring, while a drop aborts it.
 */
import { useEffect, useRef, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import panels from '@/editing/panels/panels.module.css'
import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import { endOf } from '@/engine/film/times'
import { setVoiceEffect } from '@/gui_editor_video/film/edits/sound'
import { SoundTile } from '@/gui_editor_video/panels/SoundTile'
import type { FilmEdit } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { makeEffectFile } from '@/gui_editor_video/sound/effectFiles'
import { useListening } from '@/gui_editor_video/sound/useListening'
import { voiceEffectList } from '@/gui_editor_video/sound/voiceEffectList'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { useValue } from '@/platform/notifier'

/**
 * The effect is named by the first attachment. An entry without one gives undefined, the same
 * value that takes an effect away.
 */
const effectOf = ({ metadata }: MediaItem) => metadata.attachments?.[0] as VoiceEffectName | undefined

/** What can become of a voice. A tap lets it be heard. */
export function Panel() {
  const session = useFilmSession()
  const { play } = useListening()
  const content = useValue(voiceEffectList())
  const item = useSelectedItem()
  // The entry whose file is being made, so that its tile can show it.
  const [coming, setComing] = useState<MediaItem | null>(null)
  /** Nothing once the tool was left without keeping what it does. */
  const last = useRef<MediaItem | null | undefined>(null)
  /** Ends the work on the last one. */
  const work = useRef<AbortController | null>(null)
  // A ref, because a call of choose that outlives the panel must read the present value and not
  // that of its render.
  const isOpen = useRef(true)
  useEffect(() => {
    // The cleanup sets this to false, so a further run of the effect has to set it back.
    isOpen.current = true
    const drops = session.drops.listen(() => {
      // Neither an entry nor null equals undefined, so a choice that is still waiting finds itself
      // outdated.
      last.current = undefined
      work.current?.abort()
    })
    return () => {
      isOpen.current = false
      drops()
    }
  }, [session])
  if (!content) return <ProgressRing size={32} className={panels.waiting} />
  if (!item?.originalAudioFilePath) return null

  const choose = async (wanted: MediaItem | null) => {
    // A second tap on the same entry keeps the running work and its signal; a tap on another one
    // aborts it first.
    if (last.current !== wanted) {
      work.current?.abort()
      work.current = new AbortController()
    }
    last.current = wanted
    const effect = wanted ? effectOf(wanted) : undefined
    const listen = () => play(item.startSec, endOf(item))
    // Phones let a film be heard only if it begins in the tap itself: until the effect is there, the voice plays without.
    listen()
    if (wanted && effect) {
      setComing(wanted)
      try {
        await makeEffectFile(session, item, effect, work.current?.signal)
      } catch (error) {
        // A choice that was replaced or dropped fails silently, which covers the error of its own
        // abort.
        if (last.current !== wanted) return
        logWarning(`${effect} cannot be heard`, error)
        void showMessageBar(mediaFailureText(error))
        return
      } finally {
        // A later tap may have set its own entry by now, and that one must stay.
        setComing((now) => (now === wanted ? null : now))
      }
    }
    // Asked again after the wait, as another choice, a drop or the end of the session's operations
    // may have come in between.
    if (last.current !== wanted || session.operations.over.aborted) return
    const edit: FilmEdit = (film) => setVoiceEffect(film, item.clipId, effect)
    // Whoever has confirmed it already gets it now.
    if (!isOpen.current) return session.bring(edit)
    session.preview(edit)
    // Now the same stretch is heard with the effect.
    if (effect) listen()
  }
  const items = content.sections.flatMap(({ mediaItems }) => mediaItems)
  return (
    <ConfigItemStrip
      sections={content.sections}
      selected={items.find((one) => effectOf(one) === item.audioFilter) ?? null}
      onSelect={(one) => void choose(one)}
      picture={(one) => <SoundTile item={one} isComing={one === coming} />}
    />
  )
}
