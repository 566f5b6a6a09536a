import { platform, service } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { maskName } from '@/gui_editor_video/changing/ClipChanges'
import { clipsDirPath } from '@/gui_editor_video/clipPaths'
import { fileEnd } from '@/gui_editor_video/film/edits/changePart'
import { setMatte } from '@/gui_editor_video/film/edits/cutOut'
import { find } from '@/gui_editor_video/film/timeline'
import type { FileRange } from '@/gui_editor_video/range/fileRange'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { settledPendingJobs } from '@/jobs/pendingJobs'
import { runTrackedJob } from '@/jobs/runJob'
import { nextTimeMs } from '@/platform/files'
import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const kind: JobKind = 'backgroundImage'

/** What was marked on one frame: the second of the file, and the file of its mask. */
export interface StoredMark {
  readonly second: number
  readonly mask: string
}

/** What belongs to a matte. It lies beside it, under the same name. */
interface CutRecord {
  readonly clipId: string
  readonly version: number
  readonly marks: readonly StoredMark[]
  readonly rangeStartPos?: number
  readonly rangeEndPos?: number
  /** The matte is in the film, or nobody wants it any more. */
  readonly isDone?: boolean
}

const recordOf = (mattePath: string): string => mattePath.replace(/\.mp4$/, '.json')
const isRecord = /\/cut_\d+\.json$/

const isPending = async (path: string): Promise<boolean> =>
  (await settledPendingJobs()).some(({ outputPath }) => outputPath === path)

/** The jobs that cut somebody or something out of a film's clips. What they bring finds its clip, also after a long time. */
export class CutOutJobs {
  /** Clips that wait for their matte, with the job of each. */
  readonly running = new ValueNotifier<ReadonlyMap<string, JobRecord>>(new Map())

  constructor(readonly session: FilmSession) {
    const jobs = backgroundJobs()
    const look = () => void this.#look(null)
    const stops = [
      jobs.listen(look),
      // A clip that was gone may be there again.
      session.changes.listen(look),
      session.tellOf([kind]),
    ]
    session.operations.over.addEventListener('abort', () => {
      for (const stop of stops) stop()
    })
    look()
  }

