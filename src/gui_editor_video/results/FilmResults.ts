import { platform, service } from '@/app/environment'
import { JobCancelledException, JobFailedException, QuietStop } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import type { ResultKind, ResultNote } from '@/gui_editor_video/results/resultKind'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, type JobRecord } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { lateResult, whileSending } from '@/jobs/lateResults'
import { isStandInResult } from '@/jobs/standIns'
import { textsOf } from '@/l10n/useTexts'
import { ValueNotifier } from '@/platform/notifier'

/** A result that is waited for. */
interface Awaited {
  /** Of its note, from "proc/" on: the project may get another name. */
  readonly path: string
  readonly kind: ResultKind
  readonly note: ResultNote
}

/** A clip of the film that waits for a result, in all its pieces. */
export interface ClipInWork extends Awaited {
  readonly clipIds: readonly string[]
  readonly job: JobRecord
}

/** What jobs bring into an open film. Each result finds its clip, whatever was done to that meanwhile. */
export class FilmResults {
  readonly running = new ValueNotifier<readonly ClipInWork[]>([])
  /** By the paths of their notes. */
  readonly #awaited = new Map<string, Awaited>()

  constructor(
    readonly session: FilmSession,
    readonly kinds: readonly ResultKind[],
  ) {
    const look = () => void this.#look()
    const stops = [
      backgroundJobs().listen(look),
      // A clip that was gone may be there again.
      session.changes.listen(look),
      session.tellOf(kinds.flatMap(({ jobs }) => jobs)),
    ]
    session.operations.over.addEventListener('abort', () => {
      for (const stop of stops) stop()
    })
    void this.#takeUp()
      .catch((error) => logError('Not every result finds its clip', error))
      .then(look)
  }

  /** What the film as a whole waits for. */
  workOnFilm = (kind: ResultKind): ClipInWork | undefined => this.running.value.find((one) => one.kind === kind)

  /** What a clip waits for. */
  workOn = (clipId: string, kind: ResultKind): ClipInWork | undefined =>
    this.running.value.find((one) => one.kind === kind && one.clipIds.includes(clipId))

  /** Asks for a result: `send` starts the job that brings it to the place that it is told. */
  async start<N extends ResultNote>(
    kind: ResultKind<N>,
    path: string,
    asked: N,
    send: (outputPath: string) => Promise<unknown>,
  ): Promise<void> {
    const { session } = this
    const note = { ...asked, tool: session.state.value.tool?.kind }
    const outputPath = session.procFolder + kind.resultOf(path, note)
    try {
      await whileSending(outputPath, async () => {
        await this.#write(path, note)
        await send(outputPath)
      })
    } catch (error) {
      await kind.drop(session, path, note)
      // What a person gives up has not failed.
      if (error instanceof JobCancelledException) throw new QuietStop(error.message)
      kind.failed?.(note, error)
      throw error
    }
    this.#awaited.set(path, { path, kind, note })
    await this.#look()
  }

  /** Ends a job, and the backend gives back what it cost. */
  async cancel({ path, kind, note, job }: ClipInWork): Promise<void> {
    if (!(await backgroundJobs().giveUpJob(job.id))) return
    this.#awaited.delete(path)
    await kind.drop(this.session, path, note)
    await this.#look()
  }

  readonly #write = (path: string, note: ResultNote): Promise<void> =>
    platform().files.write(this.session.procFolder + path, JSON.stringify(note))

