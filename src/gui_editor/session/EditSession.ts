import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { pathExtension } from '@/app/storage/mediaKind'
import { creditPriceFor } from '@/credits/prices'
import type { Markable } from '@/editing/marking/markable'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import type { Looks } from '@/engine/looks/looks'
import type { FacePlace, VisionSession } from '@/engine/vision/visionEngine'
import { bringLateResult } from '@/gui_editor/jobs/lateResult'
import { finishAsked, forgetAsked, noteAsked } from '@/gui_editor/session/askedSteps'
import { type Debt, pay, requireCredits } from '@/gui_editor/session/debts'
import { EnginePictures } from '@/gui_editor/session/EnginePictures'
import {
  canStep,
  closed,
  currentStep,
  type EditState,
  type History,
  hasResult,
  madeStep,
  nextId,
  type OpenTool,
  opened,
  renumbered,
  type Step,
  shownStep,
  stepped,
  withStep,
  withStepBehind,
} from '@/gui_editor/session/editState'
import { askedFor, type Edit, looksIn } from '@/gui_editor/session/edits'
import { findFaces } from '@/gui_editor/session/findFaces'
import { loadHistory, noteShownStep } from '@/gui_editor/session/projectHistory'
import { type Shown, StepPictures } from '@/gui_editor/session/StepPictures'
import { fitsScreen, type StepFiles, sizesOfLarge, smallSize } from '@/gui_editor/session/stepFiles'
import { StepQueue } from '@/gui_editor/session/stepQueue'
import { storeStep } from '@/gui_editor/session/storeStep'
import { ToolPreview } from '@/gui_editor/session/ToolPreview'
import { claimWorkFolder, type WorkFolder } from '@/gui_editor/session/workFolders'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { newDocumentId } from '@/platform/cloud/documents'
import { nextTimeMs } from '@/platform/files'
import { type Stop, type Value, ValueNotifier } from '@/platform/notifier'
import { HeldProject } from '@/projects/heldProject'
import { createProject, projectMoves, sourceOf } from '@/projects/projectFolder'

export interface SessionOptions {
  /** A project offers saving and sharing; one photo of a collage goes back to it when the session ends. */
  readonly isProject: boolean
  /** Takes the finished picture before the session's files go; null when nothing was changed. */
  readonly handBack?: (picture: string | null) => Promise<void>
}

/**
 * One picture that is being edited: its steps, the open tool, and what shows. A result shows as soon as the small copy has
 * it; the whole picture follows in the background, one change after the other. The stored files always make up a whole
 * history, also when the page is killed in between.
 */
export class EditSession implements Markable {
  readonly state: ValueNotifier<EditState>
  readonly shown = new ValueNotifier<Shown | null>(null)
  /** The picture from before, while a person holds the compare button. */
  readonly compared = new ValueNotifier<ImageBitmap | null>(null)
  /** The sizes of a photo that was too large to be edited as it is. */
  madeSmaller: { from: string; to: string } | null = null
  readonly #pictures: StepPictures
  readonly #engine: EnginePictures
  readonly #preview: ToolPreview
  /** Work on the whole picture and on stored steps. */
  readonly #queue = new StepQueue((error) => this.#fallBack(error))
  readonly #stopFollowing: Stop
  #closing: Promise<void> | undefined
  #toolCalls = 0
  /** Shows once more what was taken back. */
  #redo = () => {}
  /** Ways back and forth: every tap counts. */
  readonly #ways = new FutureStreamer()
  #comparing = false
  #confirming: Promise<void> | null = null

  private constructor(
    readonly project: HeldProject,
    history: History,
    readonly options: SessionOptions,
    readonly place: WorkFolder,
  ) {
    this.state = new ValueNotifier<EditState>({ history, tool: null })
    this.#pictures = new StepPictures(project, place.folder, () => this.state.value)
    this.#engine = new EnginePictures(this.#pictures)
    this.#preview = new ToolPreview(this.#pictures, this.#engine, this.shown)
    this.#stopFollowing = projectMoves().listen((move) => this.#engine.follow(move))
    project.lost.listen((why) => why === 'reopened' && void this.close())
  }

  /** A project that is renamed meanwhile is followed. */
  get folder(): string {
    return this.project.folder
  }

  /** Draws the looks that a tool tries right on the canvas; null while no tool does so. */
  get live(): Value<LivePhoto | null> {
    return this.#preview.live
  }

