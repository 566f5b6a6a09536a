import { engine, platform, service } from '@/app/environment'
import { JobFailedException } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject } from '@/app/json'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import { runWithCreditCheck } from '@/credits/creditCheck'
import { creditPriceFor, priceOf } from '@/credits/prices'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import type { Borders } from '@/engine/vision/visionEngine'
import { askForRefusals, type Refusals, refused } from '@/gui_editor_video/changing/refusals'
import { savedPrompts } from '@/gui_editor_video/changing/savedPrompts'
import { isSentWhole, writePart } from '@/gui_editor_video/changing/sendPart'
import { writeFrame, writeWider } from '@/gui_editor_video/changing/widen'
import { clipsDirPath, projectIndexedFolder, projectVideoPath } from '@/gui_editor_video/clipPaths'
import {
  changePart,
  type FilePart,
  fileEnd,
  itemsOfPart,
  type SentPart,
} from '@/gui_editor_video/film/edits/changePart'
import { newItemIn } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { changeNote } from '@/gui_editor_video/session/filmFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { findResultFile } from '@/jobs/paths'
import { settledPendingJobs } from '@/jobs/pendingJobs'
import { runTrackedJob, type TrackedJobRequest } from '@/jobs/runJob'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { folderOf, nameOf } from '@/platform/filePaths'
import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** What statistics hear of a change: the beginning of its events, and what they carry. */
interface Told {
  readonly event: 'aivid_edit' | 'aivid_asset'
  readonly values: Readonly<Record<string, string>>
}

/** What is asked for, beside the clip. */
export interface ClipWish extends Pick<TrackedJobRequest, 'steps' | 'parameters' | 'order'> {
  /** The kinds of jobs that change clips stand in `changingKinds`. */
  readonly kind: JobKind
  /** The id of a template that some clips would be spoilt in. */
  readonly template?: string
  /** The words that the change was asked for with. */
  readonly prompt?: string
  /** Somebody wrote them, and may want them again once they have worked. */
  readonly isOwnPrompt?: boolean
  /** The same pictures, only more of them. */
  readonly keepsPictures?: boolean
  /** What goes from the clip. A mark is followed from its second of the file on; without one it stands still, as a title does. */
  readonly marks?: readonly { readonly second?: number; readonly mask: Blob }[]
  /** Only this part of what is sent changes; without it everything. */
  readonly within?: FilePart
  /** What is painted around the clip, going on from one of its frames. */
  readonly around?: { readonly borders: Required<Borders>; readonly second: number }
  readonly told?: Told
}

/** Lies beside the version that is being made: whatever becomes of this page, the result finds its clip. */
interface ChangeNote extends SentPart, Pick<ClipWish, 'prompt' | 'isOwnPrompt' | 'keepsPictures' | 'around' | 'told'> {
  /** The clip in whose folder the files lie. */
  readonly medium: string
  readonly newVersion: number
}

/** Everything that makes a new version of a clip. */
const changingKinds: readonly JobKind[] = ['aiVideoEdit', 'enhance', 'colorize', 'fpsIncrease', 'outPaint', 'eraser']

/** A clip that is being changed. */
interface ClipInWork {
  readonly clipId: string
  readonly job: JobRecord
}

/** The jobs that change a film's clips. Each brings a new version of its clip, and a step back leads to the old one. */
export class ClipChanges {
  readonly running = new ValueNotifier<readonly ClipInWork[]>([])
  /** What somebody types to ask for a change. It stays while the tool is closed. */
  readonly draft = new ValueNotifier('')
  /** What is waited for. */
  readonly #notes = new Set<ChangeNote>()
  readonly #refusals = new Map<string, Refusals>()

  constructor(readonly session: FilmSession) {
    const jobs = backgroundJobs()
    const look = () => void this.#look()
    const stops = [
      jobs.listen(look),
      // A clip that was gone may be there again.
      session.changes.listen(look),
      session.tellOf(changingKinds),
    ]
    session.operations.over.addEventListener('abort', () => {
      for (const stop of stops) stop()
    })
    void this.#takeUp().then(look)
  }

  /** The job of a clip that is being changed. */
  jobOf = (clipId: string): JobRecord | undefined => this.running.value.find((one) => one.clipId === clipId)?.job

