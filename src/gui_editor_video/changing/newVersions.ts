import { engine, platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject } from '@/app/json'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { mediaItems, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { carryFaces, carryMattes, noteMade } from '@/gui_editor_video/changing/carryOver'
import { savedPrompts } from '@/gui_editor_video/changing/savedPrompts'
import { type Frame, writeWider } from '@/gui_editor_video/changing/widen'
import { projectVideoPath } from '@/gui_editor_video/clipPaths'
import { boxWithin } from '@/gui_editor_video/film/edits/carried'
import { changePart, type FilePart, itemsOfClip } from '@/gui_editor_video/film/edits/changePart'
import { carryingInto, type DrawnIn, withoutDrawn } from '@/gui_editor_video/film/edits/replace'
import type { ClipNote, ResultKind } from '@/gui_editor_video/results/resultKind'
import { changeNote } from '@/gui_editor_video/session/filmFiles'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { folderOf, nameOf } from '@/platform/filePaths'

/** What statistics hear of a change: the beginning of its events, and what they carry. */
interface Told {
  readonly event: 'aivid_edit' | 'aivid_asset'
  readonly values: Readonly<Record<string, string>>
}

/** What of a wish counts once its result is there. */
export interface WishForLater {
  /** The words that the change was asked for with. */
  readonly prompt?: string
  /** Somebody wrote them, and may want them again once they have worked. */
  readonly isOwnPrompt?: boolean
  /** The same pictures, only more of them. */
  readonly keepsPictures?: boolean
  /** What is painted around the clip, going on from one of its frames. */
  readonly around?: Frame
  readonly told?: Told
}

export interface ChangeNote extends ClipNote, WishForLater {
  readonly part: FilePart
  /** What was drawn into the clip before it was sent, for a job that draws all of it anew. */
  readonly drawn?: DrawnIn
  readonly newVersion: number
}

const changingJobs: readonly JobKind[] = ['aiVideoEdit', 'enhance', 'colorize', 'fpsIncrease', 'outPaint', 'eraser']

const shownBy = (film: VideoProjectDocument, { medium, newVersion }: ChangeNote): TimelineItem[] =>
  mediaItems(film).filter(
    ({ clipId, mediaClipId = clipId, activeVersion }) => mediaClipId === medium && activeVersion === newVersion,
  )

/** New versions of clips. Each takes the place of what was sent, and a step back leads to the old one. */
export const newVersions: ResultKind<ChangeNote> = {
  jobs: changingJobs,
  working: 'video.changingClip',
  closes: ['enhance', 'colorize', 'fpsIncrease', 'eraser', 'textEraser'],
  isNote: (path) => nameOf(path) === changeNote,
  read(json) {
    const { clipId, medium, newVersion, part, others } = json
    const isWhole = typeof clipId === 'string' && typeof medium === 'string' && typeof newVersion === 'number'
    if (!isWhole || !isJsonObject(part) || !Array.isArray(others)) throw new TypeError('A field is missing')
    return json as unknown as ChangeNote
  },
  clipsOf: itemsOfClip,
  // Of a clip that goes on beyond its edges, the picture around it comes.
  resultOf: (path, { around }) => `${folderOf(path)}/${around ? 'around.png' : 'video.mp4'}`,
  isIn: (film, note) => shownBy(film, note).length > 0,
  shownBy,

  async open(session, note, result) {
    const { medium, newVersion: version, prompt, keepsPictures, around, part, drawn } = note
    const path = projectVideoPath(session.folder, medium, version)
    const items = itemsOfClip(session.kept, note)
    const [item] = items
    if (around && !(await writeWider(session, item!, { part, borders: around.borders, around: result }, path)))
      return null
    const info = await engine().probe(path)
    if (!info?.width || !info.height) throw new PlatformError('bad-media', `${path} is no film`)
    const made = {
      version,
      sourceWidth: info.width,
      sourceHeight: info.height,
      durationSec: info.videoDuration ?? info.duration,
      fps: info.fps,
      ...{ prompt, keepsPictures, drawn, from: part.from },
      box: around && boxWithin(around.borders),
      model: prompt === undefined ? undefined : 'gemini-omni',
    }
    if (keepsPictures) return (film) => changePart(film, note, made)
    const carrying = carryingInto(item!, made)
    const { width, height } = info
    const carried = { version, of: note.version, carrying, seconds: made.durationSec, width, height }
    await noteMade(session, item!, carried)
    const left = items.map((one) => withoutDrawn(one, drawn))
    if (!drawn || left.some(({ faceBlurConfig }) => faceBlurConfig)) await carryFaces(session, item!, carried)
    const mattes = await carryMattes(session, left, carried)
    return (film) => changePart(film, note, { ...made, mattes })
  },

  async settle({ procFolder, kept }, path, note) {
    const { told, prompt, isOwnPrompt, keepsPictures } = note
    await platform().files.remove(procFolder + path)
    const [{ fps = 0 } = {}] = shownBy(kept, note)
    // Nobody sees that one by one.
    if (keepsPictures) showOverlayToast(textsOf('video').moreFramesNow({ count: Math.round(fps) }), { type: 'info' })
    if (told) logAnalyticsEvent(`${told.event}_done`, told.values)
    if (prompt && isOwnPrompt) await savedPrompts().addSavedPrompt(prompt)
  },

  drop: ({ procFolder }, path) => platform().files.remove(procFolder + folderOf(path)),

  failed({ told }, error) {
    const reason = error instanceof Error ? error.name : typeof error
    if (told) logAnalyticsEvent(`${told.event}_fail`, { ...told.values, reason })
  },
}