  /** Whether whole pictures are still being written. */
  get storing(): Value<boolean> {
    return this.#queue.storing
  }

  /** Makes a project of a photo and opens it. */
  static async create(photo: string, options: SessionOptions = { isProject: true }): Promise<EditSession> {
    const { files, codec } = platform()
    // Nothing is made of what is no picture.
    await codec.size(photo)
    const work = await claimWorkFolder()
    const copySource = (folder: string) => files.copy(photo, `${folder}source${pathExtension(photo) || '.png'}`)
    const folder = options.isProject ? await createProject({ feature: 'edit' }, copySource) : `${work.folder}frame/`
    return HeldProject.open(folder, 'edit', (project) => EditSession.#begin(project, photo, options, work))
  }

  /** The first step of a project. The photo shows before its files are written. */
  static async #begin(project: HeldProject, photo: string, options: SessionOptions, work: WorkFolder) {
    const { files, codec } = platform()
    const { width, height } = await codec.size(photo)
    const image = await codec.decode(photo, smallSize(width, height))
    const first: Step = { id: 0, tool: null, distorted: true }
    const session = new EditSession(project, { steps: [first], at: 0 }, options, work)
    session.shown.value = { image, width, height, path: null }
    session.madeSmaller = sizesOfLarge({ width, height })
    const { steps } = session.#pictures
    const path = steps.picture(0)
    if (fitsScreen({ width, height })) {
      const opening = session.#engine.openSmall(photo, path)
      session.#pictures.opening = session.#queue.run(async () => session.#showStored(path, await opening))
    } else {
      const small = codec.encode(image, 'webp', 0.92)
      await session.#orLeave(small.then((bytes) => files.write(steps.small(0), bytes)))
      void session.#queue.run(async () => session.#showStored(path, await session.#engine.openWhole(photo, path)))
    }
    return session
  }

  /** Opens a project where it was left; null when it has no picture. Another window may have it already: that is 'busy'. */
  static open(folder: string, options: SessionOptions = { isProject: true }): Promise<EditSession | null> {
    return HeldProject.open(folder, 'edit', async (project) => {
      await finishAsked(folder)
      await bringLateResult(folder)
      const history = await loadHistory(folder)
      const source = sourceOf(folder)
      if (!history && !source) return null
      const work = await claimWorkFolder()
      // Its window was gone before the first step was written.
      if (!history) return EditSession.#begin(project, source!, options, work)
      const session = new EditSession(project, history, options, work)
      await session.#orLeave(session.#showNewest())
      return session
    })
  }

