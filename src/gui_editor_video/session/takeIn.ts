import { engine, platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { newClip } from '@/gui_editor_video/film/edits/add'
import { convertClip } from '@/gui_editor_video/session/convertClip'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { endingOf } from '@/platform/mediaType'

/** A picked photo or film: its file, which need not be copied yet, or the path of one that the app has. */
export type PickedClip = File | string

/** A clip that is on its way into the film. */
export interface ArrivingClip {
  readonly id: string
  readonly name: string
  /** How far it is, from 0 to 1; absent while nobody can tell. */
  readonly share?: number
}

/** More pixels than any film shows. */
const longestPictureSide = 3840

type Failure = 'probe' | 'invalid' | 'storage'

/**
 * Puts a picked file into the film's folder and tells what the film has to know of it. It can be read from the first moment
 * on, while it is still being copied. Null for one that cannot be used, which the person is told.
 */
export async function takeIn(session: FilmSession, id: string, picked: PickedClip): Promise<TimelineItem | null> {
  const name = typeof picked === 'string' ? picked.slice(picked.lastIndexOf('/') + 1) : picked.name
  const tell = (share?: number) => {
    const others = session.arriving.value.filter((clip) => clip.id !== id)
    session.arriving.value = [...others, { id, name, share }]
  }
  tell()
  try {
    const file = typeof picked === 'string' ? await platform().files.blob(picked) : picked
    const isPicture = file.type ? file.type.startsWith('image/') : mediaKindOf(name) !== 'video'
    return isPicture ? await takePicture(session.procFolder, id, file) : await takeFilm(session, id, file, tell)
  } catch (error) {
    logWarning(`The clip ${name} cannot be used`, error)
    tellFailure(error, name)
    return null
  } finally {
    session.arriving.value = session.arriving.value.filter((clip) => clip.id !== id)
  }
}

function tellFailure(error: unknown, name = ''): void {
  logAnalyticsEvent('editor_clip_fail', { reason: error instanceof UnusableClip ? error.reason : 'storage' })
  const text = error instanceof UnusableClip ? textsOf('video').clipCannotBeUsed({ name }) : mediaFailureText(error)
  void showMessageBar(text)
}

class UnusableClip extends Error {
  constructor(readonly reason: Failure) {
    super(`A clip is of no use: ${reason}`)
  }
}

/** A picture keeps its own format, unless it is larger than any film or in one that browsers do not show. */
async function takePicture(folder: string, clipId: string, file: Blob): Promise<TimelineItem> {
  const { codec, files } = platform()
  const refuse = () => {
    throw new UnusableClip('invalid')
  }
  const size = await codec.size(file).catch(refuse)
  const scale = Math.min(1, longestPictureSide / Math.max(size.width, size.height))
  const [width, height] = [size.width, size.height].map((side) => Math.round(side * scale)) as [number, number]
  const isShown = mediaKindOf(`.${endingOf(size.type)}`) !== 'unknown'
  const keeps = scale === 1 && isShown
  // Only these may be transparent.
  const format = /png|webp|gif/.test(size.type) ? 'webp' : 'jpeg'
  const clip = newClip(clipId, {
    sourceWidth: width,
    sourceHeight: height,
    picture: `.${endingOf(keeps ? size.type : `image/${format}`)}`,
  })
  const image = await codec.decode(file, { width, height }).catch(refuse)
  await files.write(filmFilePath(folder, mediumOf(clip)), keeps ? file : await codec.encode(image, format, 0.95))
  image.close()
  return clip
}

/** Films are copied behind the scenes: what the engine reads meanwhile is the original. */
async function takeFilm(
  session: FilmSession,
  clipId: string,
  file: Blob,
  tell: (share: number) => void,
): Promise<TimelineItem> {
  const path = `${session.procFolder}clips/${clipId}/0/video.mp4`
  const copying = platform().files.write(path, file)
  const lose = (reason: Failure) => {
    void copying.catch(() => {}).then(() => platform().files.remove(path))
    return new UnusableClip(reason)
  }
  let info = await engine().probe(path)
  if (!info) throw lose('probe')
  if (!info.width || !info.height || !info.duration) throw lose('invalid')
  if (!info.isDecodable) {
    await copying
    await convertClip(path, tell)
    info = await engine().probe(path)
    if (!info?.isDecodable) throw lose('invalid')
  }
  // It shows already: the person learns later that there was no room for it.
  copying.catch((error) => {
    session.lose(clipId)
    tellFailure(error)
  })
  const { width, height, fps, duration, videoDuration } = info
  return newClip(clipId, {
    sourceWidth: width!,
    sourceHeight: height!,
    fps: fps ?? 30,
    durationSec: videoDuration ?? duration,
  })
}
