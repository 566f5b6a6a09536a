import { platform, service } from '@/app/environment'
import { JobCancelledException } from '@/app/errors'
import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { newestOnly } from '@/app/logging/serialQueue'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { toolsIn } from '@/app/tools'
import type { Borders } from '@/engine/vision/visionEngine'
import { plainPictures } from '@/gui_editor/jobs/archive'
import { tellOfOldShape } from '@/gui_editor/jobs/lateResult'
import {
  clearMade,
  clearPendingEditorJob,
  dropPendingJob,
  jobResultOf,
  keptFolder,
  loadPendingEditorJob,
  madeBefore,
  markupPath,
  notePendingJobId,
  type PendingEditorJob,
  resultPath,
  sentPath,
  stepUnder,
  writePendingEditorJob,
} from '@/gui_editor/jobs/pendingEditorJob'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { hasResult, type Step, shownStep } from '@/gui_editor/session/editState'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, type JobRecord } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { jobFor, lateResult, startLateJob } from '@/jobs/lateResults'
import { findResultFile } from '@/jobs/paths'
import type { TrackedJobRequest } from '@/jobs/runJob'
import { textsOf } from '@/l10n/useTexts'
import { withVision } from '@/media/faces/withVision'
import { PlatformError } from '@/platform/errors'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { procFolderOf } from '@/projects/projectFolder'

/** The most that the backend's tools take. */
export const sentPixels = 4_194_304

/** A photo as it is sent, in pixels. */
export function sentSize({ width, height }: { width: number; height: number }): { width: number; height: number } {
  const scale = Math.min(1, Math.sqrt(sentPixels / (width * height)))
  return { width: Math.floor(width * scale), height: Math.floor(height * scale) }
}

function goOnUnless(given?: AbortSignal): void {
  if (given?.aborted) throw new JobCancelledException('Given up before it was sent')
}

/** What a tool asks for beside its picture. */
export interface EditorJobRequest extends Pick<TrackedJobRequest, 'steps' | 'parameters' | 'order'> {
  /** The same choice on the same picture takes the result that is there already. */
  choice?: string
  /** The marked part, white on black. */
  mask?: Blob
  /** What the job paints around the photo. */
  borders?: Borders
  /** The part of the photo that is sent, as what is cut off its sides. */
  part?: Borders
  /** Further files: remote file name to local path. The photo is "image.png" where none of them has that name. */
  uploads?: Readonly<Record<string, string>>
}

/**
 * The AI jobs of an open picture: at most one at a time, whichever tool began it. Its result becomes a step of that tool,
 * which undo takes back alone. Until the tool closes, the project keeps what the next start needs to bring it in.
 */
export class EditorJobs {
  /** What an archive has brought, for the tool that lets a person choose. */
  readonly pictures = new ValueNotifier<readonly string[]>([])
  /** The job whose result is there, but does not show yet. */
  readonly arriving = new ValueNotifier<JobRecord | null>(null)
  /** Results of the open tool by what was chosen for them. */
  readonly #kept = new Map<string, { path: string; jobId: string }>()
  #choice: string | null = null
  /** What was chosen for the job that runs. */
  #asked: string | null = null
  /** The job whose result the open tool shows, and the step that it was laid on. */
  #shown: string | null = null
  #under: Step | null = null
  #clearing: Promise<void> = Promise.resolve()
  /** What is on its way to the backend; given up, it ends when it notices. */
  #starting: { given?: AbortSignal; ended: Promise<void> } | null = null
  #follows = false