  /** Shows the step where the project was left, or the next one that can be read: the rest must stay within reach. */
  async #showNewest(): Promise<void> {
    const left = this.state.value
    const found = await this.#pictures.readable(left, -1).catch(() => this.#pictures.readable(left, 1))
    this.state.value = found.state
    this.shown.value = found.shown
    if (found.state !== left) void showMessageBar(textsOf('editor').newestStepDamaged)
  }

  /** A session that cannot begin leaves nothing open. */
  async #orLeave(beginning: Promise<unknown>): Promise<void> {
    try {
      await beginning
    } catch (error) {
      await this.#leave()
      throw error
    }
  }

  /** Opens a tool. What another one has made until now becomes a step, which can be taken back. */
  async begin(kind: JobKind): Promise<void> {
    const asked = ++this.#toolCalls
    if (this.state.value.tool) await this.end()
    // Another one was tapped meanwhile.
    if (asked !== this.#toolCalls) return
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
    this.#pictures.beginWork()
    this.state.value = opened(this.state.value, kind)
  }

  /**
   * Shows what an edit would make of the picture, and keeps it when the person confirms. Of several calls the newest counts.
   * Looks are drawn on the canvas itself, at every frame, once `drawLive` has begun; else the edit runs on the small copy.
   * `looks` can show already what a function finishes at the confirm.
   */
  preview(edit: Edit | null, looks: Looks | null = looksIn(edit)): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#redo = () => this.preview(edit, looks)
    this.#showPreviews(tool, edit !== null)
    this.#preview.show(edit && { edit, looks })
  }

  /**
   * Keeps an edit at confirm that the tool itself shows over the picture meanwhile, such as a thing that is moved. While it
   * `changes` nothing, whoever goes on without a confirm keeps and pays nothing.
   */
  keepAtConfirm(edit: Edit, changes = true): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#preview.tried = { edit, looks: null, changesNothing: !changes }
    this.#redo = () => this.keepAtConfirm(edit, changes)
    this.#showPreviews(tool, true)
  }

  #showPreviews(tool: OpenTool, previews: boolean): void {
    if (tool.previews !== previews || tool.undone)
      this.state.value = { ...this.state.value, tool: { ...tool, previews, undone: false } }
  }

  /** Starts drawing on the canvas itself, for tools whose looks follow the finger. */
  async drawLive(): Promise<void> {
    const { tool } = this.state.value
    if (tool) await this.#preview.drawLive(shownStep(tool.work))
  }

  /** Ends live drawing, for what gives the picture another shape. */
  endLive(): void {
    this.#preview.endLive()
  }

  /** How the names of files begin that the open tool's looks need, such as masks. They go with the tool. */
  newFilePrefix(): string {
    return `${this.#pictures.work.folder}${nextTimeMs()}-`
  }

  /** Asks the engine about the picture that shows, on the small copy: places in the answer are turned into shares. */
  ask<T>(question: (vision: VisionSession) => Promise<T>): Promise<T> {
    return this.#engine.ask(question)
  }

  /** The step that shows, whatever the open tool tries on it. */
  get looked(): Step {
    return currentStep(this.state.value)
  }

  findFaces = (): Promise<FacePlace[]> => this.ask(findFaces)

  /**
   * Makes a step of the open tool at once: a stroke of the eraser, the result of a job. It can be taken back alone. By
   * `signal` a person gives it up while it is tried on the small copy. `from` is another step to begin with than the one that
   * shows. Answers what the engine does.
   */
  async make(edit: Edit, { job, signal, from }: MakeOptions = {}): Promise<unknown> {
    const { tool } = this.state.value
    if (!tool || signal?.aborted) return
    const stop = () => this.#engine.cancel()
    signal?.addEventListener('abort', stop)
    this.#preview.tried = null
    const { work } = this.#pictures
    const start = from ?? shownStep(tool.work)
    const startPath = this.#pictures.pathOf(start)
    const id = nextId(tool.work)
    const { width, height } = this.shown.value!
    const made = await this.#engine
      .make(edit, start, work, id)
      .finally(() => signal?.removeEventListener('abort', stop))
    if (signal?.aborted || !this.state.value.tool || this.#pictures.work !== work) return
    const { answer, image, distorted, whole } = made
    const step: Step = { id, tool: tool.kind, distorted, job, edit }
    const gone = tool.work.steps.slice(tool.work.at + 1).map((old) => old.id)
    this.state.value = {
      ...this.state.value,
      tool: { ...tool, work: withStep(tool.work, step), previews: false, undone: false },
    }
    const size = whole ?? (distorted ? { width: image.width, height: image.height } : { width, height })
    this.shown.value = { image, ...size, path: whole ? work.picture(id) : null }
    // At a confirm what is drawn live goes with the tool.
    if (this.live.value && !this.#confirming) void this.drawLive()
    void this.#queue.run(async () => {
      for (const old of gone.filter((one) => one !== id).toReversed()) await work.remove(old)
      if (whole) return
      const path = work.picture(id)
      this.#showStored(path, await this.#engine.makeWhole(edit, startPath, path))
    })
    return answer
  }

  /** What it costs to keep what the open tool has made. */
  get due(): number {
    const { tool } = this.state.value
    const { price, moment } = creditPriceFor(tool?.kind ?? 'none')
    return moment === 'onConfirm' && hasResult(this.state.value) ? price : 0
  }

  /** What it costs to just go on, which keeps it as well. */
  get dueAtEnd(): number {
    return this.#isChanged ? this.due : 0
  }

  /** The open tool's work becomes one step of the picture, and the tool closes. A second tap meanwhile means the same. */
  confirm(): Promise<void> {
    this.#confirming ??= this.#confirm().finally(() => {
      this.#confirming = null
    })
    return this.#confirming
  }

  async #confirm(): Promise<void> {
    const { tool } = this.state.value
    if (!tool) return
    if (!hasResult(this.state.value)) return this.#leaveTool()
    const { due } = this
    if (due > 0) await requireCredits(tool.kind, due)
    const { work } = this.#pictures
    const { tried } = this.#preview
    const debt = due > 0 ? { kind: tool.kind, name: newDocumentId() } : undefined
    // It was given up meanwhile, or could not be stored, which the person was told.
    const isOver = () => !this.state.value.tool || this.#pictures.work !== work
    const id = nextId(this.state.value.history)
    const forget = () => forgetAsked(this.#pictures.steps, id)
    try {
      // A phone may end the page at any moment from now on.
      await this.#noteEdits(tool, tried?.edit, debt)
      if (tried && !isOver()) await this.make(tried.edit)
    } catch (error) {
      // It still shows: the next tap tries again.
      if (this.#pictures.work === work) this.#preview.tried = tried
      await forget()
      throw error
    }
    if (isOver()) return forget()
    await this.#commit(this.state.value.tool!, { debt })
    logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
  }

  /**
   * Makes a step of the picture of what a tool has made. It shows, and what could be redone is gone; or it is set `aside`,
   * where redo finds it.
   */
  async #commit(tool: OpenTool, { debt, aside = false }: { debt?: Debt; aside?: boolean } = {}): Promise<void> {
    const { history } = this.state.value
    const last = shownStep(tool.work)
    const step = madeStep(history, tool)
    const later = history.steps.slice(history.at + 1).map(({ id }) => id)
    const { history: next, files: changes } = renumbered((aside ? withStepBehind : withStep)(history, step))
    const { steps, work } = this.#pictures
    const isWhole = platform().files.has(work.picture(last.id))
    const isRenumbered = changes.moved.length > 0 || (aside && later.length > 0)
    const added = { step, work, made: last.id, later, aside, isThere: !isWhole, changes, debt }
    const shown = next.at === next.steps.length - 1 ? null : shownStep(next).id
    const store = async () => {
      await storeStep(this.folder, { ...added, shown })
      this.#engine.follow({ from: work.picture(last.id), to: steps.picture(step.id) })
      if (isRenumbered) this.#engine.forgetWhole()
      this.#showStored(steps.picture(shownStep(next).id))
      // Asked for after the step is stored, and under a name of its own: nothing is taken twice, or for nothing.
      if (debt) void pay(debt)
    }
    // Where steps get other numbers, the files come first. A picture that lies there already only has to be moved.
    if (isWhole || isRenumbered) {
      if (!(await this.#queue.run(store))) return
    } else {
      // From now on tools read it there: it must not be written again with the others.
      await platform().files.move(work.small(last.id), steps.small(step.id))
      void this.#queue.run(store)
    }
    this.#engine.forgetDraft()
    this.state.value = { history: next, tool: null }
    this.#endTool()
    if (isWhole) this.#showStored(steps.picture(shownStep(next).id))
  }

  /** Notes what it takes to make the step of a confirm: what the tool has done, and what only shows until now. */
  async #noteEdits(tool: OpenTool, shows?: Edit, debt?: Debt): Promise<void> {
    const step = madeStep(this.state.value.history, tool)
    const made = tool.work.steps.slice(1, tool.work.at + 1).map(({ edit }) => edit)
    const edits = [...made, shows].filter((edit) => edit !== undefined)
    const isThere = !shows && platform().files.has(this.#pictures.work.picture(shownStep(tool.work).id))
    // The result of a job comes in again by itself, and a whole picture that costs nothing only has to be moved.
    if (step.job || (isThere && !debt)) return
    const asked = await Promise.all(edits.map((edit) => askedFor(edit, this.shown.value!)))
    await noteAsked(this.#pictures.steps, { step, edits: asked, debt })
  }

  /** Copies what the open tool has made to another place, as the step that a confirm would make of it. */
  async copyMade(to: StepFiles): Promise<void> {
    const { tool, history } = this.state.value
    if (!tool?.work.at) return
    const [step, { work }] = [madeStep(history, tool), this.#pictures]
    await to.writeRecord(step)
    await to.take(work, shownStep(tool.work).id, step.id, 'copy')
  }

  /** Closes the open tool, and the picture is as it was before. What was paid for can be redone. */
  async abort(): Promise<void> {
    const { tool } = this.state.value
    if (!tool) return
    logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
    await this.#leaveTool()
  }

  /** Closes the open tool as a person means it who just goes on: what it has made stays. */
  end(): Promise<void> {
    return this.#isChanged ? this.confirm() : this.abort()
  }

  get #isChanged(): boolean {
    return hasResult(this.state.value) && !this.#preview.tried?.changesNothing
  }

  get changes(): Value<EditState> {
    return this.state
  }

  canStep(by: -1 | 1): boolean {
    return canStep(this.state.value, by)
  }

  step(by: -1 | 1): Promise<void> {
    return this.#ways.enqueue(() => this.#step(by))
  }

  async #step(by: -1 | 1): Promise<void> {
    const { value } = this.state
    if (by > 0 && value.tool?.undone) return this.#redo()
    const undoesPreview = by < 0 && value.tool?.previews === true
    const wanted = undoesPreview
      ? { ...value, tool: { ...value.tool!, previews: false, undone: true } }
      : stepped(value, by)
    // Loaded first: the picture and the buttons change at once.
    const { state: next, shown } = await this.#pictures.readable(wanted, by)
    if (this.state.value !== value) return
    this.#preview.tried = null
    this.state.value = next
    this.shown.value = shown
    if (this.live.value) void this.drawLive()
    const { steps, at } = next.history
    if (next.history !== value.history)
      void this.#queue.run(() => noteShownStep(this.folder, at === steps.length - 1 ? null : steps[at]!.id))
  }

  /** Shows the picture as it was before the open tool, or before all edits. */
  async compare(shows: boolean): Promise<void> {
    this.#comparing = shows
    const { history, tool } = this.state.value
    const before = shows ? await this.#pictures.smallOf((tool?.work ?? history).steps[0]!) : null
    // After a short tap the finger is gone before the picture is there.
    if (this.#comparing === shows) this.compared.value = before
  }

  /** The whole picture as it shows now, ready to save or share; an open tool is confirmed first. */
  async export(): Promise<string> {
    await this.end()
    return this.stored()
  }

  /** The file of the whole picture, once all of it is stored. */
  async stored(): Promise<string> {
    await this.#queue.idle()
    return this.#pictures.pathOf(currentStep(this.state.value))
  }

  /** Ends the session. What a tool has made and nobody has dismissed stays as a step. */
  close(): Promise<void> {
    this.#closing ??= this.#close()
    return this.#closing
  }

  async #close(): Promise<void> {
    if (this.project.lost.value !== 'deleted') await this.end().catch((error) => void errorPresenter().present(error))
    await this.#queue.idle()
    const step = currentStep(this.state.value)
    await this.options.handBack?.(step.id === 0 ? null : this.#pictures.pathOf(step))
    // The project is whole: whoever opens it again need not wait for the rest.
    await this.project.letGo()
    await this.#leave()
  }

  async #leave(): Promise<void> {
    this.endLive()
    this.#stopFollowing()
    await this.#engine.close()
    await platform().files.remove(this.place.folder)
    await this.place.release()
  }

  /** Something could not be stored: what is stored counts, and the person is told. */
  async #fallBack(error: unknown): Promise<void> {
    void errorPresenter().present(error)
    // The next opening would make what the person was told is lost.
    await forgetAsked(this.#pictures.steps)
    const history = await loadHistory(this.folder)
    if (!history) return
    this.#endTool()
    this.#engine.forgetWhole()
    this.#engine.forgetDraft()
    this.state.value = { history, tool: null }
    await this.#show()
  }

  async #leaveTool(): Promise<void> {
    const { tool } = this.state.value
    const paid = tool?.work.steps.findLastIndex(({ job }) => job) ?? -1
    if (tool && paid > 0) await this.#commit({ ...tool, work: { ...tool.work, at: paid } }, { aside: true })
    else {
      this.state.value = closed(this.state.value)
      this.#endTool()
      const { work } = this.#pictures
      void this.#queue.run(() => work.clear())
    }
    await this.#show()
  }

  #endTool(): void {
    this.#preview.tried = null
    this.endLive()
  }

  /** Unless something newer shows before the picture is there, such as the result of a job. */
  async #show(): Promise<void> {
    const before = this.shown.value?.image
    const shown = await this.#pictures.shownAt(this.state.value)
    if (this.shown.value?.image === before) this.shown.value = shown
  }

  /** The whole picture of a step is there now: whoever looks closer gets it. */
  #showStored(path: string, size?: { width: number; height: number }): void {
    const shown = this.shown.value
    if (!shown || this.state.value.tool?.previews || this.#pictures.pathOf(currentStep(this.state.value)) !== path)
      return
    this.shown.value = { ...shown, ...size, path }
  }
}

interface MakeOptions {
  /** The job whose result it is. */
  readonly job?: string
  readonly signal?: AbortSignal
  readonly from?: Step
}
