import { engine, platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { addVoice } from '@/gui_editor_video/film/edits/sound'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { isVoiceNote, voiceNoteOf, voiceOfNote } from '@/gui_editor_video/session/filmFiles'

/** Where somebody began to speak: the second of the film, and that of the recording. */
interface VoicePlace {
  readonly startSec: number
  readonly beginSec: number
}

/** Written while somebody speaks: whatever becomes of the page, their words find their place. */
export const noteVoice = (path: string, place: VoicePlace): Promise<void> =>
  platform()
    .files.write(voiceNoteOf(path), JSON.stringify(place))
    // The voice is worth more than its note.
    .catch((error) => logWarning(`${path} has no note`, error))

/** The voice is in the film, or nobody wants it. */
export const forgetVoice = (path: string): Promise<void> =>
  platform()
    .files.remove(voiceNoteOf(path))
    .catch((error) => logWarning(`The note of ${path} stays until the film is opened again`, error))

/** Puts what was spoken when the page was killed into the film. It is a step, as if the recording had been ended. */
export async function takeUpVoices(session: FilmSession): Promise<void> {
  const { files } = platform()
  for (const { path: note } of files.list(`${session.procFolder}audio`)) {
    if (!isVoiceNote(note)) continue
    const voice = voiceOfNote(note)
    // The next start of the app may still find it.
    if (!files.has(voice)) continue
    const path = voice.slice(session.procFolder.length)
    const place = readPlace(await files.read(note))
    // The page may have died between putting it into the film and clearing its note.
    const isThere = session.steps.all.some(({ audioClips }) =>
      audioClips.some(({ originalAudioFilePath }) => originalAudioFilePath === path),
    )
    const { duration: durationSec = 0 } = (place && !isThere && (await engine().probe(voice))) || {}
    if (place && durationSec > place.beginSec) {
      session.change((film) => addVoice(film, { path, durationSec }, place.startSec, place.beginSec))
      await session.store()
    }
    await files.remove(note)
  }
}

function readPlace(bytes: Uint8Array): VoicePlace | null {
  try {
    const json: unknown = JSON.parse(new TextDecoder().decode(bytes))
    const isWhole = isJsonObject(json) && typeof json.startSec === 'number' && typeof json.beginSec === 'number'
    return isWhole ? (json as unknown as VoicePlace) : null
  } catch {
    return null
  }
}