  /** Sends a part of a clip's file away. What of the clip lies outside of it stays as it is. */
  async start(item: TimelineItem, part: FilePart, wish: ClipWish): Promise<void> {
    const { session } = this
    const { files } = platform()
    const { kind, template, prompt, isOwnPrompt, keepsPictures, around, marks = [], within, told, ...request } = wish
    const newVersion = await session.media.newVersion(item)
    const others = [...session.kept.videoClips, ...session.kept.videoOverlayClips].map(({ clipId }) => clipId)
    const note: ChangeNote = {
      clipId: item.clipId,
      medium: item.mediaClipId ?? item.clipId,
      version: item.activeVersion,
      fileSeconds: fileEnd(item),
      others: others.filter((id) => id !== item.clipId),
      part,
      newVersion,
      ...{ prompt, isOwnPrompt, keepsPictures, around, told },
    }
    const folder = this.#folderOf(note)
    const isWhole = !around && isSentWhole(item, part)
    const sent = isWhole
      ? filmFilePath(session.procFolder, mediumOf(item))
      : folder + (around ? 'sent.png' : 'sent.mp4')
    const write = () => (around ? writeFrame(session, item, around, sent) : writePart(session, item, part, sent))
    const job: Omit<TrackedJobRequest, 'outputPath'> = {
      video: !around,
      uploads: {
        [around ? 'image.png' : 'video.mp4']: sent,
        ...Object.fromEntries(marks.map((_, at) => [`${maskName(at)}.png`, `${folder}${maskName(at)}.png`])),
      },
      prepare: isWhole
        ? undefined
        : async () => {
            if (!files.has(sent)) await write()
          },
    }
    try {
      await files.write(folder + changeNote, JSON.stringify(note))
      for (const [at, { mask }] of marks.entries()) await files.write(`${folder}${maskName(at)}.png`, mask)
      if (template) {
        // Nobody waits for what they cannot pay.
        const price = { ...creditPriceFor(kind), price: priceOf({ kind, ...request.order }) }
        const look = { ...job, outputPath: `${folder}refusals.json` }
        const refusal = await runWithCreditCheck(kind, () => this.#refusalOf(note, template, look), price)
        if (refusal) throw refused(refusal)
      }
      const whole = isWhole ? { from: 0, to: fileEnd(item) } : part
      const parameters = {
        ...request.parameters,
        ...followedMarks(marks, whole.from),
        ...(marks.length > 0 && within && partWithin(whole, within)),
      }
      await runTrackedJob(kind, { ...request, ...job, parameters, outputPath: folder + resultName(note) })
      if (!isWhole) await files.remove(sent)
    } catch (error) {
      const mayRun = await isPending(folder, note)
      if (!mayRun) {
        await files.remove(folder)
        tellFailure(note, error)
        throw error
      }
      void backgroundJobs().restore()
    }
    this.#notes.add(note)
    await this.#look()
  }

  /** Where the new version belongs, whatever the project is called meanwhile. */
  #folderOf = ({ medium, newVersion }: ChangeNote): string =>
    projectIndexedFolder(this.session.folder, medium, newVersion)

  /** Each part of a clip is looked at once. */
  async #refusalOf(
    { medium, version, part }: ChangeNote,
    template: string,
    look: Parameters<typeof askForRefusals>[0],
  ) {
    const key = [medium, version, part.from, part.to].join()
    const refusals = this.#refusals.get(key) ?? (await askForRefusals(look))
    if (refusals) this.#refusals.set(key, refusals)
    return refusals?.[template]
  }

  /** Ends the job of a clip, and the backend gives back what it cost. */
  async cancel(clipId: string): Promise<void> {
    const job = this.jobOf(clipId)
    if (!job || !(await backgroundJobs().giveUpJob(job.id))) return
    const folder = `${folderOf(job.outputPath)}/`
    for (const note of this.#notes) if (this.#folderOf(note) === folder) this.#notes.delete(note)
    await platform().files.remove(folder)
  }

  /** Finds what was asked for before the film was opened. */
  async #takeUp(): Promise<void> {
    const { files } = platform()
    for (const { path } of files.list(clipsDirPath(this.session.folder), true)) {
      if (nameOf(path) !== changeNote) continue
      const note = readNote(await files.read(path))
      if (note) this.#notes.add(note)
      else await files.remove(path)
    }
  }

