import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { withVersion } from '@/gui_editor_video/film/edits/replace'
import { setSoundFile } from '@/gui_editor_video/film/edits/sound'
import type { Found } from '@/gui_editor_video/film/timeline'
import type { FilmEdit, FilmSession } from '@/gui_editor_video/session/FilmSession'
import { makeEffectFile } from '@/gui_editor_video/sound/effectFiles'
import { clipSoundFailureText, soundBitrate } from '@/gui_editor_video/sound/soundActions'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { nextTimeMs } from '@/platform/files'

/** Where the same without noise belongs, and what puts it into the film. */
async function placeFor(session: FilmSession, { item, list }: Found): Promise<{ path: string; edit: FilmEdit }> {
  if (list === 'audioClips') {
    const path = `audio/clean_${nextTimeMs()}.m4a`
    return { path, edit: (film) => setSoundFile(film, item.clipId, path) }
  }
  const version = await session.media.newVersion(item)
  return {
    path: `${versionFolder(item, version)}video.mp4`,
    edit: (film) => withVersion(film, item.clipId, { version, keepsPictures: true }),
  }
}

/** Takes the noise out of an item's sound. Answers the change that lets it be heard; null when there is none. */
export async function removeNoise(session: FilmSession, found: Found): Promise<FilmEdit | null> {
  const { item, list } = found
  const isSound = list === 'audioClips'
  const inPath = filmFilePath(session.procFolder, isSound ? item.originalAudioFilePath! : mediumOf(item))
  try {
    const { path, edit } = await placeFor(session, found)
    const outPath = session.procFolder + path
    const job = { op: 'denoise', inPath, outPath, hasVideo: !isSound, bitrate: soundBitrate } as const
    return await session.operations.waitFor(async (watch) => {
      await engine().runAudioJob(job, watch)
      // What is heard of a voice with an effect is a file of its own.
      if (isSound && item.audioFilter)
        await makeEffectFile(session, { ...item, originalAudioFilePath: path }, item.audioFilter, watch.signal)
      return edit
    })
  } catch (error) {
    logWarning(`The noise of ${item.clipId} stays`, error)
    void showMessageBar(clipSoundFailureText(error))
    return null
  }
}
