import { engine, platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { replaceSound } from '@/gui_editor_video/film/edits/replace'
import { addSound, type NewSound } from '@/gui_editor_video/film/edits/sound'
import { convertSound } from '@/gui_editor_video/session/convertClip'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { getSound, getVideo, mediaFailureText } from '@/media/pick/mediaPicker'
import { PlatformError, type Watch } from '@/platform/errors'
import { nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'

/** Bits a second. */
export const soundBitrate = 128_000

/** What a person is told of a clip whose sound is of no use. */
export const clipSoundFailureText = (error: unknown): string =>
  error instanceof PlatformError && error.code === 'bad-media' ? textsOf('video').noSoundHere : mediaFailureText(error)

/** Puts a sound into the film's folder. Null when it is of no use, which the person is told, or was given up. */
async function takeSound(
  { procFolder, operations }: FilmSession,
  path: string,
  source: string,
  bring: (target: string, watch: Watch) => Promise<void>,
  failureText = mediaFailureText,
): Promise<NewSound | null> {
  const { files } = platform()
  const target = procFolder + path
  try {
    return await operations.waitFor(async (watch) => {
      await bring(target, watch)
      const probe = await engine().probe(target)
      if (!probe?.hasAudio || !probe.duration) throw new PlatformError('bad-media', `"${source}" is no sound to play`)
      return { path, label: nameOf(source).replace(/\.[^.]*$/, ''), durationSec: probe.duration }
    })
  } catch (error) {
    logWarning(`The sound of ${source} cannot be used`, error)
    await files.remove(target)
    void showMessageBar(failureText(error))
    return null
  }
}

/** A sound of the person's own. The backend's codecs know more than a browser's. */
async function pickSound(session: FilmSession): Promise<NewSound | null> {
  const picked = await getSound()
  if (!picked) return null
  const isPlayable = (await engine().probe(picked))?.isDecodable
  const ending = isPlayable ? (/\.[^./]*$/.exec(picked)?.[0] ?? '') : '.m4a'
  const bring = (target: string, watch: Watch) =>
    isPlayable ? platform().files.move(picked, target) : convertSound(picked, target, watch)
  return takeSound(session, `audio/upload_${nextTimeMs()}${ending}`, picked, bring)
}

function put(session: FilmSession, sound: NewSound | null): void {
  if (!sound) return
  session.change((film) => addSound(film, sound, session.playhead.value))
  session.selected.value = session.kept.audioClips.at(-1)!.clipId
}

export const uploadSound = async (session: FilmSession): Promise<void> => put(session, await pickSound(session))

/** Another sound in the place of one. */
export async function replaceSoundOf(session: FilmSession, id: string): Promise<void> {
  const sound = await pickSound(session)
  if (sound) session.change((film) => replaceSound(film, id, sound))
}

/** The sound of a film that the person picks. */
export async function extractSound(session: FilmSession): Promise<void> {
  const inPath = await getVideo()
  if (!inPath) return
  const bring = (outPath: string, watch: Watch) =>
    engine().runAudioJob({ op: 'extract', inPath, outPath, bitrate: soundBitrate }, watch)
  put(session, await takeSound(session, `audio/extracted_${nextTimeMs()}.m4a`, inPath, bring, clipSoundFailureText))
}