  constructor(readonly session: EditSession) {
    // Also while the session closes, which keeps what its tool has made.
    session.state.listen(({ tool }) => {
      if (!tool && this.#shown !== null) this.#settle()
      void this.#look()
    })
  }

  /** The job that the picture waits for. */
  get job(): JobRecord | undefined {
    return jobFor(resultPath(this.session.folder))
  }

  /** What was chosen for the result that the open tool shows. */
  get choice(): string | null {
    return this.#choice
  }

  /** The whole picture without the result that the open tool shows. */
  get startPath(): string {
    const { folder, state } = this.session
    return new StepFiles(procFolderOf(folder)).picture((this.#under ?? shownStep(state.value.history)).id)
  }

  /** Sends the picture that the open tool began with, and what goes with it, unless it is given up. */
  async start(kind: JobKind, request: EditorJobRequest, given?: AbortSignal): Promise<void> {
    if (this.#starting?.given?.aborted) await this.#starting.ended
    if (this.job || this.arriving.value || this.#starting) return
    const run = this.#begin(kind, request, given).finally(() => {
      this.#starting = null
    })
    this.#starting = { given, ended: run.catch(() => {}) }
    await run
  }

  async #begin(kind: JobKind, request: EditorJobRequest, given?: AbortSignal): Promise<void> {
    await this.#clearing
    await this.#stored()
    goOnUnless(given)
    const { folder, state } = this.session
    const { choice = null, mask, borders, part, uploads, ...others } = request
    const pending: PendingEditorJob = {
      jobId: '',
      outputPath: resultPath(folder),
      stackActiveId: shownStep(state.value.history).id,
      feature: kind,
      borders,
    }
    await madeBefore(folder).clear()
    await this.session.copyMade(madeBefore(folder))
    await this.#setLastAside()
    this.#asked = choice
    const kept = choice && this.#kept.get(choice)
    // Recorded first: also a job of which no answer came back finds its picture.
    await writePendingEditorJob(folder, kept ? { ...pending, jobId: kept.jobId } : pending)
    if (kept) return this.choose(kept.path)
    try {
      await startLateJob(
        kind,
        {
          ...others,
          uploads: {
            [uploads?.['image.png'] ? 'target.png' : 'image.png']: sentPath(folder),
            ...(mask && { 'mask.png': markupPath(folder) }),
            ...uploads,
          },
          outputPath: resultPath(folder),
          prepare: async () => {
            await this.#prepare(mask, borders ?? part)
            goOnUnless(given)
          },
        },
        {
          onCreated: ({ id }) =>
            given?.aborted || this.session.project.lost.value === 'deleted'
              ? this.forget()
              : notePendingJobId(folder, id),
        },
      )
    } catch (error) {
      await this.#drop()
      throw error
    }
  }

  /** Ends the running job, and the backend gives back what it cost. What is finished already is paid for, and comes in. */
  async cancel(): Promise<void> {
    if (!this.job || (await backgroundJobs().giveUpJob(this.job.id))) await this.#drop()
  }

  /** Gives up the job whatever has become of it: its result has nowhere to go. */
  async forget(): Promise<void> {
    if (this.job) await backgroundJobs().cancelJob(this.job.id)
    await this.#drop()
  }

  #drop(): Promise<void> {
    const { folder } = this.session
    return this.#shown === null ? clearPendingEditorJob(folder) : dropPendingJob(folder)
  }

  /** Makes this picture the result of the last job. */
  async choose(picture: string): Promise<void> {
    await platform().files.copy(picture, resultPath(this.session.folder))
    await this.#show()
  }

  /** Takes results for as long as the page is open. */
  follow(): Stop {
    const { options } = this.session
    this.#follows = true
    const state = backgroundJobs()
    const { menus, tools } = appRegistry()
    const kinds = toolsIn(menus.get('photo') ?? []).flatMap(({ kind }) => (tools.get(kind)?.route ? [kind] : []))
    const stops = [
      state.listen(() => this.#look()),
      // Nothing else needs to tell about the jobs of this picture.
      state.showPage({ kinds, project: this.session.folder, layer: 0 }),
    ]
    void runtimeStore().writeStored('editStartTime', new Date())
    void runtimeStore().writeStored('isProcessing', true)
    void this.#look()
    return () => {
      for (const stop of stops) stop()
      this.#follows = false
      // A photo that belongs to no project has nowhere to get a late result.
      if (!options.isProject && this.job) void backgroundJobs().cancelJob(this.job.id)
      void runtimeStore().writeStored('isProcessing', false)
    }
  }

  readonly #look = newestOnly<void>(async () => {
    try {
      await this.#take()
    } catch (error) {
      await errorPresenter().present(error)
    }
  })