  /** Finds what was asked for before the film was opened. */
  async #takeUp(): Promise<void> {
    const { files } = platform()
    const { procFolder, kept } = this.session
    for (const entry of files.list(procFolder, true)) {
      const path = entry.path.slice(procFolder.length)
      const kind = this.kinds.find((one) => one.isNote(path))
      if (!kind) continue
      const text = new TextDecoder().decode(await files.read(entry.path))
      try {
        const json: unknown = JSON.parse(text)
        if (!isJsonObject(json)) throw new TypeError('not an object')
        const note = kind.read(json, path, kept)
        if (note) this.#awaited.set(path, { path, kind, note })
      } catch (error) {
        logWarning(`The note ${path} cannot be read`, error)
        await files.remove(entry.path)
      }
    }
  }

  readonly #looking = newestOnly<null>(async () => {
    const running: ClipInWork[] = []
    for (const one of this.#awaited.values()) {
      try {
        const job = await this.#take(one)
        const clipIds = one.kind.clipsOf(this.session.kept, one.note).map(({ clipId }) => clipId)
        if (job && clipIds.length) running.push({ ...one, clipIds, job })
      } catch (error) {
        // Its note stays: the next opening of the film tries again.
        this.#awaited.delete(one.path)
        await errorPresenter().present(error)
      }
    }
    // Told on each step of the film, where mostly nothing is waited for.
    if (running.length || this.running.value.length) this.running.value = running
  })
  #look = (): Promise<void> => (this.session.operations.over.aborted ? Promise.resolve() : this.#looking(null))

  /** Answers the job while its result is not there. */
  async #take(one: Awaited): Promise<JobRecord | null> {
    const { path, kind, note } = one
    const { session } = this
    const result = await lateResult(session.procFolder + kind.resultOf(path, note))
    if (result.state === 'coming' || result.state === 'unfetched') return result.job ?? null
    // A film that was closed meanwhile gets it at its next opening.
    if (session.operations.over.aborted) return null
    const { job } = result
    if (result.state === 'there') {
      if (!(await this.#bring(one, result.path))) return null
    } else {
      this.#awaited.delete(path)
      await kind.drop(session, path, note)
      kind.failed?.(note, new JobFailedException('The clip was not changed', job?.id ?? ''))
      if (job) void showMessageBar(jobFailureText(job), { maxLines: 6 })
    }
    if (job) await backgroundJobs().stopTrackingJob(job.id)
    return null
  }

  /** False when the film was closed meanwhile. */
  async #bring(one: Awaited, file: string): Promise<boolean> {
    const { path, kind, note } = one
    const { session } = this
    const result = file.slice(session.procFolder.length)
    if (!session.steps.all.some((film) => kind.isIn(film, note, result))) {
      if (!kind.clipsOf(session.kept, note).length) return this.#miss(one)
      const edit = await kind.open(session, note, result)
      if (!edit || session.operations.over.aborted) return false
      const items = kind.clipsOf(session.kept, note).map(({ clipId }) => clipId)
      if (!items.length) return this.#miss(one)

      const { tool } = session.state.value
      const { value: alone } = session.alone
      const isOwn = tool !== null && tool.kind === note.tool && (!alone || items.includes(alone))
      if (isOwn) session.change(edit)
      else session.bring(edit)
      this.#follow(one, items)
      await this.#leadOn(one)
      // Only what is written is there also after a killed page.
      await session.store()
      if (isOwn && kind.closes?.includes(tool!.kind) && session.state.value.tool === tool) await session.confirm()
      if (isOwn) kind.show?.(session)
    }
    this.#awaited.delete(path)
    await kind.settle(session, path, note)
    if (isStandInResult(file)) void showMessageBar(textsOf('common').sampleExplained, { success: true, maxLines: 6 })
    return true
  }

  /** What is still on its way finds a clip also in the version that this result has made of it. */
  async #leadOn({ note: brought }: Awaited): Promise<void> {
    for (const { path, kind, note: old } of this.#awaited.values()) {
      const note = kind.goesAlong?.(old, brought) ?? old
      if (note === old) continue
      this.#awaited.set(path, { path, kind, note })
      await this.#write(path, note)
    }
  }

  /** Who looks at a clip sees the piece of it that has changed. */
  #follow({ kind, note }: Awaited, items: readonly string[]): void {
    const { selected, alone, kept } = this.session
    const [first, ...others] = kind.shownBy?.(kept, note).map(({ clipId }) => clipId) ?? []
    for (const one of [selected, alone])
      if (first && one.value && items.includes(one.value) && !others.includes(one.value)) one.value = first
  }

  /** The result waits for as long as a step can bring its clip again. It is told once which. */
  async #miss({ path, kind, note }: Awaited): Promise<true> {
    const { session } = this
    const { all, at } = session.steps
    const where = all.findLastIndex((film) => kind.clipsOf(film, note).length > 0)
    if (where < 0) {
      this.#awaited.delete(path)
      await kind.drop(session, path, note)
    } else if (!note.isMissed) {
      const missed = { ...note, isMissed: true }
      this.#awaited.set(path, { path, kind, note: missed })
      await this.#write(path, missed)
    }
    const [common, texts] = [textsOf('common'), textsOf('video')]
    const step = where < at ? common.undo : common.redo
    const text = where < 0 ? texts.clipOfResultGone : texts.resultMissesClip({ step })
    if (!note.isMissed) void showMessageBar(text, { success: where >= 0, maxLines: 8 })
    return true
  }
}

const all = service(() => new WeakMap<FilmSession, FilmResults>())

/** Takes results into a film from now on. */
export const openResults = (session: FilmSession, kinds: readonly ResultKind[]): void =>
  void all().set(session, new FilmResults(session, kinds))

export const filmResults = (session: FilmSession): FilmResults => all().get(session)!
