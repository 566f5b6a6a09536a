/*
 * Turns the speech of a film into a captions job. A note of the clips, look and ratio goes to the
 * film's results together with a callback that starts the job. The job gets the sound path as its
 * upload and the function that writes that sound as its preparation.
 */
import { engine, platform } from '@/app/environment'
import { JobCancelledException } from '@/app/errors'
import type { VideoProjectDocument } from '@/engine/film/film'
import { type CaptionsNote, captionResults } from '@/gui_editor_video/captions/captionResults'
import type { CaptionLook } from '@/gui_editor_video/film/edits/captions'
import { asSpoken } from '@/gui_editor_video/film/spokenWords'
import { isMusic } from '@/gui_editor_video/items/catalogueFiles'
import { filmResults } from '@/gui_editor_video/results/FilmResults'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { captionsNote } from '@/gui_editor_video/session/filmFiles'
import { startLateJob } from '@/jobs/lateResults'
import { textsOf } from '@/l10n/useTexts'
import { nextTimeMs } from '@/platform/files'

/** Has what is said in the film written down. The captions come into the film by themselves. */
export async function generateCaptions(session: FilmSession, look: CaptionLook, ratio: number): Promise<void> {
  const film = asSpoken(session.kept)
  const { videoClips, videoOverlayClips, audioClips, isMuted } = film
  // The note and the sound share this folder, which is named by time to keep requests apart.
  const folder = `captions/${nextTimeMs()}/`
  // These lists still contain the music; it is left out only of the sound that is sent.
  const note: CaptionsNote = { heard: { videoClips, videoOverlayClips, audioClips, isMuted }, look, ratio }
  await filmResults(session).start(captionResults, folder + captionsNote, note, async (outputPath) => {
    const sound = `${session.procFolder}${folder}captions.m4a`
    await startLateJob('captions', {
      video: true,
      uploads: { 'audio.m4a': sound },
      prepare: () => prepareCaptionsAudio(session, film, sound),
      outputPath,
    })
    // The upload needs this file, so it goes only after the start of the job has resolved.
    await platform().files.remove(sound)
  })
}

/** Writes what the film sounds like without the app's own music: that says nothing, and hides what is said. */
async function prepareCaptionsAudio(session: FilmSession, film: VideoProjectDocument, path: string): Promise<void> {
  // A copy, because the note holds the lists of the film itself.
  const spoken = {
    ...film,
    audioClips: film.audioClips.filter(({ originalAudioFilePath }) => !isMusic(originalAudioFilePath)),
  }
  const isWritten = await session.operations.waitFor(async (watch) => {
    await engine().writeFilmSpeech(spoken, session.procFolder, path, watch)
    return true
  }, textsOf('video').writingCaptions)
  // Throwing makes the preparation fail, so an unfinished sound does not count as ready.
  if (!isWritten) throw new JobCancelledException('Nobody wants to wait for the captions')
}