  async #take(): Promise<void> {
    const { folder, state } = this.session
    const result = this.#follows ? await lateResult(resultPath(folder)) : null
    // Without a job it is one that the open tool shows already.
    if (!result?.job || result.state === 'coming' || result.state === 'unfetched') return
    const { job } = result
    if (result.state === 'none') {
      await this.forget()
      await showMessageBar(jobFailureText(job))
      return
    }
    const pending = await loadPendingEditorJob(folder)
    const open = state.value.tool?.kind
    if (pending && open !== pending.feature) {
      // Whoever is busy with another tool gets the result afterwards.
      if (open && !this.#onlyWaits(open)) return
      await this.session.begin(pending.feature)
      // The person has opened yet another one.
      if (state.value.tool?.kind !== pending.feature) return
    }
    this.arriving.value = pending && job
    try {
      await backgroundJobs().stopTrackingJob(job.id)
      if (!pending) return
      await notePendingJobId(folder, job.id)
      if (job.outputPath.endsWith('.zip')) {
        this.pictures.value = await plainPictures(job.outputPath, keptFolder(folder))
        if (this.pictures.value[0]) await this.choose(this.pictures.value[0])
      } else await this.#show()
    } finally {
      this.arriving.value = null
    }
    if (job.standIn) void showMessageBar(textsOf('common').sampleExplained, { success: true, maxLines: 6 })
  }

  /** An AI tool without a result shows the job and nothing else. */
  #onlyWaits(kind: JobKind): boolean {
    const tool = appRegistry().tools.get(kind)
    return tool?.route !== undefined && tool.charged !== 'onConfirm' && !hasResult(this.session.state.value)
  }

  /** The recorded job's result becomes a step of the open tool. */
  async #show(): Promise<void> {
    const { folder, shown, state } = this.session
    const [pending, result] = [await loadPendingEditorJob(folder), findResultFile(resultPath(folder))]
    if (!pending || !result) throw new PlatformError('not-found', `${folder} has no result`)
    const whole = shown.value!.width
    const job = jobResultOf(folder, pending, result)
    this.#under = stepUnder(state.value.history, pending)
    const isLaid = await this.session.make(
      // The copy that a screen needs gets a result of its own size.
      ({ width, height }) => ['takeResult', job, width < whole ? width * height : undefined],
      { job: pending.jobId, from: this.#under },
    )
    if (isLaid === false) tellOfOldShape()
    this.#shown = pending.jobId
    this.#choice = this.#asked
    await madeBefore(folder).clear()
  }

  /** The tool has closed: what it has made is a step now, or was dismissed. */
  #settle(): void {
    const { folder } = this.session
    // A further job may be on its way: its result comes later.
    const clear = this.job || this.#starting ? clearMade : clearPendingEditorJob
    this.#shown = this.#under = null
    this.#kept.clear()
    this.#choice = null
    this.pictures.value = []
    this.#clearing = this.#stored().then(() => clear(folder))
  }

  /** Whole pictures are still worked on when a result shows: until then its files stay. */
  #stored(): Promise<void> {
    const { storing } = this.session
    return new Promise((resolve) => {
      const look = () => {
        if (storing.value) return
        stop()
        resolve()
      }
      const stop = storing.listen(look)
      look()
    })
  }

  /** The result that shows makes room for the next one; the same choice finds it again. */
  async #setLastAside(): Promise<void> {
    const { folder } = this.session
    const [pending, result] = [await loadPendingEditorJob(folder), findResultFile(resultPath(folder))]
    if (!result) return
    if (pending && this.#choice && !this.#kept.has(this.#choice)) {
      const path = `${keptFolder(folder)}${pending.jobId}.png`
      await platform().files.move(result, path)
      this.#kept.set(this.#choice, { path, jobId: pending.jobId })
    } else await platform().files.remove(result)
  }

  async #prepare(mask: Blob | undefined, borders: Borders | undefined): Promise<void> {
    const { folder } = this.session
    // A photo that was opened just now is still being written.
    await this.#stored()
    const start = this.startPath
    if (mask) await platform().files.write(markupPath(folder), mask)
    await withVision(async (vision) => {
      await vision.setBase(start)
      if (borders) await vision.exportWithBorders(sentPath(folder), borders, sentPixels)
      else await vision.exportBase(sentPath(folder), sentPixels)
    })
  }
}

const ofSession = service(() => new WeakMap<EditSession, EditorJobs>())

export function editorJobs(session: EditSession): EditorJobs {
  const jobs = ofSession().get(session) ?? new EditorJobs(session)
  ofSession().set(session, jobs)
  return jobs
}