  /** The marks that a clip was cut out with. */
  async marksOf({ cutOut }: TimelineItem): Promise<readonly StoredMark[]> {
    const record = cutOut?.mattePath && (await this.#read(this.session.procFolder + recordOf(cutOut.mattePath)))
    return record ? record.marks : []
  }

  /** Cuts out what was marked, or everybody. `range` is the part of the file in which they stand alone. */
  async start(item: TimelineItem, marks: readonly { second: number; mask: Blob | string }[], range: FileRange) {
    const { procFolder, folder } = this.session
    const { files } = platform()
    const matte = `${versionFolder(item)}cut_${nextTimeMs()}.mp4`
    const stored = await Promise.all(
      marks.map(async ({ second, mask }, at) => {
        if (typeof mask === 'string') return { second, mask }
        const path = matte.replace(/\.mp4$/, `_${at}.png`)
        await files.write(procFolder + path, mask)
        return { second, mask: path }
      }),
    )
    const record: CutRecord = {
      clipId: item.clipId,
      version: item.activeVersion,
      marks: stored,
      rangeStartPos: range.from,
      rangeEndPos: range.to,
    }
    // Written first: whatever becomes of this page, the result finds its clip.
    await this.#write(procFolder + recordOf(matte), record)
    const outputPath = procFolder + matte
    // The whole file is sent, trimmed parts as well: shares of it say what is meant.
    const share = (second: number | undefined) => (second === undefined ? undefined : clamp(second / fileEnd(item)))
    try {
      await runTrackedJob(kind, {
        video: true,
        project: folder,
        uploads: {
          'video.mp4': filmFilePath(procFolder, mediumOf(item)),
          ...Object.fromEntries(stored.map(({ mask }, at) => [`${maskName(at)}.png`, procFolder + mask])),
        },
        parameters: {
          start_pos: share(range.from),
          end_pos: share(range.to),
          marks: stored.map(({ second }, at) => ({ second, mask: `user:${maskName(at)}` })),
        },
        outputPath,
      })
    } catch (error) {
      // A job of which no answer came back may run all the same.
      if (await isPending(outputPath)) void backgroundJobs().restore()
      else await files.remove(procFolder + recordOf(matte))
      throw error
    }
  }

  async cancel(clipId: string): Promise<void> {
    const job = this.running.value.get(clipId)
    if (!job || !(await backgroundJobs().giveUpJob(job.id))) return
    await platform().files.remove(recordOf(job.outputPath))
    await this.#look(null)
  }

  /** Takes results for as long as the film is open; those that came before are taken when it opens. */
  readonly #look = newestOnly<null>(async () => {
    try {
      const running = new Map<string, JobRecord>()
      for (const { path } of platform().files.list(clipsDirPath(this.session.folder), true)) {
        const record = isRecord.test(path) ? await this.#read(path) : null
        const job = record && !record.isDone ? await this.#take(path, record) : null
        if (job) running.set(record!.clipId, job)
      }
      this.running.value = running
    } catch (error) {
      logError('A clip that was cut out could not be taken', error)
    }
  })

  /** Answers the job while its result is not there. */
  async #take(path: string, record: CutRecord): Promise<JobRecord | null> {
    const { session } = this
    const outputPath = path.replace(/\.json$/, '.mp4')
    const job = backgroundJobs().jobs.find((one) => one.outputPath === outputPath)
    if (job && isActive(job)) return job
    // What failed on this device is paid for: it can be fetched again.
    if (job?.status === 'failed' && job.errorStatus === undefined) return job
    const isThere = platform().files.has(outputPath)
    // It may still be found by the start of the app.
    if (!isThere && !job && (await isPending(outputPath))) return null
    // A film that was closed meanwhile gets it at its next opening.
    if (session.operations.over.aborted) return null
    if (job?.status === 'failed') void showMessageBar(jobFailureText(job))
    if (isThere && !(await this.#show(record, outputPath.slice(session.procFolder.length)))) return null
    await this.#write(path, { ...record, isDone: true })
    if (job) await backgroundJobs().stopTrackingJob(job.id)
    return null
  }

  /** Puts a matte into the film. False while its clip is gone, since a step back may bring that again. */
  async #show({ clipId, version, rangeStartPos, rangeEndPos }: CutRecord, mattePath: string): Promise<boolean> {
    const { session } = this
    const ofAllSteps = session.steps.all.flatMap((film) => find(film, clipId)?.item ?? [])
    const item = find(session.kept, clipId)?.item
    // It was there already.
    if (ofAllSteps.some(({ cutOut }) => cutOut?.mattePath === mattePath)) return true
    if (!item) return !ofAllSteps.length
    if (item.activeVersion !== version) return true
    session.change((film) => setMatte(film, clipId, { mattePath, rangeStartPos, rangeEndPos }))
    // Only what is written is there also after a killed page.
    await session.store()
    return true
  }

  readonly #write = (path: string, record: CutRecord): Promise<void> =>
    platform().files.write(path, JSON.stringify(record))

  async #read(path: string): Promise<CutRecord | null> {
    const { files } = platform()
    if (!files.has(path)) return null
    const bytes = await files.read(path).catch((error) => {
      // It goes when the person cancels.
      if (files.has(path)) throw error
    })
    const json: unknown = bytes && JSON.parse(new TextDecoder().decode(bytes))
    const isWhole = isJsonObject(json) && typeof json.clipId === 'string' && Array.isArray(json.marks)
    return isWhole ? (json as unknown as CutRecord) : null
  }
}

const all = service(() => new WeakMap<FilmSession, CutOutJobs>())

export function cutOutJobs(session: FilmSession): CutOutJobs {
  const jobs = all().get(session) ?? new CutOutJobs(session)
  all().set(session, jobs)
  return jobs
}
