import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import type { VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { withAudioFilter } from '@/gui_editor_video/clipPaths'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** What is cut short does not break off. */
const endFadeSec = 1.5
/** Who stands so near to the end wants a sound for the whole film. */
const nearEndSec = 1

export interface NewSound {
  /** Named from "proc/" on, or a file that came with the app. */
  readonly path: string
  readonly label: string
  /** How long the file is. */
  readonly durationSec: number
  /** Music that could follow itself: it has no end of its own. */
  readonly isEndless?: boolean
}

/** A sound under the film from a second on. One that is longer ends with the film. */
export function addSound(film: Film, { path, label, durationSec, isEndless }: NewSound, seconds: number): Film {
  const end = filmEnd(film)
  const startSec = end - seconds < nearEndSec ? 0 : seconds
  const length = Math.min(durationSec, end - startSec || durationSec)
  const fades = isEndless || length < durationSec
  return addItem(film, 'audioClips', {
    label,
    startSec,
    fps: 0,
    durationSec: length,
    contentDurationSec: durationSec,
    audioFilePath: path,
    originalAudioFilePath: path,
    // Somebody's last word is heard.
    audioFadeOutSec: fades ? Math.min(endFadeSec, length / 2) : 0,
  })
}

/** Films know what was spoken by this name. */
export const voiceLabel = 'Voice-over'

/** What somebody has said to the film from a second on: all of it, from that second of the file on in which they began. */
export function addVoice(
  film: Film,
  { path, durationSec }: Omit<NewSound, 'label'>,
  startSec: number,
  beginSec: number,
): Film {
  return addItem(film, 'audioClips', {
    label: voiceLabel,
    startSec,
    fps: 0,
    durationSec: durationSec - beginSec,
    trimStartSec: beginSec,
    contentDurationSec: durationSec,
    audioFilePath: path,
    originalAudioFilePath: path,
  })
}

/** The effect's file has to be there: its name and what is heard belong together. */
export const setVoiceEffect = (film: Film, id: string, effect: VoiceEffectName | undefined): Film =>
  edited(
    film,
    withItem(film, id, (item) => (item.audioFilter === effect ? item : withAudioFilter(item, effect))),
    `audio filter ${id} ${effect ?? 'none'}`,
  )

/** The same sound in another file of the same length, such as one without noise. */
export const setSoundFile = (film: Film, id: string, path: string): Film =>
  edited(
    film,
    withItem(film, id, (item) => withAudioFilter({ ...item, originalAudioFilePath: path }, item.audioFilter)),
    `clean ${id}`,
  )

/** How long a sound grows loud and quiet, in seconds. Both find room in it: the one that was not touched gives way. */
export function setFades(film: Film, id: string, fades: { readonly in?: number; readonly out?: number }): Film {
  const next = withItem(film, id, (item) => {
    const { durationSec } = item
    const [wantedIn, wantedOut] = [fades.in ?? item.audioFadeInSec, fades.out ?? item.audioFadeOutSec]
    const fadeIn = clamp(wantedIn, 0, fades.in === undefined ? durationSec - wantedOut : durationSec)
    const fadeOut = clamp(wantedOut, 0, durationSec - fadeIn)
    return fadeIn === item.audioFadeInSec && fadeOut === item.audioFadeOutSec
      ? item
      : { ...item, audioFadeInSec: fadeIn, audioFadeOutSec: fadeOut }
  })
  return edited(film, next, `audio fade ${id}`)
}