  readonly #looking = newestOnly<null>(async () => {
    const running: ClipInWork[] = []
    for (const note of this.#notes) {
      try {
        const job = await this.#take(note)
        if (job) running.push({ clipId: note.clipId, job })
      } catch (error) {
        // Its note stays: the next opening of the film tries again.
        this.#notes.delete(note)
        await errorPresenter().present(error)
      }
    }
    this.running.value = running
  })
  #look = (): Promise<void> => (this.session.operations.over.aborted ? Promise.resolve() : this.#looking(null))

  /** Answers the job while its result is not there. */
  async #take(note: ChangeNote): Promise<JobRecord | null> {
    const jobs = backgroundJobs()
    const folder = this.#folderOf(note)
    const job = jobs.jobs.find(({ outputPath }) => isResult(outputPath, folder, note))
    if (job && isActive(job)) return job
    // What failed on this device is paid for: it can be fetched again.
    if (job?.status === 'failed' && job.errorStatus === undefined) return job
    const result = findResultFile(folder + resultName(note))
    if (job?.status !== 'failed' && result) {
      if (!(await this.#show(note, result))) return null
      if (job?.standIn) void showMessageBar(textsOf('common').sampleExplained, { success: true, maxLines: 6 })
    } else {
      // The start of the app may still find it.
      if (!job && (await isPending(folder, note))) return null
      this.#notes.delete(note)
      await platform().files.remove(folder)
      tellFailure(note, new JobFailedException('The clip was not changed', job?.id ?? ''))
      if (job?.status === 'failed') void showMessageBar(jobFailureText(job), { maxLines: 6 })
    }
    if (job) await jobs.stopTrackingJob(job.id)
    return null
  }

  /** Puts a result into the film. It waits while its clip is gone, since a step back may bring that again. */
  async #show(note: ChangeNote, result: string): Promise<boolean> {
    const { session } = this
    const { medium, newVersion: version, prompt, keepsPictures, around, part } = note
    const { all } = session.steps
    const isShown = all.some(({ videoClips, videoOverlayClips }) =>
      [...videoClips, ...videoOverlayClips].some(
        (item) => (item.mediaClipId ?? item.clipId) === medium && item.activeVersion === version,
      ),
    )
    if (!isShown) {
      const [item] = itemsOfPart(session.kept, note, medium)
      if (!item) return !all.some((film) => itemsOfPart(film, note, medium).length) && this.#forget(note)
      const path = projectVideoPath(session.folder, medium, version)
      if (around && !(await writeWider(session, item, { part, borders: around.borders, around: result }, path)))
        return false
      const info = await engine().probe(path)
      if (!info?.width || !info.height) throw new PlatformError('bad-media', `${path} is no film`)
      // A film that was closed meanwhile gets it at its next opening.
      if (session.operations.over.aborted) return false
      const made = {
        version,
        sourceWidth: info.width,
        sourceHeight: info.height,
        durationSec: info.videoDuration ?? info.duration,
        fps: info.fps,
        ...{ prompt, keepsPictures },
        model: prompt === undefined ? undefined : 'gemini-omni',
      }
      const before = session.kept
      session.change((film) => changePart(film, note, medium, made))
      this.#follow(note.clipId, newItemIn(session.kept, before), version)
      // Only what is written is there also after a killed page.
      await session.store()
      // Nobody sees that one by one.
      if (keepsPictures) {
        const text = textsOf('video').moreFramesNow({ count: Math.round(info.fps ?? 0) })
        showOverlayToast(text, { type: 'info' })
      }
    }
    await this.#forget(note)
    if (note.told) logAnalyticsEvent(`${note.told.event}_done`, note.told.values)
    if (prompt && note.isOwnPrompt) await savedPrompts().addSavedPrompt(prompt)
    return true
  }

  /** Who looks at the clip sees the piece of it that has changed. */
  #follow(clipId: string, piece: string | null, version: number): void {
    const { selected, alone, kept } = this.session
    const isNew = kept.videoClips.some((clip) => clip.clipId === piece && clip.activeVersion === version)
    if (!piece || !isNew) return
    for (const one of [selected, alone]) if (one.value === clipId) one.value = piece
  }

  async #forget(note: ChangeNote): Promise<true> {
    this.#notes.delete(note)
    await platform().files.remove(this.#folderOf(note) + changeNote)
    return true
  }
}

/** What the backend calls the marks that are sent with a clip. */
export const maskName = (at: number): string => `mask${at || ''}`

/** The marks as the backend reads them, by seconds of the file that is sent. */
function followedMarks(marks: NonNullable<ClipWish['marks']>, from: number) {
  const followed = marks.flatMap(({ second }, at) =>
    second === undefined ? [] : { second: Math.max(0, second - from), mask: `user:${maskName(at)}` },
  )
  return followed.length ? { marks: followed } : {}
}

/** The part that changes, in shares of the file that is sent. */
function partWithin(whole: FilePart, { from, to }: FilePart) {
  const share = (second: number) => clamp((second - whole.from) / (whole.to - whole.from))
  return { start_pos: share(from), end_pos: share(to) }
}

/** What the backend sends: the new version, or the picture that goes around it. */
const resultName = ({ around }: ChangeNote): string => (around ? 'around.png' : 'video.mp4')

/** Its ending is that of the file which was really made. */
const isResult = (path: string, folder: string, note: ChangeNote): boolean =>
  path.startsWith(folder + resultName(note).slice(0, -'mp4'.length))

const isPending = async (folder: string, note: ChangeNote): Promise<boolean> =>
  (await settledPendingJobs()).some(({ outputPath }) => isResult(outputPath, folder, note))

function readNote(bytes: Uint8Array): ChangeNote | null {
  try {
    const json: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (!isJsonObject(json)) return null
    const { clipId, medium, newVersion, part, others } = json
    const isWhole = typeof clipId === 'string' && typeof medium === 'string' && typeof newVersion === 'number'
    return isWhole && isJsonObject(part) && Array.isArray(others) ? (json as unknown as ChangeNote) : null
  } catch (error) {
    logWarning('A note of a changed clip cannot be read', error)
    return null
  }
}

function tellFailure({ told }: ChangeNote, error: unknown): void {
  const reason = error instanceof Error ? error.name : typeof error
  if (told) logAnalyticsEvent(`${told.event}_fail`, { ...told.values, reason })
}

const all = service(() => new WeakMap<FilmSession, ClipChanges>())

export function clipChanges(session: FilmSession): ClipChanges {
  const changes = all().get(session) ?? new ClipChanges(session)
  all().set(session, changes)
  return changes
}
