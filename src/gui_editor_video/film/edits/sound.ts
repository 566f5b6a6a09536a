import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import { perList, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { fadeAtCut, filmEnd } from '@/engine/film/times'
import { withAudioFilter } from '@/gui_editor_video/clipPaths'
import { addItem } from '@/gui_editor_video/film/edits/add'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'
import { isSame } from '@/gui_editor_video/film/isSame'
import { voiceLabel } from '@/gui_editor_video/film/spokenWords'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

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
    audioFadeOutSec: fades ? fadeAtCut(length) : 0,
  })
}

/**
 * What somebody has said to the film from a second on: all of it, from that second of the file on in which they began. What
 * the microphone heard before, such as a countdown, is no part of it.
 */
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
    contentOffsetSec: beginSec,
    contentDurationSec: durationSec - beginSec,
    audioFilePath: path,
    originalAudioFilePath: path,
  })
}

/** The effect's file has to be there: its name and what is heard belong together. */
export const setVoiceEffect = (film: Film, id: string, effect: VoiceEffectName | undefined): Film =>
  edited(
    film,
    withItem(film, id, (item) => {
      const next = withAudioFilter(item, effect)
      return isSame(next, item) ? item : { ...next, peakAmplitude: undefined }
    }),
    `audio filter ${id} ${effect ?? 'none'}`,
  )

/** Lets the source be heard where the file of an effect cannot be made. The effect stays chosen. */
export const withoutEffectFile = (film: Film, path: string): Film =>
  withSounds(film, path, (item) => ({ ...item, audioFilePath: item.originalAudioFilePath }))

/** Changes all items that play a file. */
function withSounds(film: Film, path: string, change: (item: TimelineItem) => TimelineItem): Film {
  const changed = (items: readonly TimelineItem[]) =>
    items.some(({ audioFilePath }) => audioFilePath === path)
      ? items.map((item) => (item.audioFilePath === path ? change(item) : item))
      : items
  return { ...film, ...perList((list) => changed(film[list])) }
}

/** Notes the largest sample of a sound, wherever the film plays it. */
export const setPeak = (film: Film, path: string, peakAmplitude: number): Film =>
  withSounds(film, path, (item) => (item.peakAmplitude === peakAmplitude ? item : { ...item, peakAmplitude }))

/** The same sound in another file of the same length, such as one without noise. */
export const setSoundFile = (film: Film, id: string, path: string): Film =>
  edited(
    film,
    withItem(film, id, (item) =>
      withAudioFilter({ ...item, originalAudioFilePath: path, peakAmplitude: undefined }, item.audioFilter),
    ),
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
