import { engine, platform, service } from '@/app/environment'
import { isConnectionError, JobCancelledException, JobFailedException } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'
import type { ClipSource } from '@/gui_editor_video/film/edits/add'
import { convertClip, type TellProgress } from '@/gui_editor_video/session/convertClip'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { textsOf } from '@/l10n/useTexts'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { nameOf } from '@/platform/filePaths'
import { endingOf, mediaTypeOf } from '@/platform/mediaType'
import type { ValueNotifier } from '@/platform/notifier'
import { projectOf } from '@/projects/projectFolder'

/** A picked photo or film: its file, which need not be copied yet, or the path of one that the app has. */
export type PickedClip = File | string

/** A clip that is on its way into the film. */
export interface ArrivingClip {
  readonly id: string
  readonly name: string
  /** How far it is, from 0 to 1; absent while nobody can tell. */
  readonly share?: number
  /** Gives up one that takes long. */
  readonly cancel?: () => void
}

/** More pixels than any film shows. */
const longestPictureSide = 3840

/** The film that a clip comes into. */
interface Taker {
  readonly session: { readonly folder: string; readonly procFolder: string }
  readonly arriving: ValueNotifier<readonly ArrivingClip[]>
}

type Failure = 'probe' | 'invalid' | 'storage'

export const nameOfPicked = (picked: PickedClip): string => (typeof picked === 'string' ? nameOf(picked) : picked.name)

interface Arrival {
  /** Tells this clip from others on their way. */
  readonly id: string
  /** The folder of its medium, from "proc/" on. */
  readonly folder: string
  /**
   * What happens when a film that shows already cannot be copied to its end. Without it the clip is not taken in before all
   * of it is there.
   */
  readonly lose?: () => void
}

/**
 * Puts a picked file into the film's folder and tells what the film has to know of it. It can be read from the first moment
 * on, while it is still being copied. Null for one that cannot be used, and "later" where only the connection is missing: the
 * person is told.
 */
export async function takeIn(
  { session, arriving }: Taker,
  picked: PickedClip,
  { id, folder, lose }: Arrival,
): Promise<ClipSource | 'later' | null> {
  const name = nameOfPicked(picked)
  const turn = ++refused().turns
  const path = session.procFolder + folder
  const tell: TellProgress = (progress) => {
    const others = arriving.value.filter((clip) => clip.id !== id)
    arriving.value = [...others, { id, name, ...progress }]
  }
  tell({})
  try {
    const { files } = platform()
    const file = typeof picked === 'string' ? await files.blob(picked) : picked
    // Browsers know few types of films; for others the ending tells.
    const type = file.type || mediaTypeOf(name)
    if (!type || type.startsWith('image/')) return await takePicture(path, file)
    const target = `${path}video.mp4`
    // What lies in the project already need not be copied.
    const isOwn = typeof picked === 'string' && projectOf(picked) === session.folder
    const copying = isOwn ? files.move(picked, target) : files.write(target, file)
    return await takeFilm(target, copying, type.startsWith('video/'), tell, lose)
  } catch (error) {
    if (error instanceof JobCancelledException) return null
    logWarning(`The clip ${name} cannot be used`, error)
    tellFailure(error, name, turn)
    return isConnectionError(error) ? 'later' : null
  } finally {
    arriving.value = arriving.value.filter((clip) => clip.id !== id)
  }
}

/** Several that are picked together fail together: they share a sentence. */
const togetherMs = 500
/** A slower one joins while a person still reads it: another sentence would take its place. */
const readingMs = 6000

const refused = service(() => ({
  turns: 0,
  clips: [] as { name: string; turn: number }[],
  telling: undefined as ReturnType<typeof setTimeout> | undefined,
  forgetting: undefined as ReturnType<typeof setTimeout> | undefined,
}))

/** Told above every page, since the film opens meanwhile. `turn` is the clip's place among those that were picked. */
function tellFailure(error: unknown, name = '', turn = 0): void {
  const reason = reasonOf(error)
  logAnalyticsEvent('editor_clip_fail', { reason })
  if (reason === 'storage') {
    showOverlayToast(mediaFailureText(error), { type: 'error' })
    return
  }
  const told = refused()
  told.clips.push({ name, turn })
  clearTimeout(told.forgetting)
  told.telling ??= setTimeout(() => {
    told.telling = undefined
    const texts = textsOf('video')
    const inOrder = told.clips.sort((one, other) => one.turn - other.turn)
    // Whoever tries the same one again reads it once.
    const all = [...new Set(inOrder.map((one) => `“${one.name}”`))]
    const text = all.length > 1 ? texts.clipsCannotBeUsed({ names: all.join(', ') }) : texts.clipCannotBeUsed({ name })
    showOverlayToast(text, { type: 'error' })
    told.forgetting = setTimeout(() => {
      told.clips = []
    }, readingMs)
  }, togetherMs)
}

function reasonOf(error: unknown): Failure {
  if (error instanceof UnusableClip) return error.reason
  // With a status the backend has looked into it.
  return error instanceof JobFailedException && error.status !== undefined ? 'invalid' : 'storage'
}

class UnusableClip extends Error {
  constructor(readonly reason: Failure) {
    super(`A clip is of no use: ${reason}`)
  }
}

/** A picture keeps its own format, unless it is larger than any film or in one that browsers do not show. */
async function takePicture(folder: string, file: Blob): Promise<ClipSource> {
  const { codec, files } = platform()
  const refuse = () => {
    throw new UnusableClip('invalid')
  }
  const size = await codec.size(file).catch(refuse)
  const scale = Math.min(1, longestPictureSide / Math.max(size.width, size.height))
  const [width, height] = [size.width, size.height].map((side) => Math.round(side * scale)) as [number, number]
  const isShown = mediaKindOf(`image.${endingOf(size.type)}`) !== 'unknown'
  const keeps = scale === 1 && isShown
  // Only these may be transparent.
  const format = /png|webp|gif/.test(size.type) ? 'webp' : 'jpeg'
  const picture = `.${endingOf(keeps ? size.type : `image/${format}`)}`
  const image = await codec.decode(file, { width, height }).catch(refuse)
  await files.write(`${folder}image${picture}`, keeps ? file : await codec.encode(image, format, 0.95))
  image.close()
  return { sourceWidth: width, sourceHeight: height, picture }
}

/**
 * Films are stored behind the scenes: what the engine reads meanwhile is the original. `isSaid`: its type says that it is
 * one, so the backend looks into it before it counts as damaged.
 */
async function takeFilm(
  path: string,
  copying: Promise<void>,
  isSaid: boolean,
  tell: TellProgress,
  lose: Arrival['lose'],
): Promise<ClipSource> {
  const drop = () => void copying.catch(() => {}).then(() => platform().files.remove(path))
  const refuse = (reason: Failure) => {
    drop()
    return new UnusableClip(reason)
  }
  let info = await engine().probe(path)
  if (!info && !isSaid) throw refuse('probe')
  if (info && !(info.width && info.height)) throw refuse('invalid')
  // One that breaks off has no length here, but the backend saves what there is of it.
  if (!info?.isDecodable || !info.duration) {
    await copying
    try {
      await convertClip(path, tell)
    } catch (error) {
      // Without a connection it is only put off.
      if (!isConnectionError(error)) drop()
      throw error
    }
    info = await engine().probe(path)
    if (!info?.isDecodable || !info.duration) throw refuse('invalid')
  }
  if (lose)
    // It shows already: the person learns later that there was no room for it.
    copying.catch((error) => {
      lose()
      tellFailure(error)
    })
  else await copying
  const { width, height, fps, duration, videoDuration } = info
  return { sourceWidth: width!, sourceHeight: height!, fps: fps ?? 30, durationSec: videoDuration ?? duration }
}
